/*
 * Turns series of amounts into a half ring of bands with end labels, a needle and an odometer. A
 * chart first calls layOutBands, which stores start and end amounts on the points, and then draws
 * the model on a group. Drawing works out the radius, and the bands, labels, pointer and gradients
 * all take their sizes from it. The radius, the definitions and the pointer's groups outlive the
 * drawing, so that the needle can move later without a new drawing of the bands.
 */
import { type Dispatch, dispatch } from 'd3-dispatch';
import { arc } from 'd3-shape';
import { type Accessor, type Accessors, accessors, isFunction } from '../base/accessors';
import type { ElementEvents } from '../base/chart';
import { highlight, tellPointer } from '../base/pointer';
import { type Drawable, keepChild, type Node, toNode } from '../base/selections';
import type { SlicePoint, SliceSeries } from '../slices/slice-data';
import { describeSlice, getOwner, type SliceEvent } from '../slices/slice-events';
import {
  createSliceSettings,
  readSliceInputs,
  type SliceInputs,
  type SliceSettings,
} from '../slices/slice-model';
import type { Coloured } from '../utility/colours';
import { angleToRadians, roundedRectangle, translation } from '../utility/geometry';
import { isNumeric, numberFormat, numberFormatSI, toAmount } from '../utility/numbers';
import { colorRadialGradient } from '../utility/svg-definitions';
import { measureTexts } from '../utility/text';

interface GaugeSettings extends SliceSettings {
  gradient: typeof colorRadialGradient;
  /** The size of the ring's hole and the space for the labels around it, as a percentage of the radius. */
  ringWidth: number;
  labelInset: number;
  /** The start and end of the scale, in degrees from the top and as amounts. */
  minAngle: number;
  maxAngle: number;
  minValue: number;
  maxValue: number;
  /** The fraction of a full circle that a band needs to get a label. */
  labelThreshold: number;
  showPointer: boolean;
  /** As a percentage of the radius. */
  pointerWidth: number;
  pointerHeadLength: number;
  pointerTailLength: number;
  /** The value that the pointer shows. */
  setPointer: number;
  /** The values are amounts of money. */
  isMoney: boolean;
  /** Accepted for compatibility, but has no effect. */
  showLabels: boolean;
  x: unknown;
  /** Reads the amount of a series without a value. */
  y: (series: { y?: unknown }) => unknown;
}

type SetPointer = (value: number) => void;

/** Draws the bands of a ring, and a pointer to a value. */
export interface GaugeModel
  extends Omit<Accessors<GaugeSettings, GaugeModel, SliceInputs & { y: unknown }>, 'setPointer'> {
  (groups: Drawable<SVGGraphicsElement, SliceSeries[]>): void;
  dispatch: Dispatch<object, ElementEvents<SliceEvent>>;
  /** Moves the pointer. Without a value, returns the function that moves it, once the gauge is drawn. */
  setPointer: Accessor<SetPointer | undefined, number, GaugeModel>;
  setGaugePointer: SetPointer;
  gradientFill(item: Coloured, index: number): string;
}

/** Lays out the series end to end, and returns the end of the scale. A hidden series keeps its position. */
export function layOutBands(all: readonly SliceSeries[]): number {
  // Amounts of 10, 20 and 30 become the stretches 0 to 10, 10 to 30 and 30 to 60, and the result
  // is 60. Without series the scale ends at 0.
  let end = 0;
  for (const { value, values } of all) {
    const start = end;
    // A negative amount counts as 0, so a band can't run backwards over the one before it.
    end += Math.max(0, toAmount(value));
    // Writes into the given points. The outline and the labels read y0 and y1 from there, so this
    // has to happen before drawing.
    for (const point of values) Object.assign(point, { y0: start, y1: end });
  }
  return end;
}

const LABEL_GAP = 6;

export function gauge(): GaugeModel {
  const settings: GaugeSettings = Object.assign(createSliceSettings(), {
    // A numeric value on the series wins. The y function is asked only when there is none, and it
    // is looked up at each call, so a later change of y takes effect.
    getValue(slice: SlicePoint) {
      const series = getOwner(slice);
      return isNumeric(series.value) ? series.value : settings.y(series);
    },
    y: ({ y }: { y?: unknown }) => (isNumeric(y) ? Number(y) : null),
    gradient: colorRadialGradient,
    ringWidth: 50,
    labelInset: 10,
    minAngle: -90,
    maxAngle: 90,
    minValue: 0,
    maxValue: 0,
    labelThreshold: 0.01,
    showPointer: true,
    pointerWidth: 5,
    pointerHeadLength: 90,
    pointerTailLength: 5,
    setPointer: 0,
    isMoney: false,
    showLabels: true,
    x: undefined,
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
  // Stays undefined until the first drawing, and gradientFill then falls back to a plain colour.
  let definitions: Node | undefined;
  let radius = 0;
  // Also tells whether the gauge has been drawn: setPointer checks it before it touches the page.
  let pointer: { needle: Node; odometer: Node } | undefined;

  /** Returns the angle of a value, in degrees from the top. */
  function getAngle(value: number): number {
    const { minValue, maxValue, minAngle, maxAngle } = settings;
    // A scale without length would divide by 0, so its values go to the middle, which is 0 degrees
    // with the default angles.
    const share = maxValue === minValue ? 0.5 : (value - minValue) / (maxValue - minValue);
    // The share is kept between 0 and 1, so the needle stops at the ends. On a scale from 0 to 60,
    // 25 gives -90 + 0.4167 * 180 = -15, and 900 gives 90.
    return minAngle + Math.min(1, Math.max(0, share)) * (maxAngle - minAngle);
  }

  const writeEnd = (value: number) => String(numberFormatSI(value, 1, settings.isMoney, settings.locality));

  // Converts a percentage of the radius to pixels. It gives 0 until draw has set the radius.
  const getPart = (hundredths: number) => (hundredths * radius) / 100;

  function draw(group: Node, series: SliceSeries[]): void {
    const { width, height, margin, labelInset, minValue, maxValue } = settings;
    const wrap = keepChild(group, 'g', 'fv-wrap fv-gauge');
    // The first and last label are upright, so half of them is below the ring.
    const ends = measureTexts([minValue, maxValue].map(writeEnd), wrap);
    const below = Math.max(...ends.map(({ width: length }) => length / 2));
    const room = { width: width - margin.left - margin.right, height: height - margin.top - margin.bottom };
    room.height -= below;
    // The ring and the label space around it must fit together. With a room of 300 by 110 and an
    // inset of 10, the radius is min(150, 110) / 1.1 = 100, which leaves 10 pixels for labels.
    radius = Math.min(room.width / 2, room.height) / (1 + labelInset / 100);
    // Centres the ring vertically, but never cuts into the label space. In a room 110 high with a
    // radius of 100, centring would give 5, so the inset of 10 wins.
    const top = Math.max(getPart(labelInset), (room.height - radius) / 2);
    // Puts the origin at the centre of the ring. The rotations and the gradient placement below
    // count on that.
    wrap.attr('transform', translation(margin.left + room.width / 2, margin.top + top + radius));
    // Has to exist before the bands are drawn, since their fill may come from gradientFill, which
    // needs the definitions and the radius.
    definitions = keepChild(wrap, 'defs', 'fv-defs');
    drawBands(keepChild(wrap, 'g', 'fv-group'), series);
    drawLabels(keepChild(wrap, 'g', 'fv-labels'), series);
    pointer = { needle: keepChild(wrap, 'g', 'fv-pointer'), odometer: keepChild(wrap, 'g', 'fv-odometer') };
    drawPointer(pointer);
  }

  function drawBands(group: Node, series: SliceSeries[]): void {
    const { classes, fill, ringWidth } = settings;
    // D3 measures arcs clockwise from the top, just as getAngle does, so the angles need no shift,
    // only a conversion to radians.
    const outline = arc<SlicePoint>()
      .innerRadius(getPart(ringWidth))
      .outerRadius(radius)
      .startAngle(({ y0 = 0 }) => angleToRadians(getAngle(y0)))
      .endAngle(({ y1 = 0 }) => angleToRadians(getAngle(y1)));
    // Setting the class attribute replaces the whole list, so the active and inactive classes have
    // to be added after it. The highlight call runs for new groups only, which keeps a redraw from
    // applying it twice.
    const bands = group
      .selectChildren<SVGGElement, SliceSeries>('g')
      .data(series)
      .join((enter) => enter.append('g').call(highlight))
      .attr('class', (each) => classes(each, each.seriesIndex))
      .classed('fv-active', ({ active }) => active === 'active')
      .classed('fv-inactive', ({ active }) => active === 'inactive')
      .attr('fill', (each) => fill(each, each.seriesIndex))
      .selectChildren<SVGGElement, SlicePoint>('g')
      // All points of a series share one band.
      .data(({ values }) => values.slice(0, 1))
      .join((enter) => {
        const band = enter.append('g').attr('class', 'fv-slice');
        band.append('path').attr('class', 'fv-base');
        return band;
      });
    bands.select('path').attr('d', outline);
    tellPointer(bands, events, describeSlice(settings));
  }

  /** Writes the end value of each band next to the ring, if there is enough space. */
  function drawLabels(group: Node, series: SliceSeries[]): void {
    const { labelThreshold, minValue } = settings;
    const bands = series.flatMap(({ values }) => values.slice(0, 1));
    // The share is of a full circle, though the default scale covers half of one. With a threshold
    // of 0.01 a band needs more than 3.6 degrees, which is 2% of the scale.
    const isWide = ({ y0 = 0, y1 = 0 }: SlicePoint) => (getAngle(y1) - getAngle(y0)) / 360 > labelThreshold;
    // The start of the scale goes first and skips the width test. The other labels follow in the
    // order of the bands, which the overlap test below relies on.
    const ends = [minValue, ...bands.filter(isWide).map(({ y1 = 0 }) => y1)].map((value) => ({
      angle: getAngle(value),
      text: writeEnd(value),
    }));
    const sizes = measureTexts(
      ends.map(({ text }) => text),
      group,
    );
    // Goes along the ring and keeps a label if it starts after the space taken by the last one
    // kept. Where two collide, the earlier stays.
    let taken = Number.NEGATIVE_INFINITY;
    const labels = ends.filter(({ angle }, index) => {
      const half = (sizes[index]?.width ?? 0) / 2;
      // The distance along the ring from the top. With a radius of 100, a label 20 wide at 0
      // degrees takes the space up to 10 + 6 = 16. One of the same width at 10 degrees would start
      // at 17.5 - 10 = 7.5 and is dropped.
      const place = angleToRadians(angle) * radius;
      if (place - half < taken) return false;
      taken = place + half + LABEL_GAP;
      return true;
    });
    // The rotation comes first, so the shift upwards then moves the label outwards along its own
    // angle, to just outside the ring.
    group
      .selectChildren('text')
      .data(labels)
      .join('text')
      .attr('text-anchor', 'middle')
      .attr('transform', ({ angle }) => `rotate(${angle}) ${translation(0, -radius * 1.03)}`)
      .text(({ text }) => text);
  }

  function drawPointer({ needle, odometer }: { needle: Node; odometer: Node }): void {
    const { showPointer, setPointer, pointerWidth, pointerHeadLength, pointerTailLength } = settings;
    if (!showPointer) {
      // Empties the two groups but leaves them in place, so the pointer can come back with the
      // next call.
      for (const part of [needle, odometer]) part.selectChildren().remove();
      return;
    }
    // With a radius of 100 and the default sizes, the needle is 3 pixels to each side of the
    // centre (2.5 rounded), 90 long and 5 behind it.
    const [width, head, tail] = [pointerWidth / 2, pointerHeadLength, pointerTailLength].map((part) =>
      Math.round(getPart(part)),
    );
    keepChild(needle, 'path', 'fv-needle')
      .attr('d', `M${width},0L0,-${head}L-${width},0L0,${tail}Z`)
      .attr('transform', `rotate(${getAngle(setPointer)})`);

    // The box is requested before the text, so that the text is painted over it, but its outline
    // has to wait until the text is measured.
    const box = keepChild(odometer, 'path', 'fv-odom fv-odomBox');
    const text = numberFormat(setPointer, undefined, settings.isMoney, settings.locality);
    keepChild(odometer, 'text', 'fv-odom fv-odomText').attr('text-anchor', 'middle').text(text);
    const [size] = measureTexts([text], odometer, 'fv-odomText');
    const { width: textWidth, height } = size ?? { width: 0, height: 0 };
    box.attr('d', roundedRectangle(4 - textWidth / 2 - 8, -height, textWidth + 16, height + 10, 4));
    odometer.attr('transform', translation(0, -getPart(20)));
  }

  function setPointer(): SetPointer | undefined;
  function setPointer(value: number): GaugeModel;
  function setPointer(value?: number): SetPointer | GaugeModel | undefined {
    // Before the first drawing this gives undefined, so callers have to check the result before
    // they call it.
    if (value === undefined) return pointer && self.setGaugePointer;
    settings.setPointer = value;
    // Redraws the needle and the odometer alone. Before the first drawing the value is just
    // stored, and draw picks it up.
    if (pointer) drawPointer(pointer);
    return self;
  }

  // Later members replace earlier ones of the same name, so the setPointer above takes the place
  // of the plain accessor for that setting.
  const self: GaugeModel = Object.assign(
    (groups: Drawable<SVGGraphicsElement, SliceSeries[]>) => {
      // Needs a function expression, because D3 passes the element as this.
      groups.each(function (series) {
        draw(toNode(this), series);
      });
    },
    {
      ...accessors(settings, () => self, {
        ...readSliceInputs(settings),
        // A constant is wrapped in a function, so y(5) gives 5 for each series without a numeric
        // value.
        y: (given: unknown) => (isFunction(given) ? given : () => given),
      }),
      setPointer,
      setGaugePointer: (value: number) => void setPointer(value),
      dispatch: events,
      gradientFill(item: Coloured, index: number): string {
        const { gradient, id, color, ringWidth } = settings;
        // The coordinates are those of the drawing and not of a single band, so the gradients of
        // all bands share the centre and radius of the ring.
        const placement = { x: 0, y: 0, r: radius, s: ringWidth / 100, u: 'userSpaceOnUse' };
        const base = color(item, index);
        return definitions ? gradient(item, `${id}-${index}`, placement, base, definitions) : base;
      },
    },
  );
  return self;
}
