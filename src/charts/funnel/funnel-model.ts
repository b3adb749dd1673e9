/*
 * Draws a funnel as SVG and holds its settings. Each draw flattens the series into one list of
 * points, measures their texts, and lets the layout fit slices and labels to each other through a
 * callback that writes a label for a given width. The results are matched to the points by index,
 * turned into outlines and leader lines, and then joined to the elements of each series. The
 * settings are read afresh on each draw, and the definitions element of the latest draw is kept
 * for gradients.
 */
import { type Dispatch, dispatch } from 'd3-dispatch';
import { type ScaleLinear, scaleLinear } from 'd3-scale';
import { type Accessors, accessors } from '../base/accessors';
import type { ElementEvents } from '../base/chart';
import { highlight, tellPointer } from '../base/pointer';
import { type Drawable, keepChild, type Node, toNode } from '../base/selections';
import type { SlicePoint, SliceSeries } from '../slices/slice-data';
import { describeSlice, type SliceEvent } from '../slices/slice-events';
import {
  createSliceSettings,
  getContrast,
  readSliceInputs,
  type SliceInputs,
  type SliceSettings,
} from '../slices/slice-model';
import type { Coloured } from '../utility/colours';
import { translation } from '../utility/geometry';
import { breakLines } from '../utility/lines';
import { toAmount } from '../utility/numbers';
import { colorLinearGradient, createTexture, type GradientPlacement } from '../utility/svg-definitions';
import { getLetterSize, measureTexts, stringEllipsify } from '../utility/text';
import { type FunnelLayout, getLeaders, getWidth, layOutFunnel } from './funnel-layout';

interface FunnelSettings extends SliceSettings {
  gradient: typeof colorLinearGradient;
  /** Wraps long keys. Otherwise they are cut off. */
  wrapLabels: boolean;
  /** The minimum width for a label that is cut off. */
  minLabelWidth: number;
  yScale: ScaleLinear<number, number>;
  yDomain: number[] | undefined;
  forceY: number[];
}

/** Draws stacked slices, from a narrow bottom to a wide top. */
export interface FunnelModel extends Accessors<FunnelSettings, FunnelModel, SliceInputs> {
  (groups: Drawable<SVGGraphicsElement, SliceSeries[]>): void;
  dispatch: Dispatch<object, ElementEvents<SliceEvent>>;
  gradientFill(series: Coloured, index: number, placement?: GradientPlacement): string;
}

/** A slice and its label in the drawing. */
interface DrawnSlice {
  /**
   * Serves as the key that links a slice to its outline and its series, by identity.
   */
  point: SlicePoint;
  outline: string;
  label: FunnelLayout['labels'][number];
  leader: string | undefined;
  /** The position of the label: its center, or its start if it is next to the funnel. */
  x: number;
}

/** The line height in em. */
const LINE = 1.1;
const FIRST_LINE = 0.85;
const MOST_LINES = 3;

export function funnel(): FunnelModel {
  const settings: FunnelSettings = Object.assign(createSliceSettings(), {
    width: 960,
    gradient: colorLinearGradient,
    wrapLabels: true,
    minLabelWidth: 75,
    yScale: scaleLinear(),
    yDomain: undefined,
    forceY: [0],
  });
  const events = dispatch<object, ElementEvents<SliceEvent>>(
    'chartClick',
    'elementClick',
    'elementDblClick',
    'elementMouseover',
    'elementMouseout',
    'elementMousemove',
    'elementDraw',
  );
  // Set by each draw and read by `gradientFill`, which has no access to the group itself.
  let definitions: Node | undefined;

  function draw(group: Node, series: SliceSeries[]): void {
    const { margin, id, textureFill, forceY, yScale, yDomain } = settings;
    const wrap = keepChild(group, 'g', 'fv-wrap fv-funnel').attr(
      'transform',
      translation(margin.left, margin.top),
    );
    definitions = keepChild(wrap, 'defs', 'fv-defs');
    // The mask is created once for each definitions element, so redrawing doesn't add duplicates.
    if (textureFill && definitions.select('mask').empty()) createTexture(definitions, id);

    // The order matters: the first point becomes the bottom slice, and the layout's slices and
    // labels are later looked up by the same index.
    const points = series.flatMap(({ values }) => values);
    const layout = layOutFunnel(
      points.map(({ value }) => toAmount(value)),
      series.reduce((total, { value }) => total + toAmount(value), 0),
      {
        width: settings.width - margin.left - margin.right,
        height: settings.height - margin.top - margin.bottom,
        leastLabel: settings.minLabelWidth,
      },
      createWriter(points, group),
    );
    // The slices are drawn at the heights from the layout, not through this scale. Its domain
    // covers their tops and the forced values, unless the settings give one.
    const tops = [...layout.slices.map(({ top }) => top), ...forceY];
    yScale.domain(yDomain ?? [Math.min(...tops), Math.max(...tops)]).range([layout.shape.length, 0]);
    drawSeries(wrap, series, placeSlices(points, layout));
  }

  /** Measures the labels once, so that they can be fitted to any width. */
  function createWriter(points: readonly SlicePoint[], group: Node): Parameters<typeof layOutFunnel>[3] {
    const { width, wrapLabels, minLabelWidth } = settings;
    // The limit for a single word. With a width of 960 and a minimum of 75, it is 384.
    const widest = Math.max(minLabelWidth, 0.4 * width);
    const keys = points.map((point) => String(settings.fmtKey(point) ?? ''));
    // Without wrapping, the whole key counts as one word, so its measured width is that of the
    // full text.
    const words = keys.map((key) => (wrapLabels ? key.split(/\s+/).filter(Boolean) : [key]));
    const values = points.map((point) => getValueText(point));
    // The order of this list is a contract: first all words, then one value per point, then three
    // samples. The code below finds each size by its position.
    const sizes = measureTexts([...words.flat(), ...values, 'n n', 'nn', '...'], group, 'fv-label');
    const [spaced = 0, joined = 0, dots = 0] = sizes.slice(-3).map((size) => size.width);
    const textHeight = Math.max(...sizes.map((size) => size.height));
    const letterSize = getLetterSize(group);
    // Counts through the words while `measured` is built. Afterwards it equals the number of
    // words, which is where the sizes of the values start.
    let next = 0;
    const measured = words.map((own) =>
      own.map((text) => {
        const wordWidth = sizes[next++]?.width ?? 0;
        if (!wrapLabels || wordWidth <= widest) return { text, width: wordWidth };
        return { text: stringEllipsify(text, group, widest), width: widest };
      }),
    );
    // The layout calls this several times for the same slice, with different widths, so it must
    // not change `next` or the measured words.
    return (index, room) => {
      const valueWidth = sizes[next + index]?.width ?? 0;
      // The difference between the samples 'n n' and 'nn' is the width of a space between two
      // letters.
      let lines = breakLines(measured[index] ?? [], spaced - joined, room.line);
      if (!wrapLabels) {
        // An unwrapped key is cut to the room it gets. Its width is the smaller of that room and
        // the full text, so short keys don't claim space they don't need.
        const text = stringEllipsify(keys[index], group, room.whole);
        lines = [{ text, width: Math.min(room.whole, lines[0]?.width ?? 0) }];
      }
      // With five lines, the first two stay, the third gets the dots, and the others are dropped.
      // The dots add to the width, so the line can become wider than the room, which the layout
      // then sees.
      const last = lines[MOST_LINES - 1];
      if (last && lines.length > MOST_LINES) {
        lines = [...lines.slice(0, MOST_LINES - 1), { text: `${last.text}...`, width: last.width + dots }];
      }
      // The value takes one text height, and each line of the key adds 1.1 times the letter size.
      // Two lines at a size of 14 add 30.8.
      return {
        lines: lines.map(({ text }) => text),
        width: Math.max(valueWidth, ...lines.map((line) => line.width)),
        height: textHeight + LINE * letterSize * lines.length,
      };
    };
  }

  const getValueText = (point: SlicePoint) =>
    `${settings.fmtValue(point) ?? ''}${settings.fmtCount(point) ?? ''}`;

  function placeSlices(points: readonly SlicePoint[], layout: FunnelLayout): DrawnSlice[] {
    const { shape, slices, labels, sideStart } = layout;
    const centre = shape.left + shape.base / 2;
    const leaders = getLeaders(layout);
    return points.flatMap((point, index) => {
      const [slice, label] = [slices[index], labels[index]];
      if (!slice || !label) return [];
      // A side of -1 is the left edge and 1 the right one. For a base of 400 that starts at 0, the
      // width at height 440 is 136, so the corners are at 132 and 268.
      const corner = (height: number, side: number) =>
        `${centre + (side * getWidth(shape, height)) / 2},${height}`;
      const outline = [
        corner(slice.bottom, -1),
        corner(slice.top, -1),
        corner(slice.top, 1),
        corner(slice.bottom, 1),
      ].join(' ');
      return [{ point, label, outline, leader: leaders.get(label), x: label.isSide ? sideStart : centre }];
    });
  }

  function drawSeries(wrap: Node, series: SliceSeries[], slices: readonly DrawnSlice[]): void {
    const { classes, fill, textureFill, id } = settings;
    // Labels are joined within the group of their series, so the flat list is split again here.
    const getOwn = (each: SliceSeries) => slices.filter(({ point }) => point.series === each);
    // Setting the class attribute replaces all classes, so the active and inactive ones must be
    // added after it.
    const groups = wrap
      .selectChildren<SVGGElement, SliceSeries>('g')
      .data(series, ({ seriesIndex }) => seriesIndex)
      .join((enter) => enter.append('g').attr('stroke', '#FFF').attr('stroke-width', 2).call(highlight))
      .attr('class', (each) => classes(each, each.seriesIndex))
      .classed('fv-active', ({ active }) => active === 'active')
      .classed('fv-inactive', ({ active }) => active === 'inactive')
      .attr('fill', (each) => fill(each, each.seriesIndex));

    const shapes = groups
      .selectChildren<SVGGElement, SlicePoint>('.fv-slice')
      .data(({ values }) => values)
      .join((enter) => {
        const slice = enter.append('g').attr('class', 'fv-slice');
        slice.append('polygon').attr('class', 'fv-base');
        if (textureFill) {
          slice.append('polygon').attr('class', 'fv-texture').attr('mask', `url(#fv-textureMask-${id})`);
        }
        return slice;
      });
    tellPointer(shapes, events, describeSlice(settings));
    // Selecting a part also passes the point of its slice on to it, so the outline can be looked
    // up by point. Slices without a texture have no such part and are skipped.
    const outlines = new Map(slices.map(({ point, outline }) => [point, outline]));
    for (const part of ['.fv-base', '.fv-texture']) {
      shapes.select(part).attr('points', (point) => outlines.get(point) ?? '');
    }

    // Labels are joined after the slices, so new ones are appended behind them in the document and
    // painted on top.
    groups
      .selectChildren<SVGGElement, DrawnSlice>('.fv-label-value')
      .data(getOwn)
      .join((enter) => enter.append('g').attr('class', 'fv-label-value'))
      .classed('fv-label-side', ({ label }) => label.isSide)
      .attr('transform', ({ x, label }) => translation(x, label.top))
      .each(function (slice) {
        const contrast = getContrast(slice.point.series, this.closest('.fv-series'), settings);
        drawLabel(toNode(this), slice, contrast);
      });
    shapes.select('.fv-texture').attr('fill', function ({ series: own }) {
      return getContrast(own, this instanceof Element ? this.closest('.fv-series') : null, settings);
    });
  }

  /** Writes the wrapped key, and the value below it. */
  function drawLabel(group: Node, { label, leader, point }: DrawnSlice, contrast: string): void {
    // Labels are rebuilt on each draw. A hidden one keeps its empty group, so that the groups
    // still match the slices.
    group.selectChildren().remove();
    if (!label.isShown) return;
    // The box leaves 3 pixels on each side of the centered text: a label 60 wide gets a box from
    // -33 to 33.
    if (!label.isSide && settings.textureFill) {
      group
        .append('rect')
        .attr('class', 'fv-label-box')
        .attr('x', -(label.width + 6) / 2)
        .attr('y', -2)
        .attr('width', label.width + 6)
        .attr('height', label.height + 4)
        .attr('rx', 2)
        .attr('ry', 2)
        .attr('stroke-width', 0)
        .attr('pointer-events', 'none');
    }
    const texts = [...label.lines, getValueText(point)];
    // The baselines are at 0.85em, 1.95em, 3.05em and so on. The value is the last text, so it
    // follows however many lines the key has.
    for (const [index, text] of texts.entries()) {
      group
        .append('text')
        .attr('class', index === texts.length - 1 ? 'fv-value' : 'fv-label')
        .attr('x', 0)
        .attr('y', 0)
        .attr('dy', `${FIRST_LINE + LINE * index}em`)
        .attr('direction', 'ltr')
        .attr('pointer-events', 'none')
        .attr('text-anchor', label.isSide ? 'start' : 'middle')
        .attr('fill', label.isSide ? '#555' : contrast)
        .attr('stroke', 'none')
        .text(text);
    }
    // Only shown labels beside the funnel have a leader. Its points are relative to the label's
    // corner, which is the origin of this group.
    if (leader) {
      group
        .append('polyline')
        .attr('class', 'fv-label-leader')
        .attr('points', leader)
        .attr('fill-opacity', 0)
        .attr('stroke', '#999')
        .attr('stroke-width', 1)
        .attr('stroke-opacity', 0.5);
    }
  }

  const self: FunnelModel = Object.assign(
    (groups: Drawable<SVGGraphicsElement, SliceSeries[]>) => {
      groups.each(function (series) {
        draw(toNode(this), series);
      });
    },
    {
      ...accessors(settings, () => self, readSliceInputs(settings)),
      dispatch: events,
      // Before the first draw there is no place for a gradient, so the plain color is returned.
      gradientFill(series: Coloured, index: number, placement: GradientPlacement = {}): string {
        const { gradient, id, color } = settings;
        const base = color(series, index);
        return definitions ? gradient(series, `${id}-${index}`, placement, base, definitions) : base;
      },
    },
  );
  return self;
}
