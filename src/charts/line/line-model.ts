/*
 * Draws series as lines, with an optional filled area, and leaves the points and the scales to a
 * scatter model. The settings that shape the lines are kept here; a draw hands the shared ones to
 * the scatter model, and the forwarded ones go to it directly. A draw passes on settings, size and
 * data first and then builds the outlines from the scatter model's scales, so that order has to
 * stay. The SVG definitions from the latest draw are kept for gradients that are requested later.
 */
import type { Dispatch } from 'd3-dispatch';
import {
  area,
  type CurveFactory,
  curveBasis,
  curveCardinal,
  curveLinear,
  curveMonotoneX,
  curveNatural,
  line as outline,
} from 'd3-shape';
import { type Accessors, accessors, type Forwarded, forward } from '../base/accessors';
import type { ElementEvents } from '../base/chart';
import type { Margin } from '../base/chart-data';
import type { DrawnPoint, PointEvent } from '../base/points';
import { type Drawable, keepChild, type Node, toNode } from '../base/selections';
import { toPlace } from '../scatter/point-scales';
import {
  clipToEdge,
  type PlottedPoint,
  type PlottedSeries,
  type ScatterModel,
  scatter,
} from '../scatter/scatter-model';
import { type ColorInput, type Coloured, defaultColor, getColor, type SeriesRule } from '../utility/colours';
import { translation } from '../utility/geometry';
import { colorLinearGradient, type GradientPlacement } from '../utility/svg-definitions';

export type LinePoint = DrawnPoint & PlottedPoint;

export interface LineSeries extends PlottedSeries<LinePoint> {
  /** Fills the area between the line and zero. */
  area?: boolean;
}

/** Reads the place or the amount of a point. */
export type PointReader = Reader<unknown>;

type Reader<Value> = (point: LinePoint, index: number) => Value;

interface LineSettings {
  width: number;
  height: number;
  margin: Margin;
  x: PointReader;
  y: PointReader;
  color: SeriesRule;
  fill: SeriesRule;
  classes: SeriesRule;
  interpolate: string;
  /** Points for which this is false leave a gap. */
  defined: Reader<boolean>;
  isArea: (series: LineSeries) => boolean;
  clipEdge: boolean;
  duration: number;
  delay: number;
}

interface LineInputs {
  margin: Partial<Margin>;
  color: ColorInput;
  fill: ColorInput;
  isArea: boolean | LineSettings['isArea'];
}

/**
 * These settings are stored in the scatter model alone. Size, margin, readers and colours are
 * missing here because the line keeps its own values for them and passes them on in each draw.
 */
const OF_SCATTER = [
  'id',
  'interactive',
  'size',
  'xScale',
  'yScale',
  'zScale',
  'xDomain',
  'yDomain',
  'sizeDomain',
  'sizeRange',
  'forceX',
  'forceY',
  'forceSize',
  'useVoronoi',
  'clipVoronoi',
  'clipRadius',
  'padData',
  'padDataOuter',
  'singlePoint',
  'direction',
  'nice',
  'locality',
] as const;

/** Draws a line through the points of each series. */
export interface LineModel
  extends Accessors<LineSettings, LineModel, LineInputs>,
    Forwarded<ScatterModel<LinePoint>, (typeof OF_SCATTER)[number], LineModel> {
  (groups: Drawable<SVGGraphicsElement, LineSeries[]>): void;
  scatter: ScatterModel<LinePoint>;
  /**
   * This is the dispatch of the scatter model itself, so point events reach listeners on the line
   * without being relayed.
   */
  dispatch: Dispatch<object, ElementEvents<PointEvent<LinePoint>>>;
  /** Adapts the scales to another size without drawing. */
  resetDimensions(width: number, height: number): void;
  gradient(item: Coloured, index: number, placement?: GradientPlacement): string;
}

/**
 * A name that is not in this table gives a natural curve, which is why "natural" needs no entry.
 */
const CURVES: Record<string, CurveFactory> = {
  linear: curveLinear,
  cardinal: curveCardinal,
  monotone: curveMonotoneX,
  basis: curveBasis,
};

export function line(): LineModel {
  const points = scatter<LinePoint>();
  const settings: LineSettings = {
    width: 960,
    height: 500,
    margin: { top: 0, right: 0, bottom: 0, left: 0 },
    x: ({ x }) => x,
    y: ({ y }) => y,
    color: defaultColor(),
    // Looks up the colour rule at the time of the call, so a colour that is set later also changes
    // the default fill.
    fill: (item, index) => settings.color(item, index),
    classes: (_item, index) => `fv-series fv-series-${index}`,
    interpolate: 'linear',
    // Uses the current y reader, so a replaced reader also decides where the gaps are. An amount
    // without a numeric place gives NaN and thus a gap.
    defined: (point, index) => !Number.isNaN(toPlace(settings.y(point, index))),
    isArea: ({ area: isFilled }) => Boolean(isFilled),
    clipEdge: false,
    duration: 0,
    delay: 0,
  };
  let definitions: Node | undefined;

  // The size inside the margins: a width of 960 with margins of 60 and 20 at the sides leaves 880.
  const getRoom = () => {
    const { width, height, margin } = settings;
    return { width: width - margin.left - margin.right, height: height - margin.top - margin.bottom };
  };

  function draw(group: Node, series: LineSeries[]): void {
    const { margin, color, fill, classes, clipEdge } = settings;
    const room = getRoom();
    const wrap = keepChild(group, 'g', 'fv-wrap fv-line').attr(
      'transform',
      translation(margin.left, margin.top),
    );
    definitions = keepChild(wrap, 'defs', 'fv-defs');
    const clip = clipEdge ? clipToEdge(definitions, `fv-line-clip-${points.id()}`, room, 1) : null;
    // Without clipping the value is null, which removes a clip path that an earlier draw has set.
    const lines = keepChild(wrap, 'g', 'fv-group').attr('clip-path', clip);

    // The scatter model has its own copies of these settings, so they are passed on before it is
    // called. Otherwise the points could follow other readers or colours than the lines.
    points.x(settings.x).y(settings.y).color(color).fill(fill).classes(classes).clipEdge(clipEdge);
    points.width(room.width).height(room.height);
    keepChild(wrap, 'g', 'fv-scatter-wrap').datum(series).call(points);

    // The key ties a group to its series, not to its place in the array. If series 0 is hidden,
    // series 1 keeps its group and its colour. Setting the class attribute replaces all classes,
    // so the state classes have to be added after it.
    const groups = lines
      .selectChildren<SVGGElement, LineSeries>('g')
      .data(series, ({ seriesIndex }) => seriesIndex)
      .join('g')
      .attr('class', (each) => classes(each, each.seriesIndex))
      .classed('hover', ({ hover }) => Boolean(hover))
      .classed('fv-active', ({ active }) => active === 'active')
      .classed('fv-inactive', ({ active }) => active === 'inactive')
      .attr('fill', (each) => color(each, each.seriesIndex))
      .attr('stroke', (each) => color(each, each.seriesIndex));
    const { drawArea, drawLine } = createOutlines();
    // An empty array removes the area once the series is no longer filled. A new area becomes the
    // first child, so the line is painted over it.
    groups
      .selectChildren<SVGPathElement, LineSeries>('.fv-area')
      .data((each) => (settings.isArea(each) ? [each] : []))
      .join((enter) => enter.insert('path', ':first-child').attr('class', 'fv-area'))
      .attr('stroke', 'none')
      .attr('fill-opacity', 0.5)
      .attr('d', ({ values }) => drawArea(values));
    groups
      .selectChildren<SVGPathElement, LineSeries>('.fv-line')
      .data((each) => [each])
      .join((enter) => enter.append('path').attr('class', 'fv-line'))
      .attr('fill', 'none')
      .attr('d', ({ values }) => drawLine(values));
  }

  function createOutlines() {
    const { interpolate, defined } = settings;
    const [xScale, yScale] = [points.xScale(), points.yScale()];
    // With a domain from 20 to 80 the ground is at 20, from -50 to -10 it is at -10, and from -10
    // to 30 it is at 0.
    const [least = 0, most = 0] = yScale.domain();
    // Areas extend to zero, or to the edge of the plot that is nearest to it.
    const ground = yScale(Math.min(Math.max(0, least), most));
    const getX = (point: LinePoint, index: number) => xScale(toPlace(settings.x(point, index)));
    const getY = (point: LinePoint, index: number) => yScale(toPlace(settings.y(point, index)));
    const curve = CURVES[interpolate] ?? curveNatural;
    const drawArea = area<LinePoint>(getX, ground, getY).defined(defined).curve(curve);
    const through = outline<LinePoint>(getX, getY).defined(defined).curve(curve);
    const across = outline<[number, number]>();
    return {
      drawArea,
      drawLine(values: LinePoint[]): string | null {
        const [only] = values;
        if (values.length !== 1 || !only) return through(values);
        // A single value is a horizontal line across the plot.
        const y = getY(only, 0);
        // With a range from 0 to 880 and a y of 120, the path is M0,120L880,120. An undefined
        // point gives null, which leaves the path without a shape.
        return defined(only, 0) ? across(xScale.range().map((x): [number, number] => [x, y])) : null;
      },
    };
  }

  const self: LineModel = Object.assign(
    (groups: Drawable<SVGGraphicsElement, LineSeries[]>) => {
      // An arrow function would not do here, because D3 passes the element as "this".
      groups.each(function (data) {
        draw(toNode(this), data);
      });
    },
    {
      ...accessors<LineSettings, LineModel, LineInputs>(settings, () => self, {
        // A partial margin is merged into the current one, so { left: 60 } leaves the other three
        // sides as they are.
        margin: (given) => ({ ...settings.margin, ...given }),
        color: (given) => (typeof given === 'string' ? () => given : getColor(given)),
        fill: getColor,
        isArea: (given) => (typeof given === 'boolean' ? () => given : given),
      }),
      ...forward(points, OF_SCATTER, () => self),
      scatter: points,
      dispatch: points.dispatch,
      resetDimensions(width: number, height: number): void {
        // The given size includes the margins. It is stored as well, so the next draw starts from
        // the same size as the scales.
        Object.assign(settings, { width, height });
        const room = getRoom();
        points.resetDimensions(room.width, room.height);
      },
      gradient(item: Coloured, index: number, placement: GradientPlacement = {}): string {
        const base = settings.color(item, index);
        // Before the first draw there is no place to put a gradient, so the plain colour is
        // returned.
        if (!definitions) return base;
        return colorLinearGradient(item, `${points.id()}-${index}`, placement, base, definitions);
      },
    },
  );
  return self;
}
