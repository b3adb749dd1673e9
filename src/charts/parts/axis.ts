/*
 * Draws the line, ticks, labels and title of a chart axis and works out how much space they take.
 * Each run starts with layOut, which creates and measures the labels and decides whether they are
 * wrapped, staggered, turned or thinned out. Then draw and drawLabels bring that layout into the
 * SVG, drawTitle adds the title beyond the labels, and report stores the resulting thickness and
 * margin. The inner functions share the settings and these results through the closure of axis, so
 * sizes read from outside describe the latest run. The margin is also an input of the next layout.
 */
import { scaleLinear } from 'd3-scale';
import type { BaseType, Selection } from 'd3-selection';
import { type Accessor, type Accessors, accessors } from '../base/accessors';
import type { Direction, Margin } from '../base/chart-data';
import { type ChartScale, findPlace, findTicks, isBand, type ScaleValue } from '../base/scales';
import { type Drawable, keepChild, type Node, toNode } from '../base/selections';
import { angleToRadians, translation } from '../utility/geometry';
import { breakLines } from '../utility/lines';
import { isNumeric } from '../utility/numbers';
import { getLetterSize, getTextBBox, measureTexts, stringEllipsify } from '../utility/text';
import { fitLabels, isBackwards, leaveOut, normalize, type Size } from './axis-fitting';

/**
 * Also the name of the margin side under which report stores the thickness.
 */
type Side = 'bottom' | 'top' | 'left' | 'right';

/** What a label is for: a tick, an end of the axis, or text that can wrap. */
export type LabelUse = 'axis' | 'maxmin' | 'no-ellipsis';

/** Formats a value. Also receives the other values, so that all can share a unit. */
export type LabelFormat = (
  value: ScaleValue,
  index: number,
  values: readonly ScaleValue[],
  use: LabelUse,
) => unknown;

/**
 * Drawing changes some of these itself: layOut can turn off showMaxMin, and report replaces the
 * margin.
 */
interface AxisSettings {
  orient: Side;
  scale: ChartScale;
  /**
   * The wished number of ticks. If undefined, it follows from the length of the axis; tickValues
   * take precedence over it.
   */
  ticks: number | undefined;
  tickValues: ScaleValue[] | undefined;
  tickFormat: LabelFormat | undefined;
  valueFormat: LabelFormat;
  /** The length of the tick lines. Negative ones run across the plot. */
  tickSizeInner: number;
  /**
   * The length of the two strokes that close the axis line at its ends.
   */
  tickSizeOuter: number;
  /**
   * Measured from the axis line, not from the end of the tick lines.
   */
  tickPadding: number;
  axisLabel: string | undefined;
  axisLabelDistance: number;
  rotateYLabel: boolean;
  showMaxMin: boolean;
  highlightZero: boolean;
  wrapTicks: boolean;
  staggerTicks: boolean;
  rotateTicks: number | boolean;
  reduceXTicks: boolean;
  /**
   * Only a vertical axis uses this, instead of the anchor that suits its side.
   */
  textAnchor: 'start' | 'end' | undefined;
  direction: Direction;
  /** Before drawing, the margin that the chart leaves for the axis. Afterwards, the margin that the axis needs. */
  margin: Margin;
}

/** An axis with labels next to a plot. */
export interface Axis extends Accessors<AxisSettings, Axis> {
  (groups: Drawable<SVGGraphicsElement, unknown>): void;
  /** The domain of the scale. */
  domain: Accessor<ScaleValue[], ScaleValue[], Axis>;
  range: Accessor<number[], number[], Axis>;
  /** Measures the space that the axis needs without drawing it. */
  fit(group: Node): void;
  tickSize: Accessor<number, number, Axis>;
  /** The space that the axis needs next to the plot. It can't be set, so a given value is ignored. */
  width: Accessor<number, number, Axis>;
  /**
   * The same number as width: both return the thickness, whichever way the axis runs.
   */
  height: Accessor<number, number, Axis>;
  /** The height of the title. */
  labelThickness(): number;
  /**
   * Changes the lines of the latest drawing without a new layout. Lines of end labels keep the
   * length 0, and before the first drawing nothing happens.
   */
  resizeTickLines(size: number): void;
}

interface Label {
  value: ScaleValue;
  /** The index among labels of the same kind. */
  index: number;
  text: string;
  /** The label is at an end of the axis instead of a tick. */
  isEnd: boolean;
}

/**
 * The datum of each drawn mark. Width and height are those of the chosen arrangement, so they can
 * belong to wrapped text.
 */
interface PlacedLabel extends Label, Size {
  place: number;
  lines: string[];
  /** Whether the label is in the second row. */
  isLowered: boolean;
}

interface Layout {
  labels: PlacedLabel[];
  /** The rotation of the labels in degrees. */
  angle: number;
  /** Only every n-th label is visible. */
  every: number;
  /**
   * How far labels stick out beyond the ends of a horizontal axis. A vertical axis has none.
   */
  overhang: { left: number; right: number };
  /** The line height of the text. */
  textHeight: number;
  /** How far labels extend away from the plot. */
  thickness: number;
}

type Marks = Selection<SVGGElement, PlacedLabel, BaseType, unknown>;

/** The space for one label on a vertical axis, and on a horizontal one. */
const UPRIGHT_STEP = 48;
const LEVEL_STEP = 100;
/**
 * The pixels kept free between a tick label and an end label, and beside a shortened last line.
 */
const LABEL_GAP = 6;
const USUAL_ANGLE = 30;
const MOST_LINES = 3;

/**
 * In right-to-left text the start is the right edge, so swapping the anchors keeps a label on the
 * same side of its tick.
 */
const MIRRORED = { start: 'end', end: 'start', middle: 'middle' };

export function axis(): Axis {
  const settings: AxisSettings = {
    orient: 'bottom',
    scale: scaleLinear(),
    ticks: undefined,
    tickValues: undefined,
    tickFormat: undefined,
    valueFormat: (value) => value,
    tickSizeInner: 6,
    tickSizeOuter: 6,
    tickPadding: 4,
    axisLabel: undefined,
    axisLabelDistance: 8,
    rotateYLabel: true,
    showMaxMin: true,
    highlightZero: true,
    wrapTicks: false,
    staggerTicks: false,
    rotateTicks: USUAL_ANGLE,
    reduceXTicks: false,
    textAnchor: undefined,
    direction: 'ltr',
    margin: { top: 0, right: 0, bottom: 0, left: 0 },
  };
  let thickness = 0;
  let titleThickness = 0;
  // Replaced by each drawing, since it needs that drawing's lines and direction.
  let resizeLines: (size: number) => void = () => {};

  const isUpright = () => settings.orient === 'left' || settings.orient === 'right';
  /** Returns 1 if the axis extends to the right or down. */
  const getSense = () => (settings.orient === 'left' || settings.orient === 'top' ? -1 : 1);
  // A vertical range often runs from a large to a small number, such as 400 to 0, so the length
  // needs the absolute difference.
  const getRange = () => {
    const [start = 0, end = 0] = settings.scale.range();
    return { start, end, length: Math.abs(end - start) };
  };

  /** Creates the tick labels, and those of both ends if they are visible. */
  function createLabels(): Label[] {
    const { scale, showMaxMin, valueFormat, tickValues, ticks } = settings;
    // Without a given number, 500 pixels give 5 ticks on a horizontal axis, and 400 pixels give 9
    // on a vertical one. Rounding up leaves at least one tick for any length above 0.
    const count = ticks ?? Math.ceil(getRange().length / (isUpright() ? UPRIGHT_STEP : LEVEL_STEP));
    // Index and values restart for each use, so a format sees ticks and ends as separate lists. A
    // null or undefined result becomes an empty text.
    const write = (values: ScaleValue[], use: LabelUse): Label[] =>
      values.map((value, index) => ({
        value,
        index,
        text: String(valueFormat(value, index, values, use) ?? ''),
        isEnd: use === 'maxmin',
      }));
    const labels = write(tickValues ?? findTicks(scale, count), 'axis');
    if (!showMaxMin) return labels;
    // Numbers make dates comparable, so the format receives the ends of a time scale as
    // milliseconds. The smallest and largest values count, even if the domain is reversed or has
    // more than two entries.
    const domain = scale.domain().map(Number);
    const [least, most] = write([Math.min(...domain), Math.max(...domain)], 'maxmin');
    return least && most ? [least, ...labels, most] : labels;
  }

  // Measures and arranges the labels without drawing them. For a group scale it switches
  // showMaxMin off in the settings, where it stays off for later runs too.
  function layOut(group: Node): Layout {
    // A group axis has no end labels.
    if (isBand(settings.scale)) settings.showMaxMin = false;
    const labels = createLabels();
    const sizes: Size[] = measureTexts(
      labels.map(({ text }) => text),
      group,
    );
    // The 0 keeps the height finite if there are no labels, because the maximum of nothing is
    // -Infinity.
    const highest = Math.max(0, ...sizes.map(({ height }) => height));
    if (isUpright()) {
      const places = getPlaces(labels, 0);
      // The first two places stand for the distance between all groups. With labels 12 high and 5
      // apart, 0.8 * 12 / 5 = 1.92, so every second one is shown. A single label has no distance;
      // second then equals first, which avoids dividing by 0.
      const [first = 0, second = first] = places;
      // Ticks need some distance, but groups can be closer together.
      const every =
        settings.showMaxMin || first === second
          ? 1
          : Math.max(1, Math.ceil((0.8 * highest) / Math.abs(second - first)));
      // Hidden labels don't count, so a long one among them doesn't widen the axis.
      const widest = Math.max(0, ...leaveOut(sizes, every).map(({ width }) => width));
      return {
        labels: placeLabels(labels, sizes, places),
        angle: 0,
        every,
        overhang: { left: 0, right: 0 },
        textHeight: highest,
        thickness: settings.tickPadding + widest,
      };
    }
    const { start, end } = getRange();
    const { margin, scale, showMaxMin, wrapTicks, staggerTicks, rotateTicks } = settings;
    // An angle of 0 or false doesn't switch turning off, but leads to the usual angle.
    const angle = isNumeric(rotateTicks) && Number(rotateTicks) ? Number(rotateTicks) : USUAL_ANGLE;
    // Wrapping is worked out in advance, because fitLabels needs the wrapped sizes to compare the
    // arrangements.
    const wrapped = wrapTicks ? wrapLabels(group, labels, highest) : undefined;
    // Places are passed as a function, so that fitLabels can ask for them again with a shorter
    // axis.
    const fitting = fitLabels(
      { sizes, getPlaces: (shrinkage) => getPlaces(labels, shrinkage) },
      { start, end, left: margin.left, right: margin.right, isBand: isBand(scale), hasEnds: showMaxMin },
      { wrapped: wrapped?.map(({ size }) => size), canStagger: staggerTicks, angle },
    );
    // Uses the sizes of the chosen arrangement. Two staggered rows of 12 with a padding of 4 make
    // a thickness of 28.
    const rowHeight = Math.max(0, ...fitting.sizes.map(({ height }) => height));
    const placed = placeLabels(labels, fitting.sizes, fitting.places);
    // The position in the whole list decides about the row, end labels included, so neighbours
    // always alternate. The index of a label wouldn't do, as it restarts for each kind.
    for (const [index, label] of placed.entries()) {
      if (fitting.way === 'wrapped') label.lines = wrapped?.[index]?.lines ?? label.lines;
      label.isLowered = fitting.way === 'staggered' && index % 2 === 1;
    }
    return {
      labels: placed,
      angle: fitting.way === 'turned' ? angle : 0,
      every: fitting.every,
      overhang: { left: fitting.left, right: fitting.right },
      textHeight: highest,
      thickness: settings.tickPadding + rowHeight * (fitting.way === 'staggered' ? 2 : 1),
    };
  }

  /** Returns the label positions, also for an axis whose end moves inward to make room. */
  function getPlaces(labels: readonly Label[], shrinkage: number): number[] {
    // The copy keeps the shortened range away from the scale in the settings. A range of 0 to 500
    // with a shrinkage of 20 ends at 480, and it never ends before its start.
    const scale = settings.scale.copy();
    const { start, end } = getRange();
    if (shrinkage > 0) scale.range([start, Math.max(start, end - shrinkage)]);
    return labels.map(({ value }) => findPlace(scale, value));
  }

  /** Wraps labels to the distance between two ticks. */
  function wrapLabels(group: Node, labels: Label[], textHeight: number): { lines: string[]; size: Size }[] {
    const { scale, valueFormat } = settings;
    const ticks = labels.filter(({ isEnd }) => !isEnd).map(({ value }) => value);
    const places = getPlaces(labels, 0);
    const [before = 0, last = before] = places.slice(-2);
    const step = isBand(scale) && places.length > 1 ? scale.step() : Math.abs(last - before);
    // A single label has no step, so it may take half of the axis.
    const room = step || getRange().length / 2;
    // Ticks are formatted again with another use, so that a format can return its whole text for
    // wrapping. A line can also break after the first slash that no digit follows:
    // "Proposal/Price" becomes two words, while "1/2" stays together.
    const words = labels.map(({ value, index, isEnd, text }) => {
      const whole = isEnd ? text : String(valueFormat(value, index, ticks, 'no-ellipsis') ?? '');
      return whole
        .replace(/\/(?!\d)/, '/ ')
        .split(/\s+/)
        .filter(Boolean);
    });
    // One call measures the words of all labels. The three samples have to stay last, because they
    // are read from the end of the list.
    const widths = measureTexts([...words.flat(), 'n n', 'nn', '...'], group).map(({ width }) => width);
    const [spaced = 0, joined = 0, dots = 0] = widths.slice(-3);
    // The width of a space is the difference between two texts, since SVG can drop a space at the
    // edge of a text.
    const blank = spaced - joined;
    const lineHeight = getLetterSize(group);
    // Runs through the widths across all labels, so words have to be taken in the order in which
    // they were measured.
    let next = 0;
    return words.map((own) => {
      // The first word isn't passed to breakLines and so has the first line to itself. A label
      // without words gets no lines.
      const [first, ...others] = own.map((text) => ({ text, width: widths[next++] ?? 0 }));
      const lines = first ? [first, ...breakLines(others, blank, room)] : [];
      const last = lines[MOST_LINES - 1];
      // Only text beyond the third line needs an ellipsis. With a room of 80, the last line may
      // take 74: a width of 50 and dots of 10 fit, so the dots are just added. A wider line is
      // cut, and 74 then counts as its width.
      if (last && lines.length > MOST_LINES) {
        const most = room - LABEL_GAP;
        const isRoomy = last.width + dots <= most;
        last.text = isRoomy ? `${last.text}...` : stringEllipsify(`${last.text}...`, group, most);
        last.width = isRoomy ? last.width + dots : most;
      }
      lines.splice(MOST_LINES);
      // The first line has the full text height and each further one adds a line height: 12 and 10
      // make 32 for three lines.
      return {
        lines: lines.map(({ text }) => text),
        size: {
          width: Math.max(0, ...lines.map(({ width }) => width)),
          height: textHeight + lineHeight * Math.max(0, lines.length - 1),
        },
      };
    });
  }

  function draw(group: Node, layout: Layout): void {
    const { tickSizeInner, tickSizeOuter, highlightZero } = settings;
    const { start, end } = getRange();
    const upright = isUpright();
    const sense = getSense();
    const inner = keepChild(keepChild(group, 'g', 'fv-wrap fv-axis'), 'g', 'fv-axis-inner');
    const outer = sense * tickSizeOuter;
    // One stroke draws the line with both of its ends. A bottom axis from 0 to 500 with an outer
    // size of 6 gives "M0,6V0H500V6".
    keepChild(inner, 'path', 'domain')
      .attr('fill', 'none')
      .attr('d', upright ? `M${outer},${start}H0V${end}H${outer}` : `M${start},${outer}V0H${end}V${outer}`);

    const isAtEnd = ({ place }: PlacedLabel) => place === start || place === end;
    // Labels are matched by index, so existing marks are reused for other values, and only new
    // ones need a line and a text.
    const marks = inner
      .selectChildren<SVGGElement, PlacedLabel>('g')
      .data(layout.labels)
      .join((enter) => {
        const mark = enter.append('g');
        mark.append('line');
        mark.append('text');
        return mark;
      })
      .attr('class', ({ isEnd }) => (isEnd ? 'fv-axisMaxMin' : 'tick'))
      .attr('transform', ({ place }) => (upright ? translation(0, place) : translation(place, 0)));
    // Selecting the single child also passes the label on to it, which the functions for its
    // attributes rely on.
    const lines = marks.select('line');
    resizeLines = (size) => lines.attr(upright ? 'x2' : 'y2', ({ isEnd }) => (isEnd ? 0 : sense * size));
    resizeLines(tickSizeInner);
    // An end takes precedence over zero, so a zero at the very end isn't highlighted. Null removes
    // a class left from an earlier drawing.
    const getMark = (label: PlacedLabel) => {
      if (isAtEnd(label)) return settings.showMaxMin ? 'extent' : null;
      return highlightZero && isZero(label.value) ? 'zero' : null;
    };
    lines
      .attr('class', getMark)
      // Hide the grid line at the start, because it would cover the other axis.
      .attr('stroke-opacity', ({ place }) => (!settings.showMaxMin && place === start ? 0 : null));
    drawLabels(marks, layout);
  }

  function drawLabels(marks: Marks, layout: Layout): void {
    const { tickPadding, textAnchor, orient, direction } = settings;
    const upright = isUpright();
    const sense = getSense();
    const gap = tickPadding * sense;
    // A backwards angle is turned by 180 degrees less, so that the text isn't upside down. It then
    // has to end at its tick instead of starting there.
    const turn = isBackwards(layout.angle) ? normalize(layout.angle) - 180 : normalize(layout.angle);
    const leans = isBackwards(layout.angle) ? 'end' : 'start';
    const anchor = upright ? (textAnchor ?? (orient === 'right' ? 'start' : 'end')) : turn ? leans : 'middle';
    // Below the plot, 0.71em puts the top of the letters near the gap. Above it, 0 leaves the
    // baseline there. Beside it, 0.32em centres the letters on the tick.
    const dy = upright ? 0.32 : 0.355 + 0.355 * sense;
    // Turned text has y = 0, because its transform already contains the gap and it has to rotate
    // around that point. Hidden labels stay in place with an opacity of 0.
    marks
      .select<SVGTextElement>('text')
      .attr('text-anchor', direction === 'rtl' ? MIRRORED[anchor] : anchor)
      .attr('x', upright ? gap : 0)
      .attr('y', ({ isLowered }) => (upright || turn ? 0 : gap + (isLowered ? layout.textHeight * sense : 0)))
      .attr('dy', `${dy}em`)
      .attr('transform', turn ? `${translation(0, gap)} rotate(${turn * sense})` : null)
      .attr('opacity', (label) => (isHidden(label, layout) ? 0 : 1))
      .each(function ({ lines }) {
        // Setting the text also removes the lines of an earlier drawing, so the others can simply
        // be appended.
        const [first = '', ...others] = lines;
        this.textContent = first;
        // Each line starts at the same position as the text, below the previous line.
        for (const line of others) {
          // A line has to be created in the namespace of the SVG, or the browser wouldn't draw it.
          const part = document.createElementNS(this.namespaceURI, 'tspan');
          part.setAttribute('x', '0');
          part.setAttribute('dy', '1em');
          part.textContent = line;
          this.append(part);
        }
      });
  }

  /** Hides labels that are too close to the end labels. */
  function isHidden(label: PlacedLabel, { labels, angle, every, textHeight }: Layout): boolean {
    if (label.isEnd) return false;
    // Without end labels, thinning out is enough. With them, every is not used, and a tick is
    // hidden only if it meets an end.
    if (!settings.showMaxMin) return label.index % every !== 0;
    const { start, end } = getRange();
    // An end label already stands at this very place.
    if (label.place === start || label.place === end) return true;
    return labels.some((other) => {
      if (!other.isEnd) return false;
      const distance = Math.abs(label.place - other.place);
      if (isUpright()) return distance < textHeight - 1;
      // Parallel turned labels need more distance along the axis than their height: 12 pixels at
      // 30 degrees need 12 / 0.5 = 24.
      if (angle) return distance < textHeight / Math.sin(angleToRadians(normalize(angle)));
      // Labels in different rows can't touch. Centred ones need half of both widths between them,
      // plus the gap.
      return label.isLowered === other.isLowered && distance < (label.width + other.width) / 2 + LABEL_GAP;
    });
  }

  function drawTitle(group: Node, depth: number): number {
    const { axisLabel, axisLabelDistance, rotateYLabel, direction } = settings;
    const wrap = keepChild(group, 'g', 'fv-wrap fv-axis');
    // An empty title also has to remove the one from an earlier drawing. The 0 tells report to add
    // no distance either.
    if (!axisLabel) {
      wrap.selectChildren('.fv-axislabel').remove();
      return 0;
    }
    const upright = isUpright();
    const sense = getSense();
    const { length } = getRange();
    const away = (depth + axisLabelDistance) * sense;
    const isTurned = upright && rotateYLabel;
    // Turning by -90 degrees swaps the axes: on a left axis of 400 with away at -38, x = -200 and
    // y = -38 land 38 to the left, halfway down.
    const title = keepChild(wrap, 'text', 'fv-axislabel')
      .attr('transform', isTurned ? 'rotate(-90)' : null)
      .attr('x', isTurned ? -length / 2 : upright ? away : length / 2)
      .attr('y', isTurned || !upright ? away : length / 2)
      .attr('dy', `${0.355 + 0.355 * sense}em`)
      .attr('text-anchor', !upright || isTurned ? 'middle' : direction === 'rtl' ? 'start' : 'end')
      .text(upright && !isTurned ? axisLabel : stringEllipsify(axisLabel, wrap, length));
    // A vertical axis grows sideways and a horizontal one downwards or upwards, so a different
    // side of the box counts.
    const { width, height } = getTextBBox(title, true);
    return Math.trunc((upright ? width : height) / 1.3);
  }

  /** Stores the space that the axis needs on each side. */
  function report({ overhang, thickness: depth }: Layout, title: number): void {
    titleThickness = title;
    // Labels of 16 and a title of 10 with a distance of 8 make 34.
    thickness = depth + (title > 0 ? title + settings.axisLabelDistance : 0);
    // The side of the axis comes last, so that its thickness overrides the overhang.
    settings.margin = { top: 0, bottom: 0, ...overhang, [settings.orient]: thickness };
  }

  function domain(): ScaleValue[];
  function domain(values: ScaleValue[]): Axis;
  function domain(values?: ScaleValue[]): ScaleValue[] | Axis {
    const { scale } = settings;
    if (!values) return scale.domain();
    // Group scales compare values, so dates become milliseconds and equal dates name the same
    // group.
    if (isBand(scale)) scale.domain(values.map((value) => (value instanceof Date ? value.getTime() : value)));
    else scale.domain(values.map(Number));
    return self;
  }

  function tickSize(): number;
  function tickSize(size: number): Axis;
  function tickSize(size?: number): number | Axis {
    // Reading returns only the inner size, while setting changes both.
    return size === undefined ? settings.tickSizeInner : self.tickSizeInner(size).tickSizeOuter(size);
  }

  function range(): number[];
  function range(ends: number[]): Axis;
  function range(ends?: number[]) {
    if (!ends) return settings.scale.range();
    settings.scale.range(ends);
    return self;
  }

  function size(): number;
  function size(value: number): Axis;
  function size(value?: number) {
    return value === undefined ? thickness : self;
  }

  // The accessors get a function that returns self, because self has no value yet while they are
  // created.
  const self: Axis = Object.assign(
    (groups: Drawable<SVGGraphicsElement, unknown>) => {
      groups.each(function () {
        const group = toNode(this);
        // The title needs the thickness of the labels, and report needs both. With several groups,
        // the results of the last one remain.
        const layout = layOut(group);
        draw(group, layout);
        report(layout, drawTitle(group, layout.thickness));
      });
    },
    {
      ...accessors(settings, () => self, {}),
      domain,
      range,
      // Leaves out the line and the labels. The title is still written into the group, because it
      // is measured there.
      fit(group: Node): void {
        const layout = layOut(group);
        report(layout, drawTitle(group, layout.thickness));
      },
      tickSize,
      width: size,
      height: size,
      labelThickness: () => titleThickness,
      // The wrapper looks up resizeLines at each call. Passing the function itself would keep the
      // empty one from the beginning.
      resizeTickLines: (size: number) => resizeLines(size),
    },
  );
  return self;
}

/**
 * Joins three lists by index, so they need the same order. Each label starts unwrapped in the
 * first row, which layOut may change later.
 */
function placeLabels(
  labels: readonly Label[],
  sizes: readonly Size[],
  places: readonly number[],
): PlacedLabel[] {
  return labels.map((label, index) => ({
    ...label,
    width: sizes[index]?.width ?? 0,
    height: sizes[index]?.height ?? 0,
    place: places[index] ?? 0,
    lines: [label.text],
    isLowered: false,
  }));
}

/**
 * The tolerance covers rounding errors, such as 0.1 + 0.2 - 0.3, which isn't exactly 0.
 */
const isZero = (value: ScaleValue) => Math.abs(Number(value)) < 1e-10;
