/*
 * Turns a list of series into a pie or donut in SVG, and returns a callable model that holds the
 * settings. A drawing first computes the angles, then finds a radius that leaves room for the
 * labels, and finally draws slices and labels with those measurements. Angles pass through the
 * startAngle and endAngle settings, so that layout, shapes and labels agree. The model remembers
 * the leader length, radius and definitions of its latest drawing, and gradientFill depends on the
 * last two.
 */
import { type Dispatch, dispatch } from 'd3-dispatch';
import { type BaseType, type Selection, select } from 'd3-selection';
import { arc, pie as layOutPie, type PieArcDatum } from 'd3-shape';
import { type Accessors, accessors, isFunction } from '../base/accessors';
import type { ElementEvents } from '../base/chart';
import { highlight, tellPointer } from '../base/pointer';
import { type Drawable, keepChild, type Node, toNode } from '../base/selections';
import type { SlicePoint, SliceSeries } from '../slices/slice-data';
import { describeSlice, type SliceEvent, toSlice } from '../slices/slice-events';
import {
  createSliceSettings,
  getContrast,
  readSliceInputs,
  type SliceInputs,
  type SliceSettings,
} from '../slices/slice-model';
import type { Coloured, SeriesRule } from '../utility/colours';
import { angleToDegrees, angleToRadians, translation } from '../utility/geometry';
import { toAmount } from '../utility/numbers';
import { colorRadialGradient, createTexture } from '../utility/svg-definitions';
import { getTextBBox, stringEllipsify, stringSetLengths } from '../utility/text';
import { findCovering, fitRadius, getExtent, getSide, type Sweep } from './pie-layout';

interface Angles {
  startAngle: number;
  endAngle: number;
  padAngle: number;
}

/**
 * A data point with the angles of its arc written into it.
 */
type PieSlice = SlicePoint & Angles;

type HoleValue = string | number | boolean;

interface PieSettings extends SliceSettings {
  gradient: typeof colorRadialGradient;
  showLabels: boolean;
  pieLabelsOutside: boolean;
  donutLabelsOutside: boolean;
  showLeaders: boolean;
  /** Aligns the labels with the radius. */
  labelSunbeamLayout: boolean;
  /** Slices below this fraction of the full circle get no label. */
  labelThreshold: number;
  donut: boolean;
  /**
   * The radius of the hole as a fraction of the slices' outer radius.
   */
  donutRatio: number;
  /** The content of the center. */
  hole: HoleValue;
  holeFormat: (group: Node, values: HoleValue[]) => void;
  arcDegrees: number;
  rotateDegrees: number;
  /**
   * Receives the angles of a full circle. A replacement for the default has to apply arcDegrees
   * and rotateDegrees itself.
   */
  startAngle: (slice: Angles) => number;
  endAngle: (slice: Angles) => number;
  /**
   * Both limits apply to the radius including the leader lines, so the slices themselves can be
   * smaller than this.
   */
  minRadius: number;
  maxRadius: number;
  /**
   * Called on each drawing. A result of null or 0 leaves the radius to the layout.
   */
  fixedRadius: (model: PieModel) => number | null | undefined;
}

/**
 * The setters for these options accept more than the settings store, and convert it.
 */
interface PieInputs extends SliceInputs {
  holeFormat: unknown;
  fixedRadius: PieSettings['fixedRadius'] | number | null;
}

/** Draws slices around a center. */
export interface PieModel extends Accessors<PieSettings, PieModel, PieInputs> {
  (groups: Drawable<SVGGraphicsElement, SliceSeries[]>): void;
  dispatch: Dispatch<object, ElementEvents<SliceEvent>>;
  gradientFill: SeriesRule;
}

/** The measurements of a drawing. */
interface Layout {
  width: number;
  height: number;
  /**
   * Has the same order as the arcs, and is empty if no room is reserved for outside labels.
   */
  textWidths: number[];
  /**
   * The outer radius of the slices, without the leader lines.
   */
  radius: number;
  innerRadius: number;
  /** The radius at which labels or their leader lines end. */
  labelRadius: number;
  /**
   * Relative to the area inside the margins.
   */
  centre: { x: number; y: number };
}

type Slices = Selection<SVGGElement, PieSlice, BaseType, unknown>;

const LABEL_GAP = 5;
const LONGEST_LEADER = 20;
/** The width of the line between slices. */
const GAP = 2;
const LABEL_PADDING = 5;
/** The font size of the value in the center, in pixels. */
const HOLE_SIZE = 50;

export function pie(): PieModel {
  const settings: PieSettings = Object.assign(createSliceSettings(), {
    gradient: colorRadialGradient,
    showLabels: true,
    pieLabelsOutside: true,
    donutLabelsOutside: true,
    showLeaders: true,
    labelSunbeamLayout: false,
    labelThreshold: 0.01,
    donut: false,
    donutRatio: 0.447,
    hole: false,
    holeFormat: drawHole,
    arcDegrees: 360,
    rotateDegrees: 0,
    // A function, because toDrawnAngle is defined further down and reads the settings at the time
    // of drawing.
    startAngle: ({ startAngle }: Angles) => toDrawnAngle(startAngle),
    endAngle: ({ endAngle }: Angles) => toDrawnAngle(endAngle),
    minRadius: 75,
    maxRadius: 250,
    fixedRadius: () => null,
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
  // The length of a leader's horizontal part. layOut sets it and drawLabels reads it, so the
  // layout has to come first.
  let leader = LONGEST_LEADER;
  let radius = 0;
  let definitions: Node | undefined;

  // With arcDegrees 180 and rotateDegrees -90, the angles 0, 180 and 360 degrees become -90, 0 and
  // 90, which is the upper half of a circle.
  const toDrawnAngle = (angle: number) =>
    (angle * settings.arcDegrees) / 360 + angleToRadians(settings.rotateDegrees);
  const getSweep = (slice: Angles): Sweep => ({
    start: settings.startAngle(slice),
    end: settings.endAngle(slice),
  });
  /** The labels of a donut are on its slices unless `donutLabelsOutside` is set as well. */
  const hasLabelsOutside = () =>
    settings.pieLabelsOutside && (!settings.donut || settings.donutLabelsOutside);
  // The share is of a full circle even if the pie covers less. At a threshold of 0.01 a slice
  // needs more than 3.6 degrees, so with arcDegrees 180 a share of 1.5% spans 2.7 degrees and gets
  // no label.
  const isLabelled = ({ start, end }: Sweep) => (end - start) / (2 * Math.PI) > settings.labelThreshold;

  function draw(group: Node, series: SliceSeries[]): void {
    const { margin, textureFill, id } = settings;
    const wrap = keepChild(group, 'g', 'fv-wrap fv-pie');
    wrap.attr('transform', translation(margin.left, margin.top));
    definitions = keepChild(wrap, 'defs', 'fv-defs');
    const slicesGroup = keepChild(wrap, 'g', 'fv-group');
    const holeGroup = keepChild(wrap, 'g', 'fv-hole-wrap');

    // By default d3 puts the largest slice first. Without sorting, the index of an arc equals the
    // position of its series, which the lookup in textWidths relies on. Negative amounts count as
    // 0 and get no angle.
    const arcs = layOutPie<SliceSeries>()
      .sort(null)
      .value((each) => Math.max(0, toAmount(settings.getValue(toSlice(each)))))(series);
    // The hole's group is passed along because its content is drawn and measured during the
    // layout.
    const layout = layOut(group, holeGroup, arcs);
    const { centre } = layout;
    // Set before the slices are drawn, since a fill that uses gradientFill reads it.
    radius = layout.radius;
    slicesGroup.attr('transform', translation(centre.x, centre.y));
    holeGroup.attr('transform', translation(centre.x, centre.y));
    // Redraws reuse an existing mask. The offsets are negative because slices are drawn around the
    // origin of their group.
    if (textureFill && definitions.select('mask').empty()) {
      createTexture(definitions, id, -layout.width / 2, -layout.height / 2);
    }

    fitHole(holeGroup, layout.innerRadius);
    const slices = drawSlices(slicesGroup, arcs, layout);
    drawLabels(slices, group, layout);
  }

  /** Finds the largest shape that fits together with its labels, and centers it. */
  function layOut(group: Node, holeGroup: Node, arcs: PieArcDatum<SliceSeries>[]): Layout {
    const { margin, donut, donutRatio, hole } = settings;
    const width = settings.width - margin.left - margin.right;
    const height = settings.height - margin.top - margin.bottom;
    const isOutside = settings.showLabels && settings.pieLabelsOutside;
    const sweeps = arcs.map(getSweep);
    const extent = getExtent(sweeps, donut ? donutRatio : 0);
    // The extent is in multiples of the radius. In an area of 400 by 300, a full circle spans 2
    // each way and fits radii of 200 and 150, while an upper half spans 2 by 1 and fits 200 and
    // 300.
    const across = width / (extent.right - extent.left);
    const upright = height / (extent.top - extent.bottom);

    // Has to run before the height is measured. An empty list makes drawHole remove an earlier
    // value.
    settings.holeFormat(holeGroup, hole ? [hole] : []);
    const holeHeight = hole ? getTextBBox(holeGroup, true).height : 0;
    const below = Math.abs((upright * extent.bottom * height) / 2);
    // The content needs extra room when no slice reaches below the center. For an upper half, a
    // text 60 pixels high reserves 18; for a full circle the slices leave enough space and the
    // result is 0.
    const holeRoom = Math.max(0, Math.round(0.3 * holeHeight - below));

    const texts = arcs.map(({ data }) => settings.fmtKey(toSlice(data)));
    const textWidths = isOutside ? stringSetLengths(texts, group, 'fv-label') : [];
    // Widths are attached before filtering, because their index is that of the arc. Slices too
    // small for a label then don't limit the radius.
    const labels = sweeps
      .map((sweep, index) => ({ ...sweep, width: textWidths[index] ?? 0 }))
      .filter(isLabelled);
    // Without besideText, fitRadius ignores the widths of the labels.
    const room = {
      across,
      upright,
      besideText: isOutside ? LONGEST_LEADER + LABEL_GAP : undefined,
      inset: (isOutside ? 5 : 0) + holeRoom,
    };
    leader = isOutside ? LONGEST_LEADER : 0;
    // The leader depends on the radius and the radius on the leader, so a first fit with the
    // longest leader sets the length. A radius of 180 gives 15, one of 90 gives the minimum of 10,
    // and one of 300 the maximum of 20.
    if (isOutside) leader = clamp(fitRadius(labels, { ...room, leader }) / 12, 10, LONGEST_LEADER);
    const fixed = settings.fixedRadius(self);
    // With equal limits, the clamping below returns exactly this radius.
    if (fixed) Object.assign(settings, { minRadius: fixed, maxRadius: fixed });
    const fitting = fitRadius(labels, { ...room, leader });
    // The minimum wins over the fit: if 60 would fit and minRadius is 75, the result is 75 and
    // labels may have to be cut.
    const labelRadius = clamp(fitting, settings.minRadius, settings.maxRadius);
    const outerRadius = labelRadius - (isOutside ? leader : 0);
    // Moves the center up by half of the reserved room. For an upper half with a height of 300, a
    // label radius of 200 and 18 pixels of room, y is 241 instead of 250.
    const holeShift = -holeRoom / 2;
    return {
      width,
      height,
      textWidths,
      labelRadius,
      radius: outerRadius,
      innerRadius: donut ? outerRadius * donutRatio : 0,
      centre: {
        x: width / 2 - ((extent.left + extent.right) / 2) * labelRadius,
        y: height / 2 + ((extent.bottom + extent.top) / 2) * (labelRadius + holeShift) + holeShift / 2,
      },
    };
  }

  function drawSlices(group: Node, arcs: PieArcDatum<SliceSeries>[], layout: Layout): Slices {
    const { fill, classes, textureFill, id } = settings;
    // Groups are matched to arcs by position. Setting the class attribute replaces the whole list,
    // so the active and inactive classes are added after it.
    const seriesGroups = group
      .selectChildren<SVGGElement, PieArcDatum<SliceSeries>>('g')
      .data(arcs)
      .join((enter) =>
        enter
          .append('g')
          .attr('stroke', '#FFF')
          .attr('stroke-width', GAP)
          .attr('stroke-opacity', 0)
          .call(highlight),
      )
      .attr('class', ({ data }) => classes(data, data.seriesIndex))
      .classed('fv-active', ({ data }) => data.active === 'active')
      .classed('fv-inactive', ({ data }) => data.active === 'inactive')
      .attr('fill', ({ data }) => fill(data, data.seriesIndex));

    // The angles are written into the points themselves, so later steps and the angle settings
    // find them on the slice.
    const slices = seriesGroups
      .selectChildren<SVGGElement, PieSlice>('.fv-slice')
      .data(({ data, index, startAngle, endAngle, padAngle }) =>
        data.values.map((point) => Object.assign(point, { index, startAngle, endAngle, padAngle })),
      )
      .join((enter) => {
        // The parts are created once and stack in this order, which keeps the label above the
        // texture. Labels and leaders start transparent until drawLabels shows them.
        const slice = enter.append('g').attr('class', 'fv-slice');
        slice.append('path').attr('class', 'fv-base');
        if (textureFill) {
          slice.append('path').attr('class', 'fv-texture').attr('mask', `url(#fv-textureMask-${id})`);
        }
        const label = slice.append('g').attr('class', 'fv-label').attr('transform', translation(0, 0));
        label.append('rect').attr('fill-opacity', 0).attr('stroke-opacity', 0);
        label.append('text').attr('fill-opacity', 0);
        slice.append('polyline').attr('class', 'fv-label-leader').attr('stroke-opacity', 0);
        return slice;
      });
    tellPointer(slices, events, describeSlice(settings));

    const shape = arc<PieSlice>()
      .innerRadius(layout.innerRadius)
      .outerRadius(layout.radius)
      .startAngle(settings.startAngle)
      .endAngle(settings.endAngle);
    // The line between slices would cover such a narrow slice.
    const isVisible = (slice: PieSlice) =>
      (settings.endAngle(slice) - settings.startAngle(slice)) * layout.radius > 2 * GAP;
    // Selecting a child hands it the slice's data, which the shape needs. Without a texture the
    // second pass changes nothing. At a radius of 100, the line appears on slices wider than 0.04
    // radians.
    for (const part of ['.fv-base', '.fv-texture']) {
      slices
        .select(part)
        .attr('d', shape)
        .attr('stroke-opacity', (slice) => (isVisible(slice) ? 1 : 0));
    }
    // A regular function, because the search for the series group starts at the texture's own
    // element.
    slices.select('.fv-texture').attr('fill', function ({ series }) {
      return getContrast(series, this instanceof Element ? this.closest('.fv-series') : null, settings);
    });
    return slices;
  }

  function drawLabels(slices: Slices, group: Node, layout: Layout): void {
    const { radius, innerRadius, labelRadius, centre, width, textWidths } = layout;
    const { showLabels, showLeaders, labelSunbeamLayout, direction } = settings;
    const isOutside = hasLabelsOutside();
    // Labels are made transparent rather than removed, so a later drawing can show them again.
    if (!showLabels) {
      slices.select('.fv-label-leader').attr('stroke-opacity', 0);
      slices.selectAll('.fv-label > *').attr('fill-opacity', 0);
      return;
    }
    const hasLeaders = isOutside && showLeaders;
    // Labels on the slices sit halfway through the ring: radii of 40 and 100 give 70.
    const anchorRadius = isOutside ? labelRadius : (innerRadius + radius) / 2;
    slices.each(function (slice) {
      const sweep = getSweep(slice);
      const middle = (sweep.start + sweep.end) / 2;
      const side = getSide(sweep);
      const opacity = isLabelled(sweep) ? 1 : 0;
      // Angles start at the top and y points down, hence the sine for x and the negative cosine
      // for y.
      const at = (distance: number) => [Math.sin(middle) * distance, -Math.cos(middle) * distance] as const;
      const [x, y] = at(anchorRadius);

      const label = select(this).select<SVGGElement>('.fv-label');
      const turn = `rotate(${angleToDegrees(middle) + 90 * side})`;
      // Moves the text past the horizontal part of the leader: 20 pixels for a leader of 15.
      const shift = hasLeaders ? (leader + LABEL_GAP) * side : 0;
      label.attr(
        'transform',
        labelSunbeamLayout ? `${translation(x, y)} ${turn}` : translation(x + shift, y),
      );

      const key = settings.fmtKey(slice);
      const textWidth = textWidths[slice.index] ?? 0;
      // The space left after the text, negative if it sticks out. With a width of 250, the center
      // at 125, a label radius of 75 pointing right, a leader of 10 and a text of 50, it is 125 -
      // 140 = -15, so the text is cut to 35. This applies if the radius is at its minimum, or the
      // text is longer than that minimum.
      const room =
        width - centre.x - (labelRadius * Math.abs(Math.sin(middle)) + leader + LABEL_GAP + textWidth);
      const canBeTooWide = textWidth > settings.minRadius || labelRadius === settings.minRadius;
      const isCut = isOutside && canBeTooWide && room < 0;
      // Text should extend away from the pie. In right-to-left text the start is the right end, so
      // the anchors swap sides.
      const beginsHere = side > 0 === (direction === 'ltr');
      const text = label
        .select<SVGGraphicsElement>('text')
        .attr('dy', '.35em')
        .attr('fill', '#555')
        .attr('fill-opacity', opacity)
        .attr('text-anchor', !isOutside ? 'middle' : beginsHere ? 'start' : 'end')
        .text(isCut ? stringEllipsify(key, group, textWidth + room) : String(key ?? ''));
      // Needs the final text, since the box takes its size from it. Outside labels get no visible
      // box.
      drawLabelBox(label.select('rect'), text, isOutside ? 0 : opacity);

      // From the edge of the slice outwards to the label radius, then sideways towards the text.
      const points = [at(radius), at(labelRadius), [at(labelRadius)[0] + leader * side, at(labelRadius)[1]]];
      select(this)
        .select('.fv-label-leader')
        .attr('points', hasLeaders && opacity ? points.map((point) => point.join(',')).join(' ') : '0,0 0,0')
        .attr('stroke', '#AAA')
        .attr('fill', 'none')
        .attr('stroke-opacity', hasLeaders ? opacity : 0);
    });
    // Runs after the loop, because it compares the final positions of the labels.
    hideCoveredLabels(slices);
  }

  /** If labels overlap, the largest slice keeps its label. */
  function hideCoveredLabels(slices: Slices): void {
    const shown: { slice: SVGGElement; size: number; box: DOMRect }[] = [];
    slices.each(function (slice) {
      const sweep = getSweep(slice);
      const text = this.querySelector('text');
      if (text && isLabelled(sweep)) {
        // Boxes in screen coordinates can be compared although each label has its own transform.
        shown.push({ slice: this, size: sweep.end - sweep.start, box: text.getBoundingClientRect() });
      }
    });
    // findCovering keeps the earlier of two overlapping items, so sorting by size favours the
    // larger slice.
    for (const { slice } of findCovering(shown.sort((a, b) => b.size - a.size))) {
      select(slice).selectAll('.fv-label > *').attr('fill-opacity', 0);
      select(slice).select('.fv-label-leader').attr('stroke-opacity', 0);
    }
  }

  const self: PieModel = Object.assign(
    (groups: Drawable<SVGGraphicsElement, SliceSeries[]>) => {
      // d3 passes the element as this, which an arrow function would not receive.
      groups.each(function (series) {
        draw(toNode(this), series);
      });
    },
    {
      ...accessors(settings, () => self, {
        ...readSliceInputs(settings),
        // Anything but a function turns the formatter off, so nothing is drawn in the center.
        holeFormat: (given: unknown) => (isFunction(given) ? given : () => {}),
        fixedRadius: (given: PieInputs['fixedRadius']) => (typeof given === 'function' ? given : () => given),
        arcDegrees: (degrees: number) => clamp(degrees, 1, 360),
        // The remainder keeps its sign: 450 becomes 90 and -450 becomes -90.
        rotateDegrees: (degrees: number) => degrees % 360,
      }),
      dispatch: events,
      gradientFill(series: Coloured, index: number): string {
        const { gradient, id, donut, donutRatio, color } = settings;
        // Before the first drawing there is no place for a gradient, so the plain color is used.
        if (!definitions) return color(series, index);
        // Coordinates in user space let the slices share one center and radius; relative ones
        // would follow the box of each slice. In a donut, a ratio of 0.5 gives a start of 50%.
        const placement = {
          x: 0,
          y: 0,
          r: radius,
          s: donut ? `${donutRatio * 100}%` : '0%',
          u: 'userSpaceOnUse',
        };
        return gradient(series, `${id}-${index}`, placement, color(series, index), definitions);
      },
    },
  );
  return self;
}

/** Writes a value in the center. */
function drawHole(group: Node, values: HoleValue[]): void {
  // The list has one value or none, and the join removes the container when it is empty.
  group
    .selectChildren<SVGGElement, HoleValue>('.fv-hole-container')
    .data(values)
    .join((enter) => {
      const container = enter.append('g').attr('class', 'fv-hole-container');
      container
        .append('text')
        .attr('class', 'fv-pie-hole-value')
        .attr('dy', '.35em')
        .attr('text-anchor', 'middle')
        .attr('font-size', `${HOLE_SIZE}px`);
      return container;
    })
    .select('text')
    .text(String);
}

/** Shrinks a long value to fit inside the donut. */
function fitHole(group: Node, innerRadius: number): void {
  // Clears the size from an earlier drawing, so that the text is measured at its full size again.
  const text = group.select<SVGGraphicsElement>('.fv-pie-hole-value').style('font-size', null);
  const { width } = getTextBBox(text, true);
  // Less than the diameter, as text has height too. For an inner radius of 50 the room is 85, and
  // a text 170 wide shrinks from 50 to 25 pixels.
  const room = 1.7 * innerRadius;
  if (innerRadius > 0 && width > room) text.style('font-size', `${Math.floor((HOLE_SIZE * room) / width)}px`);
}

/** Draws a background behind a label on its slice. */
function drawLabelBox(box: Node, text: Node, opacity: number): void {
  // getBBox ignores the label's own transform, which suits a box in the same group. Without a text
  // the measurements are 0.
  const { x = 0, y = 0, width = 0, height = 0 } = text.node()?.getBBox() ?? {};
  box
    .attr('rx', 3)
    .attr('ry', 3)
    .attr('x', x - LABEL_PADDING)
    .attr('y', y - LABEL_PADDING)
    .attr('width', width + 2 * LABEL_PADDING)
    .attr('height', height + 2 * LABEL_PADDING)
    .attr('fill', '#FFF')
    .attr('fill-opacity', opacity);
}

/**
 * If the limits cross, the upper one wins.
 */
const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);
