/*
 * Draws series of bars as nested SVG groups, one for each series and, inside it, one for each bar,
 * with optional labels. A draw reads the amounts, stacks them if asked, measures the labels, fits
 * both scales, and only then places bars and labels, as each step needs the results of the ones
 * before. The last drawn series, the stack totals, the measured labels and the `defs` element stay
 * in the closure of `multibar`. Therefore the scales can be fitted to a new size, and events
 * described, without passing the data again.
 */
import { max, min } from 'd3-array';
import { color as toColor } from 'd3-color';
import { type Dispatch, dispatch } from 'd3-dispatch';
import { type ScaleBand, type ScaleLinear, scaleBand, scaleLinear } from 'd3-scale';
import { type BaseType, type Selection, select } from 'd3-selection';
import { type Accessors, accessors } from '../base/accessors';
import type { ElementEvents } from '../base/chart';
import type { Direction, Margin, PreparedSeries } from '../base/chart-data';
import { createId } from '../base/ids';
import { highlight, tellPointer } from '../base/pointer';
import type { DrawnPoint, PointEvent } from '../base/points';
import type { BandKey } from '../base/scales';
import { type Drawable, keepChild, type Node, toNode } from '../base/selections';
import {
  type ColorInput,
  type Coloured,
  defaultColor,
  getColor,
  getTextContrast,
  type SeriesRule,
} from '../utility/colours';
import { translation } from '../utility/geometry';
import { buildLocality, type Locality, type LocalityChanges } from '../utility/locality';
import { toBoolean } from '../utility/numbers';
import { colorLinearGradient, createTexture, type GradientPlacement } from '../utility/svg-definitions';
import { measureTexts } from '../utility/text';
import {
  getFarEnd,
  getOuterPadding,
  type LabelPosition,
  makeRoomForLabels,
  type PointReader,
  placeBarLabel,
  readAmount,
  stackPoints,
  type Totals,
} from './bar-layout';

export interface BarPoint extends DrawnPoint {
  color?: string;
  classes?: string;
  /** The value at the corner from which a stacked bar is drawn. */
  y0?: number;
}

/** A series with one point for each group. */
export interface BarSeries extends PreparedSeries {
  values: BarPoint[];
}

interface MultibarSettings {
  id: string | number;
  width: number;
  height: number;
  margin: Margin;
  x: (point: BarPoint, index: number) => BandKey;
  y: PointReader<BarPoint>;
  xScale: ScaleBand<BandKey>;
  yScale: ScaleLinear<number, number>;
  /**
   * If set, this replaces both the keys read from the points and `forceX`. `yDomain` does the same
   * for the bar values and `forceY`.
   */
  xDomain: BandKey[] | undefined;
  yDomain: number[] | undefined;
  forceX: BandKey[];
  forceY: number[];
  stacked: boolean;
  vertical: boolean;
  /** The space for each bar of a group in pixels, if the plot is large enough. */
  baseDimension: number;
  /** Leaves more space between groups, for lines over the bars. */
  withLine: boolean;
  showValues: boolean | number | string;
  valueFormat: (value: number, index: number | undefined, label: string | undefined) => unknown;
  nice: boolean;
  clipEdge: boolean;
  textureFill: boolean;
  color: SeriesRule;
  fill: SeriesRule;
  classes: SeriesRule;
  gradient: typeof colorLinearGradient;
  direction: Direction;
  duration: number;
  delay: number;
  barColor: SeriesRule | undefined;
  disabled: boolean[] | undefined;
  locality: Locality;
}

interface MultibarInputs {
  color: ColorInput;
  fill: ColorInput;
  margin: Partial<Margin>;
  locality: LocalityChanges;
  barColor: ColorInput;
}

/** Draws a bar for each series in each group, stacked or side by side. */
export interface MultibarModel extends Accessors<MultibarSettings, MultibarModel, MultibarInputs> {
  (groups: Drawable<SVGGraphicsElement, BarSeries[]>): void;
  dispatch: Dispatch<object, ElementEvents<PointEvent<BarPoint>>>;
  /** Adapts the scales to another size without drawing. */
  resetDimensions(width: number, height: number): void;
  /**
   * Returns the plain color until the first draw, because the gradient needs the `defs` element
   * that a draw creates.
   */
  gradientFill(item: Coloured, index: number, placement?: GradientPlacement): string;
}

/** The formatted labels of the bars, with their sizes. */
interface Labels {
  position: LabelPosition;
  /**
   * Keyed by the point object itself, so a label is found only while the drawn bars hold the same
   * objects that were measured. Points without a label have no entry.
   */
  written: Map<BarPoint, WrittenLabel>;
  height: number;
  /**
   * The widest text without the 4 pixels that each `width` in `written` includes. `areTurned` adds
   * 8 instead: a text of 30 pixels is turned if its bar is thinner than 38.
   */
  longest: number;
}

interface WrittenLabel {
  text: string;
  width: number;
  /** The value at the end of the bar. */
  end: number;
}

const POSITIONS: readonly LabelPosition[] = ['start', 'middle', 'end', 'top', 'total'];

/**
 * Creates a model with its own settings and drawing state. The settings are read at the time of
 * use, so a changed setting shows at the next draw.
 */
export function multibar(): MultibarModel {
  const settings: MultibarSettings = {
    id: createId(),
    width: 960,
    height: 500,
    margin: { top: 0, right: 0, bottom: 0, left: 0 },
    x: ({ x }) => toKey(x),
    y: ({ y }) => y,
    xScale: scaleBand<BandKey>(),
    yScale: scaleLinear(),
    xDomain: undefined,
    yDomain: undefined,
    forceX: [],
    forceY: [0],
    stacked: true,
    vertical: true,
    baseDimension: 60,
    withLine: false,
    showValues: false,
    // A total is formatted without a label, so it falls back to the number. An empty label does
    // the same.
    valueFormat: (value, _index, label) => label || value,
    nice: false,
    clipEdge: false,
    textureFill: false,
    color: defaultColor(),
    // Looks up `color` on each call, so a color rule that is set later also changes the fill
    // unless `fill` was set itself.
    fill: (item, index) => settings.color(item, index),
    classes: (_item, index) => `fv-series fv-series-${index}`,
    gradient: colorLinearGradient,
    direction: 'ltr',
    duration: 0,
    delay: 0,
    barColor: undefined,
    disabled: undefined,
    locality: buildLocality(),
  };
  const events = dispatch<object, ElementEvents<PointEvent<BarPoint>>>(
    'chartClick',
    'elementClick',
    'elementDblClick',
    'elementMouseover',
    'elementMouseout',
    'elementMousemove',
    'elementDraw',
  );
  // These four variables hold the result of the last draw. `fitScales`, `describe` and
  // `gradientFill` read them between draws too.
  let definitions: Node | undefined;
  let series: BarSeries[] = [];
  let totals: Totals[] = [];
  let labels: Labels | undefined;

  const getRoom = () => {
    const { width, height, margin } = settings;
    return { width: width - margin.left - margin.right, height: height - margin.top - margin.bottom };
  };
  // Stacked bars take the whole band, others share it: a band of 60 pixels with 3 series gives 20
  // each. Without series, the divisor is 1 rather than 0. The result is only current once
  // `fitScales` has set the band scale.
  const getThickness = () => settings.xScale.bandwidth() / (settings.stacked ? 1 : series.length || 1);
  /** Whether the labels are rotated because they are wider than their bars. */
  const areTurned = () => settings.vertical && (labels?.longest ?? 0) + 8 > getThickness();

  function draw(group: Node, data: BarSeries[]): void {
    const { margin, clipEdge, textureFill, id } = settings;
    series = data;
    // The amounts are written back to the points first, because the stacking, the labels and the
    // scales read `point.y` directly.
    for (const { values } of series) {
      for (const [index, point] of values.entries()) point.y = readAmount(point, index, settings.y);
    }
    // Bars side by side need no totals, because `getLabelPosition` turns 'total' into 'top' for
    // them.
    totals = settings.stacked ? stackPoints(series, settings.vertical) : [];
    labels = writeLabels(group);
    fitScales();

    const wrap = keepChild(group, 'g', 'fv-wrap fv-multibar').attr(
      'transform',
      translation(margin.left, margin.top),
    );
    // Must be set before `drawBars`, whose fill rule may call `gradientFill`.
    definitions = keepChild(wrap, 'defs', 'fv-defs');
    if (textureFill && definitions.select('mask').empty()) createTexture(definitions, id);
    wrap.attr('clip-path', clipEdge ? clipToEdge(definitions) : null);
    drawBars(wrap);
  }

  // Sets the band scale first, because `leaveRoom` needs its bandwidth to know whether labels are
  // turned. It also runs from `resetDimensions`, with the series and labels of the last draw.
  function fitScales(): void {
    const { xScale, yScale, vertical, stacked, nice, baseDimension, withLine } = settings;
    const room = getRoom();
    const [groupLength, valueLength] = vertical ? [room.width, room.height] : [room.height, room.width];
    // Each series adds its own keys. The band scale ignores repeated ones, so bars with the same
    // key share a band.
    const keys = settings.xDomain ?? [
      ...series.flatMap(({ values }) => values.map((point, index) => settings.x(point, index))),
      ...settings.forceX,
    ];
    const outerPadding = getOuterPadding({
      length: groupLength,
      groups: series[0]?.values.length ?? 0,
      barsBeside: series.length,
      baseDimension,
      isStacked: stacked,
    });
    xScale
      .domain(keys)
      .range([0, Math.max(0, groupLength)])
      .paddingInner(withLine ? 0.3 : 0.25)
      .paddingOuter(outerPadding);

    // For a stacked bar, the far end in the stack counts and not its own size. Otherwise the
    // domain would be too short for the upper bars.
    const ends = series.flatMap(({ values }) =>
      values.map((point) => (stacked ? getFarEnd(point, vertical) : point.y)),
    );
    // With the default `forceY` of [0], values from 3 to 8 give the domain 0 to 8, so the bars
    // start at a visible baseline.
    const values = [...ends, ...settings.forceY];
    // Pixels count downwards in SVG, so the range of vertical bars is reversed to let larger
    // values rise.
    yScale
      .domain(settings.yDomain ?? [min(values) ?? 0, max(values) ?? 0])
      .range(vertical ? [valueLength, 0] : [0, valueLength]);
    if (labels && isBeyond(labels.position)) leaveRoom(labels, valueLength);
    if (nice) yScale.nice();
  }

  /** Shortens the value scale so that labels next to the bars stay inside the plot. */
  function leaveRoom({ written, height }: Labels, length: number): void {
    const { yScale, vertical } = settings;
    // Along the bar, a label takes up its width if the bar is horizontal or the text is turned,
    // and its height otherwise.
    const isAlong = !vertical || areTurned();
    const ends = Array.from(written.values(), ({ width, end }) => ({
      value: end,
      extent: isAlong ? width : height,
    }));
    const { near, far } = makeRoomForLabels(ends, length, yScale, { isVertical: vertical, isAlong });
    const [least = 0, most = 0] = yScale.domain();
    // Only a side that has values gives up space. With a length of 200, `near` 15, `far` 12 and a
    // domain from -5 to 10, the vertical range is [186, 15]. With a domain from 0 to 10, it is
    // [200, 15].
    if (vertical) yScale.range([length - (least < 0 && far ? far + 2 : 0), most > 0 ? near : 0]);
    else yScale.range([least < 0 && near ? near + 4 : 0, length - (most > 0 ? far : 0)]);
  }

  // Returns undefined if labels are off, which also skips the extra room in `fitScales` and makes
  // `drawLabels` remove old labels.
  function writeLabels(group: Node): Labels | undefined {
    const { showValues, stacked, vertical, valueFormat } = settings;
    const position = getLabelPosition(showValues, stacked);
    if (!position) return undefined;
    const entries = series.flatMap(({ values }) =>
      values.flatMap((point, index) => {
        const end = stacked ? getFarEnd(point, vertical) : point.y;
        // Totals are looked up by position, so points at the same index must belong to the same
        // group in every series.
        const sums = totals[index];
        const total = point.y < 0 ? sums?.negative : sums?.positive;
        // The total appears only once, at the end of the last bar.
        if (position === 'total' && end !== total) return [];
        const text = valueFormat(
          position === 'total' ? end : point.y,
          undefined,
          position === 'total' ? undefined : point.label,
        );
        return [{ point, end, text: String(text ?? '') }];
      }),
    );
    // The sizes come back in the order of the entries, and are matched to their points by index
    // below.
    const sizes = measureTexts(
      entries.map(({ text }) => text),
      group,
      'fv-label-value',
    );
    const widths = sizes.map(({ width }) => width);
    return {
      position,
      written: new Map(
        entries.map(({ point, end, text }, index) => [point, { text, end, width: (widths[index] ?? 0) + 4 }]),
      ),
      height: Math.floor(max(sizes, ({ height }) => height) ?? 0),
      longest: max(widths) ?? 0,
    };
  }

  function drawBars(wrap: Node): void {
    const { fill, classes, vertical, stacked, xScale, yScale, textureFill, id } = settings;
    // Elements are joined by position. Only direct children are selected, so the groups of the
    // bars inside are not mistaken for series. Colors and classes follow `seriesIndex`, which also
    // counts disabled series, so they stay the same when another series is hidden.
    const groups = wrap
      .selectChildren<SVGGElement, BarSeries>('g')
      .data(series)
      .join((enter) => enter.append('g').call(highlight))
      .attr('class', (each) => classes(each, each.seriesIndex))
      .classed('hover', ({ hover }) => Boolean(hover))
      .classed('fv-active', ({ active }) => active === 'active')
      .classed('fv-inactive', ({ active }) => active === 'inactive')
      .attr('fill', (each) => fill(each, each.seriesIndex));

    const bars = groups
      .selectChildren<SVGGElement, BarPoint>('g')
      .data(({ values }) => values)
      .join((enter) => {
        const bar = enter.append('g');
        // Takes the fill from the group of the series, so the color is set in one place.
        bar.append('rect').attr('class', 'fv-base').attr('fill', 'inherit');
        if (textureFill) {
          bar.append('rect').attr('class', 'fv-texture').attr('mask', `url(#fv-textureMask-${id})`);
        }
        return bar;
      });

    const thickness = getThickness();
    // Round both ends, so that stacked bars touch.
    const getEnds = ({ y, y0 = 0 }: BarPoint) => {
      const size = Math.abs(y);
      // In a vertical stack `y0` is the upper value, in a horizontal one the lower. A bar of 3
      // that covers 4 to 7 has `y0` 7 if vertical and 4 if horizontal.
      const ends = stacked ? [y0, vertical ? y0 - size : y0 + size] : [0, y];
      // Sorting makes `start` the smaller pixel, whichever way the scale runs and whatever the
      // sign, so the length is never negative. On a vertical scale of 100 pixels for 0 to 10, a
      // bar of 4 gives 100 and 60, hence start 60 and end 100.
      const [start = 0, end = 0] = ends.map((value) => Math.round(yScale(value))).sort((a, b) => a - b);
      return { start, end };
    };
    const getLength = (point: BarPoint) => getEnds(point).end - getEnds(point).start;
    bars
      .attr('class', ({ y }) => `fv-bar ${y < 0 ? 'negative' : 'positive'}`)
      .classed('fv-active', ({ active }) => active === 'active')
      .style('display', (point) => (getLength(point) === 0 ? 'none' : 'inline'))
      .attr('transform', (point, index) => {
        // Uses `seri`, the position among the drawn series, so that hidden series leave no gap.
        // With a band at 50 and a thickness of 20, the bar with `seri` 2 starts at 90.
        const across = Math.round(
          (xScale(settings.x(point, index)) ?? 0) + (stacked ? 0 : point.seri * thickness),
        );
        const along = getEnds(point).start;
        return vertical ? translation(across, along) : translation(along, across);
      });
    // `select` hands the point of the bar down to the rectangle, so `getLength` sees the current
    // data. Without textures, the second pass finds nothing and changes nothing.
    for (const part of ['.fv-base', '.fv-texture']) {
      bars
        .select(part)
        .attr('x', 0)
        .attr('y', 0)
        .attr(vertical ? 'height' : 'width', getLength)
        .attr(vertical ? 'width' : 'height', thickness);
    }
    if (textureFill) {
      // Runs after the classes are set, because `getContrast` may read the computed fill, which
      // can depend on them.
      bars.each(function (point) {
        const contrast = getContrast(this, settings.color(point, point.seriesIndex));
        select(this).select('.fv-texture').attr('fill', contrast);
      });
    }
    tellPointer(bars, events, describe);
    drawLabels(bars, getLength, thickness);
  }

  function drawLabels(
    bars: Selection<SVGGElement, BarPoint, BaseType, unknown>,
    getLength: (point: BarPoint) => number,
    thickness: number,
  ): void {
    const { vertical } = settings;
    const isTurned = areTurned();
    // Yields one point or none for each bar, so the join also removes a label that is no longer
    // wanted.
    bars
      .selectChildren<SVGGElement, BarPoint>('.fv-label')
      .data((point) => (labels?.written.has(point) ? [point] : []))
      .join((enter) => {
        // Lets the pointer reach the bar under the label.
        const label = enter.append('g').attr('class', 'fv-label').attr('pointer-events', 'none');
        label.append('rect').attr('class', 'fv-label-box').attr('rx', 2).attr('ry', 2);
        label
          .append('text')
          .attr('class', 'fv-label-value')
          .attr('dy', '.35em')
          .attr('text-anchor', 'middle');
        return label;
      })
      .each(function (point) {
        const written = labels?.written.get(point);
        if (!labels || !written) return;
        // The box is relative to the corner of the bar, because the label lies inside the
        // translated group of the bar.
        const box = placeBarLabel({
          position: labels.position,
          isVertical: vertical,
          isNegative: point.y < 0,
          isAlong: !vertical || isTurned,
          length: getLength(point),
          thickness,
          width: written.width,
          height: labels.height,
        });
        const isOutside = isBeyond(labels.position);
        const color = settings.color(point, point.seriesIndex);
        // Labels that don't fit are hidden but kept. The origin moves to the center of the box, so
        // that a turned text rotates about its own middle.
        select(this)
          .classed('fv-label-outside', isOutside)
          .attr('opacity', box.fits ? 1 : 0)
          .attr('transform', translation(box.x + box.width / 2, box.y + box.height / 2));
        // Centered on that origin: a box of 40 by 16 starts at -20 and -8.
        select(this)
          .select('rect')
          .attr('x', -box.width / 2)
          .attr('y', -box.height / 2)
          .attr('width', box.width)
          .attr('height', box.height)
          .attr('fill', isOutside ? '#fff' : color);
        select(this)
          .select('text')
          .attr('transform', isTurned ? 'rotate(-90)' : null)
          .attr('fill', isOutside ? '#000' : getContrast(this, color))
          .text(written.text);
      });
  }

  // Requires that `seri` is the position of the series in the drawn data. `pointIndex` can differ
  // from `groupIndex` if empty groups are left out: without group 1, the bar of group 2 has
  // `pointIndex` 1.
  const describe = (e: MouseEvent, point: BarPoint): PointEvent<BarPoint> => {
    const own = series[point.seri];
    if (!own) throw new Error('A bar without its series');
    const { seriesIndex, groupIndex } = point;
    return {
      pointIndex: own.values.indexOf(point),
      point,
      seriesIndex,
      series: own,
      groupIndex,
      id: settings.id,
      e,
    };
  };

  /** Clips everything outside the plot. */
  function clipToEdge(place: Node): string {
    const { width, height } = getRoom();
    const name = `fv-edge-clip-${settings.id}`;
    // The clip path is created once for this model and then only resized, so repeated draws don't
    // add more of them.
    const isNew = place.selectChildren('clipPath').empty();
    if (isNew) place.append('clipPath').attr('id', name).append('rect');
    place.select('clipPath rect').attr('width', width).attr('height', height);
    return `url(#${name})`;
  }

  const self: MultibarModel = Object.assign(
    (groups: Drawable<SVGGraphicsElement, BarSeries[]>) => {
      groups.each(function (data) {
        draw(toNode(this), data);
      });
    },
    {
      ...accessors(settings, () => self, {
        // Sides that are not given keep their current values.
        margin: (given: Partial<Margin>) => ({ ...settings.margin, ...given }),
        locality: (given: LocalityChanges) => buildLocality(given),
        color: getColor,
        fill: getColor,
        barColor: getColor,
      }),
      dispatch: events,
      // Drawn bars stay as they are until the next draw. Before the first one there are no series,
      // so unless domains are set, only `forceX` and `forceY` fill the scales.
      resetDimensions(width: number, height: number): void {
        Object.assign(settings, { width, height });
        fitScales();
      },
      gradientFill(item: Coloured, index: number, placement: GradientPlacement = {}): string {
        const { gradient, id, color } = settings;
        const base = color(item, index);
        // The index is part of the gradient's name, so each series needs its own index to get its
        // own gradient.
        return definitions ? gradient(item, `${id}-${index}`, placement, base, definitions) : base;
      },
    },
  );
  return self;
}

/** Reads the label position. Whole numbers and booleans turn the labels on and off. */
function getLabelPosition(
  showValues: boolean | number | string,
  isStacked: boolean,
): LabelPosition | undefined {
  const wanted = toBoolean(showValues);
  // Anything that is on but not a known position means 'end'. In a stack, 'top' becomes 'end',
  // because the next bar can begin right there. Side by side, 'total' becomes 'top', because each
  // bar is its own total.
  const position = POSITIONS.find((each) => each === wanted);
  if (!position) return wanted ? 'end' : undefined;
  if (isStacked) return position === 'top' ? 'end' : position;
  return position === 'total' ? 'top' : position;
}

/**
 * Labels at these positions lie past the end of the bar. They need extra room on the value scale,
 * and get black text on white instead of the bar's color.
 */
const isBeyond = (position: LabelPosition) => position === 'top' || position === 'total';

/** Returns a readable text color for a bar. The bar's own color may come from the stylesheet. */
const getContrast = (element: Element, color: string) =>
  getTextContrast(toColor(color) ? color : getComputedStyle(element).fill);

/**
 * Dates become numbers, so that separate Date objects for the same moment give the same band.
 */
const toKey = (value: unknown): BandKey =>
  value instanceof Date ? value.getTime() : typeof value === 'number' ? value : String(value);
