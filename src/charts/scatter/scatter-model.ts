/*
 * Builds a function that draws series of points as SVG paths and also carries the accessors for
 * its settings. A draw stores the series, fits the scales to them, turns points into marks with
 * pixel positions, and joins one path to each mark. After a delay, the same marks get a second
 * layer of transparent areas, whose pointer events go out through the dispatcher. The definitions,
 * the series and the timer live in the closure and belong to the latest draw. Refitting the scales
 * and creating gradients therefore depend on what that draw left behind.
 */
import { Delaunay } from 'd3-delaunay';
import { type Dispatch, dispatch } from 'd3-dispatch';
import { type ScaleLinear, type ScaleTime, scaleLinear } from 'd3-scale';
import {
  type SymbolType,
  symbol,
  symbolCircle,
  symbolCross,
  symbolDiamond,
  symbolSquare,
  symbolStar,
  symbolTriangle,
  symbolWye,
} from 'd3-shape';
import { type Accessors, accessors } from '../base/accessors';
import type { ElementEvents } from '../base/chart';
import type { ChartPoint, Direction, Margin, PreparedSeries } from '../base/chart-data';
import { createId } from '../base/ids';
import { tellPointer } from '../base/pointer';
import type { PointEvent } from '../base/points';
import { type Drawable, keepChild, type Node, setBox, toNode } from '../base/selections';
import { type ColorInput, type Coloured, defaultColor, getColor, type SeriesRule } from '../utility/colours';
import { translation } from '../utility/geometry';
import { buildLocality, type Locality, type LocalityChanges } from '../utility/locality';
import { colorRadialGradient } from '../utility/svg-definitions';
import { type Domain, findDomain, getRanges, toPlace, widenDomain } from './point-scales';

/** A point with its own position in the plot. */
export interface PlottedPoint extends ChartPoint {
  groupIndex?: number;
  size?: unknown;
  /** The name of its symbol, for charts that use more than circles. */
  shape?: string;
  /** The point ignores the pointer. */
  notActive?: boolean;
}

export interface PlottedSeries<Point extends PlottedPoint = PlottedPoint> extends PreparedSeries {
  values: Point[];
}

type Reader<Point, Value> = (point: Point, index: number) => Value;

export type NumberScale = ScaleLinear<number, number>;
export type PlaceScale = NumberScale | ScaleTime<number, number>;

interface ScatterSettings<Point> {
  id: string | number;
  width: number;
  height: number;
  margin: Margin;
  x: Reader<Point, unknown>;
  y: Reader<Point, unknown>;
  size: Reader<Point, unknown>;
  xScale: PlaceScale;
  yScale: NumberScale;
  zScale: NumberScale;
  /**
   * If set, this replaces the domain found in the data, and forceX then has no effect. The same
   * goes for yDomain with forceY, and for sizeDomain with forceSize.
   */
  xDomain: Domain | undefined;
  yDomain: Domain | undefined;
  sizeDomain: number[] | undefined;
  forceX: unknown[];
  forceY: unknown[];
  forceSize: unknown[];
  /** The areas of the smallest and largest point, in square pixels. */
  sizeRange: Domain;
  /**
   * Used for the outline while onlyCircles is on, and for the circles around points that react to
   * the pointer. Other symbols take their area straight from zScale.
   */
  circleRadius: Reader<Point, number>;
  shape: Reader<Point, string>;
  onlyCircles: boolean;
  color: SeriesRule;
  fill: SeriesRule;
  classes: SeriesRule;
  gradient: typeof colorRadialGradient;
  interactive: boolean;
  pointActive: Reader<Point, boolean>;
  /** The point nearest to the pointer reacts, even if the pointer isn't on it. */
  useVoronoi: boolean;
  /** Limits this to the area around each point. */
  clipVoronoi: boolean;
  padData: boolean;
  padDataOuter: number;
  clipEdge: boolean;
  nice: boolean;
  /**
   * A result rather than an input: fitScales overwrites it each time it runs.
   */
  singlePoint: boolean;
  duration: number;
  delay: number;
  direction: Direction;
  locality: Locality;
}

/**
 * The types that setters accept where they differ from the stored ones, or where setting a value
 * has a further effect.
 */
interface ScatterInputs<Point> {
  color: ColorInput;
  fill: ColorInput;
  margin: Partial<Margin>;
  x: Given<Point, unknown>;
  y: Given<Point, unknown>;
  size: Given<Point, unknown>;
  useVoronoi: boolean;
  locality: LocalityChanges;
}

/** A constant applies to all points. */
type Given<Point, Value> = Value | Reader<Point, Value>;

type ScatterAccessors<Point extends PlottedPoint> = Accessors<
  ScatterSettings<Point>,
  ScatterModel<Point>,
  ScatterInputs<Point>
>;

/** Draws a mark for each point of each series. */
export interface ScatterModel<Point extends PlottedPoint = PlottedPoint> extends ScatterAccessors<Point> {
  (groups: Drawable<SVGGraphicsElement, PlottedSeries<Point>[]>): void;
  dispatch: Dispatch<object, ElementEvents<PointEvent<Point>>>;
  /** Adapts the scales to another size without drawing. */
  resetDimensions(width: number, height: number): void;
  gradientFill(item: Coloured, index: number): string;
  /** Aliases of the same settings. */
  z: ScatterAccessors<Point>['size'];
  zDomain: ScatterAccessors<Point>['sizeDomain'];
  forceZ: ScatterAccessors<Point>['forceSize'];
  clipRadius: ScatterAccessors<Point>['circleRadius'];
}

/** A point with its position in the plot. */
interface Mark<Point> {
  point: Point;
  pointIndex: number;
  series: PlottedSeries<Point & PlottedPoint>;
  x: number;
  y: number;
}

const SYMBOLS: Record<string, SymbolType> = {
  circle: symbolCircle,
  cross: symbolCross,
  diamond: symbolDiamond,
  square: symbolSquare,
  star: symbolStar,
  triangle: symbolTriangle,
  wye: symbolWye,
};

/** Delays the areas that react to the pointer, so that several quick redraws create them only once. */
const POINTER_DELAY = 300;
/** A tap this close to a point counts as a hit. */
const TOUCH_RADIUS = 22;

export function scatter<Point extends PlottedPoint = PlottedPoint>(): ScatterModel<Point> {
  const settings: ScatterSettings<Point> = {
    id: createId(),
    width: 960,
    height: 500,
    margin: { top: 0, right: 0, bottom: 0, left: 0 },
    x: ({ x }) => x,
    y: ({ y }) => y,
    // A size of 0 or an empty one also counts as 1, not just a missing one.
    size: ({ size }) => size || 1,
    xScale: scaleLinear(),
    yScale: scaleLinear(),
    zScale: scaleLinear(),
    xDomain: undefined,
    yDomain: undefined,
    sizeDomain: undefined,
    forceX: [],
    forceY: [],
    forceSize: [],
    sizeRange: [Math.PI, 25 * Math.PI],
    // Areas grow with the size, not radii. With the default sizeRange, the areas from π to 25π
    // give radii from 1 to 5 pixels.
    circleRadius: (point, index) => toRadius(getArea(point, index)),
    shape: ({ shape }) => shape || 'circle',
    onlyCircles: true,
    color: defaultColor(),
    // Looks up the color rule at each call, so a later change of color also changes the fill, as
    // long as fill itself hasn't been set.
    fill: (item, index) => settings.color(item, index),
    classes: (_item, index) => `fv-series fv-series-${index}`,
    gradient: colorRadialGradient,
    interactive: true,
    pointActive: ({ notActive }) => !notActive,
    useVoronoi: true,
    clipVoronoi: true,
    padData: false,
    padDataOuter: 0.1,
    clipEdge: false,
    nice: false,
    singlePoint: false,
    duration: 0,
    delay: 0,
    direction: 'ltr',
    locality: buildLocality(),
  };
  const events = dispatch<object, ElementEvents<PointEvent<Point>>>(
    'elementClick',
    'elementDblClick',
    'elementMouseover',
    'elementMouseout',
    'elementMousemove',
    'elementDraw',
  );
  // Undefined until the first draw. Gradients and clip paths are added here.
  let definitions: Node | undefined;
  // Kept after the draw, so that resetDimensions can fit the scales again without being given
  // data.
  let series: PlottedSeries<Point>[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const getRoom = () => {
    const { width, height, margin } = settings;
    return { width: width - margin.left - margin.right, height: height - margin.top - margin.bottom };
  };
  // A size whose place is NaN is scaled as 0, so that the outline doesn't get an invalid area.
  const getArea = (point: Point, index: number) => settings.zScale(toPlace(settings.size(point, index)) || 0);

  // Comes from sizeRange and not from circleRadius, so a custom radius doesn't change the padding
  // or the clipped edge.
  const getLargest = () => toRadius(settings.sizeRange[1]);

  // Fits all three scales to the stored series and the current settings. It changes the scale
  // objects in place, so whoever holds one of them sees the new domain and range.
  function fitScales(): void {
    const { xScale, yScale, zScale, xDomain, yDomain, sizeDomain, sizeRange, nice } = settings;
    const read = (reader: Reader<Point, unknown>, forced: unknown[]) =>
      findDomain([...series.flatMap(({ values }) => values.map(reader)), ...forced]);
    const x = xDomain ?? read(settings.x, settings.forceX);
    const y = yDomain ?? read(settings.y, settings.forceY);
    const ranges = getRanges(getRoom(), {
      isPadded: settings.padData,
      outer: settings.padDataOuter,
      largestRadius: getLargest(),
      count: series[0]?.values.length ?? 0,
    });
    // Has to look at the domains before widenDomain gets them. It is also true for several points
    // that share the same x or the same y.
    settings.singlePoint = x[0] === x[1] || y[0] === y[1];
    xScale.domain(widenDomain(x));
    xScale.range(ranges.x);
    yScale.domain(widenDomain(y)).range(ranges.y);
    if (nice) yScale.nice();
    const sizes = sizeDomain ?? read(settings.size, settings.forceSize);
    // Without any sizes both ends become 0, and a single value serves as both ends.
    const [smallest = 0, largest = smallest] = sizes;
    // Equal sizes would leave a domain without length. Starting it at 0 gives them the largest
    // area: if all sizes are 1, the domain is [0, 1] and each point gets 25π by default, a radius
    // of 5.
    zScale.domain(smallest === largest ? [0, largest] : [smallest, largest]).range(sizeRange);
  }

  /** Returns the points that have a position, and leaves out the others. */
  function placeMarks(): Mark<Point>[] {
    const { xScale, yScale } = settings;
    // Filtering comes after numbering, so pointIndex remains the index in the values of the series
    // even if earlier points are left out.
    return series
      .flatMap((each) =>
        each.values.map((point, pointIndex) => ({
          point,
          pointIndex,
          series: each,
          x: xScale(toPlace(settings.x(point, pointIndex))),
          y: yScale(toPlace(settings.y(point, pointIndex))),
        })),
      )
      .filter(({ x, y }) => Number.isFinite(x) && Number.isFinite(y));
  }

  function draw(group: Node, data: PlottedSeries<Point>[]): void {
    // singlePoint isn't taken from the settings here, because fitScales is yet to update it.
    const { margin, id, clipEdge, fill, classes } = settings;
    // Must come before fitScales and placeMarks, which both read the series from the closure.
    series = data;
    fitScales();
    const wrap = keepChild(group, 'g', 'fv-wrap fv-scatter')
      .attr('transform', translation(margin.left, margin.top))
      .classed('fv-single-point', settings.singlePoint);
    definitions = keepChild(wrap, 'defs', 'fv-defs');
    wrap.attr(
      'clip-path',
      clipEdge ? clipToEdge(definitions, `fv-edge-clip-${id}`, getRoom(), getLargest()) : null,
    );

    // Needs the fitted scales. The delayed areas use the same marks, so they lie where the points
    // were drawn even if the scales change in the meantime.
    const marks = placeMarks();
    // Groups are matched by seriesIndex, so a series keeps its group when another one is hidden.
    // Setting the class attribute removes all earlier classes, so the state classes have to follow
    // it. The chain goes on to the points, so the result holds paths, not groups. Marks find their
    // group by the identity of their series object.
    const drawn = keepChild(wrap, 'g', 'fv-group')
      .selectChildren<SVGGElement, PlottedSeries<Point>>('g')
      .data(series, ({ seriesIndex }) => seriesIndex)
      .join('g')
      .attr('class', (each) => classes(each, each.seriesIndex))
      .classed('hover', ({ hover }) => Boolean(hover))
      .classed('fv-active', ({ active }) => active === 'active')
      .classed('fv-inactive', ({ active }) => active === 'inactive')
      .attr('fill', (each) => fill(each, each.seriesIndex))
      .attr('stroke', (each) => fill(each, each.seriesIndex))
      .selectChildren<SVGPathElement, Mark<Point>>('path')
      .data((each) => marks.filter((mark) => mark.series === each))
      .join('path')
      .attr('class', ({ pointIndex }) => `fv-point fv-point-${pointIndex}`)
      .classed('fv-active', ({ point }) => point.active === 'active')
      .attr('transform', ({ x, y }) => translation(x, y))
      .attr('d', getOutline);
    // Finds the mark by the identity of its point object. Without an event, no mark matches.
    const hover = (event: PointEvent<Point> | undefined, isOver: boolean) =>
      drawn.filter(({ point }) => point === event?.point).classed('hover', isOver);
    // The name after the dot makes a redraw replace this listener instead of adding another one.
    // It also leaves listeners with other names in place.
    events.on('elementMouseover.point', (event) => hover(event, true));
    events.on('elementMouseout.point', (event) => hover(event, false));

    const areas = keepChild(wrap, 'g', 'fv-point-paths');
    // The areas from the previous drawing have outdated positions.
    areas.attr('pointer-events', 'none');
    clearTimeout(timer);
    // The drawing can leave the page before the delay is over. In that case no areas are created.
    timer = setTimeout(() => {
      if (areas.node()?.isConnected) drawAreas(areas, marks);
    }, POINTER_DELAY);
  }

  // A d3 symbol takes an area, so the radius is converted back: a radius of 5 becomes 25π. This
  // way a custom circleRadius works for circles. For a shape name that isn't in SYMBOLS, d3 falls
  // back to a circle.
  function getOutline({ point, pointIndex }: Mark<Point>): string | null {
    const { onlyCircles, shape, circleRadius } = settings;
    if (!onlyCircles) return symbol(SYMBOLS[shape(point, pointIndex)], getArea(point, pointIndex))();
    return symbol(symbolCircle, Math.PI * circleRadius(point, pointIndex) ** 2)();
  }

  /** Draws the areas that react to the pointer. Each point gets the part of the plot that is nearest to it. */
  function drawAreas(group: Node, marks: Mark<Point>[]): void {
    const { interactive, pointActive, useVoronoi, clipVoronoi } = settings;
    // If interactive is off, this list is empty, and the join below removes the areas of the
    // previous drawing.
    const active = marks.filter(({ point, pointIndex }) => interactive && pointActive(point, pointIndex));
    // Has the same order as the active marks, because the paths look up their outline by index.
    // Without Voronoi cells the circles can overlap, and the later one is then on top.
    const cells = useVoronoi ? findCells(active) : active.map(getCircle);
    // Removing the pointer-events attribute ends the pause that draw started. The number in the
    // class counts active marks, so it can differ from pointIndex when points are left out.
    const areas = group
      .attr('pointer-events', null)
      .attr('clip-path', useVoronoi && clipVoronoi ? clipToPoints(active) : null)
      .selectChildren<SVGGraphicsElement, Mark<Point>>('path')
      .data(active)
      .join('path')
      .attr('class', (_mark, index) => `fv-path-${index}`)
      .attr('fill', 'transparent')
      .attr('d', (_mark, index) => cells[index] ?? null);
    tellPointer(areas, events, describe);
  }

  function findCells(marks: Mark<Point>[]): string[] {
    // Shift points slightly, so that those at the same position each get a part of the area.
    const shift = (index: number) => ((index * 0.618) % 1) * 1e-4;
    // The first point moves by 0 and 0.0000309 pixels, the second by 0.0000618 and 0.0000927.
    // Shifts stay below 0.0001 pixels, so they can't be seen, but the places differ.
    const places = marks.map(({ x, y }, index): Domain => [x + shift(index), y + shift(index + 0.5)]);
    const { width, height } = settings;
    // Uses the full size including the margins, and 10 pixels more on each side. With a width of
    // 960, cells can reach from -10 to 970, so points at the edge of the plot also get an area
    // around them.
    const diagram = Delaunay.from(places).voronoi([-10, -10, width + 10, height + 10]);
    return places.map((_place, index) => diagram.renderCell(index));
  }

  // Starts at the left end and draws two half circles, there and back. A point at 100,50 with a
  // radius of 22 gives a path that starts at 78,50, goes 44 to the right and then 44 to the left.
  // The radius never falls below TOUCH_RADIUS, so small points remain easy to hit.
  const getCircle = ({ x, y, point, pointIndex }: Mark<Point>) => {
    const radius = Math.max(TOUCH_RADIUS, settings.circleRadius(point, pointIndex));
    return `M${x - radius},${y}a${radius},${radius} 0 1 0 ${2 * radius},0a${radius},${radius} 0 1 0 ${-2 * radius},0Z`;
  };

  // Keeps one clip path, whose single path element holds the circles of all marks. It is created
  // once, and later calls replace its outline.
  function clipToPoints(marks: Mark<Point>[]): string {
    const name = `fv-points-clip-${settings.id}`;
    if (definitions?.select('.fv-point-clips').empty()) {
      definitions.append('clipPath').attr('id', name).attr('class', 'fv-point-clips').append('path');
    }
    definitions?.select('.fv-point-clips path').attr('d', marks.map(getCircle).join(''));
    return `url(#${name})`;
  }

  // An index of 0 is a valid group, hence the check for missing values instead of falsy ones.
  // Without a group index or a group, the position in the series serves as the group.
  const describe = (e: MouseEvent, { point, pointIndex, series: own }: Mark<Point>): PointEvent<Point> => ({
    pointIndex,
    point,
    seriesIndex: own.seriesIndex,
    series: own,
    groupIndex: point.groupIndex ?? point.group ?? pointIndex,
    id: settings.id,
    e,
  });

  // self is passed as a function because it is only assigned below, from these very accessors.
  const access = accessors<ScatterSettings<Point>, ScatterModel<Point>, ScatterInputs<Point>>(
    settings,
    () => self,
    {
      // Sides that aren't given keep their value: a margin with just left: 40 leaves the other
      // three as they were.
      margin: (given) => ({ ...settings.margin, ...given }),
      x: toReader,
      y: toReader,
      size: toReader,
      // Turning this on again doesn't bring the limit back. Callers who want it have to set
      // clipVoronoi afterwards.
      useVoronoi(isOn) {
        // Without the areas, there is nothing to limit.
        if (!isOn) settings.clipVoronoi = false;
        return isOn;
      },
      locality: buildLocality,
      color: getColor,
      fill: getColor,
    },
  );
  // The function and its accessors have to be one object, so that chained setters return something
  // that can draw. The aliases are the same functions as the originals, so both names read and
  // change one setting.
  const self: ScatterModel<Point> = Object.assign(
    (groups: Drawable<SVGGraphicsElement, PlottedSeries<Point>[]>) => {
      groups.each(function (data) {
        draw(toNode(this), data);
      });
    },
    {
      ...access,
      z: access.size,
      zDomain: access.sizeDomain,
      forceZ: access.forceSize,
      clipRadius: access.circleRadius,
      dispatch: events,
      // Before the first draw there are no series yet, so the scales then depend on the given
      // domains and forced values alone.
      resetDimensions(width: number, height: number): void {
        Object.assign(settings, { width, height });
        fitScales();
      },
      // Reads color and not fill, because fill can be set to this very method, which would then
      // call itself without end. Before the first draw there is no place for a gradient, so the
      // plain color is returned.
      gradientFill(item: Coloured, index: number): string {
        const { gradient, id, color } = settings;
        const base = color(item, index);
        // The numbers are fractions of the box of the filled element: the gradient starts at its
        // center and ends at its edge, whatever the size of the point.
        const placement = { x: 0.5, y: 0.5, r: 0.5, s: 0, u: 'objectBoundingBox' };
        return definitions ? gradient(item, `${id}-${index}`, placement, base, definitions) : base;
      },
    },
  );
  return self;
}

/**
 * Solves area = πr² for r: 25π gives 5.
 */
const toRadius = (area: number) => Math.sqrt(area / Math.PI);

/**
 * Makes constants look like readers, so the rest of the code can always call the setting. x(5)
 * puts all points at 5.
 */
const toReader = <Point>(given: Given<Point, unknown>): Reader<Point, unknown> =>
  isReader(given) ? given : () => given;

const isReader = <Point>(given: Given<Point, unknown>): given is Reader<Point, unknown> =>
  typeof given === 'function';

/** Clips everything that extends past the plot by more than a margin. Returns the clip path. */
export function clipToEdge(
  definitions: Node,
  name: string,
  { width, height }: { width: number; height: number },
  margin: number,
): string {
  // The clip path is created once, while its box is set on every call, so it follows a changed
  // size.
  if (definitions.selectChildren('clipPath.fv-edge').empty()) {
    definitions.append('clipPath').attr('id', name).attr('class', 'fv-edge').append('rect');
  }
  const clip = definitions.select('.fv-edge rect');
  // A plot of 100 by 50 with a margin of 5 gets a box at -5,-5 that is 110 wide and 60 high. The
  // lower limit of 0 matters when the margins take up more than the whole size, since SVG doesn't
  // allow negative lengths.
  setBox(clip, -margin, -margin, Math.max(0, width + 2 * margin), Math.max(0, height + 2 * margin));
  return `url(#${name})`;
}
