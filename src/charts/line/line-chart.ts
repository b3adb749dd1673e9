/*
 * Joins a line model and two axes into a chart with controls for the curve and the filling. On
 * each update, prepare turns the data into series and keeps the groups, labels and properties in
 * variables that the axes, tooltips and events read later. Drawing then sets the scales, points
 * the axes at them, fits the axes around the plot, and places everything. The order matters: the
 * axes take over the model's scales, and the final size is known only after their labels have been
 * fitted.
 */
import { scaleLinear, scaleUtc } from 'd3-scale';
import { type Accessors, accessors, type Forwarded, forward } from '../base/accessors';
import { activatePoints, type PointActivation } from '../base/activation';
import { fitAxes } from '../base/axes';
import { type Chart, createChart, type Plot } from '../base/chart';
import type { ChartData, ChartGroup, ChartProperties } from '../base/chart-data';
import type { PointEvent } from '../base/points';
import { keepChild } from '../base/selections';
import {
  createGroupFormat,
  createValueFormat,
  describePoint,
  type GroupFormat,
  type ValueFormat,
  writeValues,
} from '../base/value-texts';
import { type Axis, axis } from '../parts/axis';
import type { MenuEntry } from '../parts/menu';
import { type Domain, findDomain, padSinglePoints } from '../scatter/point-scales';
import { getDateFormatUTC, isValidDate } from '../utility/dates';
import { translation } from '../utility/geometry';
import { getLetterSize, stringEllipsify } from '../utility/text';
import { prepareLines } from './line-data';
import { type LineModel, type LinePoint, type LineSeries, line } from './line-model';

const OF_MODEL = [
  'id',
  'x',
  'y',
  'xScale',
  'yScale',
  'forceX',
  'forceY',
  'clipEdge',
  'color',
  'fill',
  'classes',
  'gradient',
  'locality',
  'defined',
  'isArea',
  'interpolate',
  'size',
  'clipVoronoi',
  'useVoronoi',
  'interactive',
  'nice',
] as const;

/**
 * These go to the x axis only, so rotating or wrapping ticks leaves the y axis as it is.
 */
const OF_GROUP_AXIS = ['rotateTicks', 'reduceXTicks', 'staggerTicks', 'wrapTicks'] as const;

interface OwnSettings {
  xValueFormat: GroupFormat;
  yValueFormat: ValueFormat;
  pointRadius: number;
  xDomain: Domain | undefined;
  yDomain: Domain | undefined;
}

export interface LineChart
  extends Chart<LineChart, PointEvent<LinePoint>>,
    Forwarded<LineModel, (typeof OF_MODEL)[number], LineChart>,
    Forwarded<Axis, (typeof OF_GROUP_AXIS)[number], LineChart>,
    Accessors<OwnSettings, LineChart>,
    PointActivation {
  lines: LineModel;
  xAxis: Axis;
  yAxis: Axis;
  xAxisLabel: Axis['axisLabel'];
  yAxisLabel: Axis['axisLabel'];
}

/** The line shapes, by the name of their option above the plot. */
const INTERPOLATIONS: Record<string, string> = {
  Linear: 'linear',
  Basis: 'basis',
  Monotone: 'monotone',
  Cardinal: 'cardinal',
};
/** In em: enough for a month with its year. */
const LEAST_LABEL = 8.5;
const SINGLE_POINT_TICKS = 5;

/** Shows how the amounts of several series change, as lines or areas. */
export function lineChart(): LineChart {
  const model = line().clipEdge(true);
  const xAxis = axis();
  const yAxis = axis();
  // Asks the model at each use, so texts follow a locality that is set after the chart was
  // created.
  const getLocality = () => model.locality();
  const settings: OwnSettings = {
    xValueFormat: createGroupFormat(getLocality),
    yValueFormat: createValueFormat(getLocality),
    pointRadius: 3,
    xDomain: undefined,
    yDomain: undefined,
  };
  // Replaced together by prepare on every update. The functions below read them and must not run
  // on data from an earlier one.
  let properties: ChartProperties = {};
  let groups: ChartGroup[] = [];
  let labels: unknown[] = [];
  let drawn: LineSeries[] = [];

  function draw({ wrap, width, height, top }: Plot, series: LineSeries[]): void {
    const x = { axis: xAxis, group: keepChild(wrap, 'g', 'fv-axis-wrap fv-axis-x') };
    const y = { axis: yAxis, group: keepChild(wrap, 'g', 'fv-axis-wrap fv-axis-y') };
    const lines = keepChild(wrap, 'g', 'fv-line-wrap').datum(series);
    setScales(series);
    // A label may take a fifth of the width, but at least 8.5 letter sizes. With a letter size of
    // 10, that is 120 pixels at a width of 600, and 85 at 300.
    setAxes((text) =>
      stringEllipsify(text, x.group, Math.max(LEAST_LABEL * getLetterSize(x.group), width / 5)),
    );
    model.width(width).height(height);
    // The lines are drawn twice: here in the full room, and again below, because fitting the axes
    // changes the size of the plot.
    lines.call(model);
    // With padded data the ticks are shortened by the radius of a point. A height of 200 and a
    // radius of 3 give a tick size of -197.
    const inset = model.padData() ? settings.pointRadius : 0;
    const { inner, ...plot } = fitAxes({
      x,
      y,
      room: { width, height },
      resize(size) {
        model.resetDimensions(size.width, size.height);
        xAxis.tickSize(inset - size.height);
        yAxis.tickSize(inset - size.width);
      },
    });
    lines.call(model);
    x.group.call(xAxis);
    y.group.call(yAxis);
    const start = inner.top + top;
    x.group.attr('transform', translation(inner.left, start + plot.height));
    y.group.attr('transform', translation(inner.left, start));
    lines.attr('transform', translation(inner.left, start));
  }

  function setScales(series: LineSeries[]): void {
    // True if no series has more than one point. Such a chart has no stretch of x or y to scale
    // by, so it gets its own domains and ticks.
    const isSingle = series.every(({ values }) => values.length === 1);
    // The model takes areas, not radii. A radius of 3 gives 9π, or about 28. Single points get
    // three times the area, so they are about 1.7 times as wide.
    const area = Math.PI * settings.pointRadius ** 2 * (isSingle ? 3 : 1);
    // With groups, x is a position and not a date, even if the labels are dates.
    const isOfDates = properties.xDataType === 'datetime' && groups.length === 0;
    model.xScale(isOfDates ? scaleUtc() : scaleLinear());
    // The range and the domain both hold the same single area, so every point has the same size.
    model.size(area).sizeRange([area, area]).sizeDomain([area, area]);
    // Dates become numbers before duplicates are removed, as a set would keep two equal Date
    // objects apart.
    const places = getPlaces(series);
    const [first, last] = findDomain(places);
    const amounts = series.flatMap(({ values }) => values.map(model.y()));
    // Without the margin, a lone point at 1 would have a domain from 1 to 1. It becomes 0 to 2,
    // with the point in the middle.
    const single: { x?: Domain; y?: Domain } = isSingle
      ? { x: [first - 1, last + 1], y: padSinglePoints(findDomain(amounts), series.length) }
      : {};
    // A domain set by the caller wins over the one for single points. If neither exists, undefined
    // leaves the choice to the model.
    model.xDomain(settings.xDomain ?? single.x).yDomain(settings.yDomain ?? single.y);
    // Positions count from 1, so three groups get ticks at 1, 2 and 3. The label lookup in setAxes
    // subtracts the 1 again.
    const ofGroups = groups.length > 0 ? groups.map((_group, index) => index + 1) : undefined;
    xAxis.tickValues(isSingle ? places : ofGroups).showMaxMin(!isSingle && !ofGroups);
    yAxis
      .ticks(isSingle ? SINGLE_POINT_TICKS : undefined)
      .showMaxMin(!isSingle)
      .highlightZero(!isSingle);
  }

  /** Returns the positions of all points without duplicates. */
  const getPlaces = (series: LineSeries[]) =>
    [
      ...new Set(
        series.flatMap(({ values }) => values.map((point, index) => Number(model.x()(point, index)))),
      ),
    ].sort((first, second) => first - second);

  // Has to run after setScales, which may give the model a new x scale. An axis that kept the old
  // one would no longer match the lines.
  function setAxes(shorten: (text: unknown) => string): void {
    const { xValueFormat, yValueFormat } = settings;
    const isDate = properties.xDataType === 'datetime';
    // One format is chosen from all valid dates together, so the ticks are written alike.
    const dateFormat = getDateFormatUTC(labels.filter(isValidDate));
    xAxis
      .orient('bottom')
      .scale(model.xScale())
      .tickPadding(6)
      .highlightZero(false)
      .direction(chart.direction())
      .valueFormat((value, index, _values, use) => {
        const label = groups.length > 0 ? groups[Number(value) - 1]?.label : value;
        const text = xValueFormat(value, index, label, isDate, dateFormat);
        // The axis can ask for the whole text, and then the label is not shortened.
        return use === 'no-ellipsis' ? text : shorten(text);
      });
    yAxis
      .orient('left')
      .scale(model.yScale())
      .tickPadding(6)
      .direction(chart.direction())
      .valueFormat(writeValues(yValueFormat, properties.yDataType === 'currency'));
  }

  // Without series, every would return true, so the length is tested first. If some series are
  // filled and others not, the chart counts as lines.
  const areFilled = () => drawn.length > 0 && drawn.every(model.isArea());

  // Here disabled means not chosen: with the curve "basis", the entry Basis is the only one of the
  // four shapes that isn't disabled.
  const getControls = (): MenuEntry[] => [
    ...Object.entries(INTERPOLATIONS).map(([key, name]) => ({ key, disabled: model.interpolate() !== name })),
    { key: 'Line', disabled: areFilled() },
    { key: 'Area', disabled: !areFilled() },
  ];

  const base = createChart({
    self: (): LineChart => chart,
    model,
    type: () => 'line',
    layers: () => ['fv-axis-wrap fv-axis-x', 'fv-axis-wrap fv-axis-y', 'fv-line-wrap'],
    activate: activatePoints,
    prepare(data: Required<ChartData>) {
      const prepared = prepareLines(data, { noLabel: chart.strings().noLabel, x: model.x(), y: model.y() });
      properties = data.properties;
      ({ groups, labels, drawn } = prepared);
      // Comes after the assignment above, because areFilled looks at the series in drawn and would
      // otherwise report the previous data.
      Object.assign(chart.state(), { interpolate: model.interpolate(), isArea: areFilled() });
      return prepared;
    },
    draw,
    tooltipContent: (event: PointEvent<LinePoint>, given) =>
      describePoint(event, given, {
        strings: chart.strings(),
        locality: getLocality(),
        writeGroup: settings.xValueFormat,
      }),
    completeEvent(event) {
      // groupIndex counts from 0, unlike x. Without groups this sets undefined.
      event.group = groups[event.groupIndex];
    },
    describeClick: () => ({ detail: labels }),
    getControls,
    choose({ key }) {
      // A key that is not a curve must be Line or Area, so choosing Line turns the filling off and
      // leaves the curve alone.
      const curve = INTERPOLATIONS[String(key)];
      if (curve) model.interpolate(curve);
      else model.isArea(key === 'Area');
    },
    // A state may hold just one of the two. The comparison with undefined keeps the other setting
    // and still lets isArea be false.
    changeState({ interpolate, isArea }) {
      if (interpolate !== undefined) model.interpolate(interpolate);
      if (isArea !== undefined) model.isArea(isArea);
    },
    tellsState: true,
  });
  base.headers.showTitle(true).showControls(true).showLegend(true);
  // A click closes the tooltip.
  model.dispatch.on('elementClick.hide', () => chart.dispatch.call('tooltipHide', chart));
  // The chart is the base's draw function with members added to it. The hooks above reach it
  // through closures, so they must not be called before this assignment.
  const chart: LineChart = Object.assign(base.draw, {
    ...base.members,
    ...base.activation,
    ...forward(model, OF_MODEL, () => chart),
    ...forward(xAxis, OF_GROUP_AXIS, () => chart),
    ...accessors(settings, () => chart, {}),
    lines: model,
    xAxis,
    yAxis,
    xAxisLabel: xAxis.axisLabel,
    yAxisLabel: yAxis.axisLabel,
  });
  return chart;
}
