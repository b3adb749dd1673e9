/*
 * Builds a chart function that draws bars by group, lines over them and quotas across the plot, by
 * combining a multibar model, two line models and two axes. For each drawing, prepare has to run
 * first, because it fills the shared variables that draw, the legends and the tooltips read. Then
 * draw fits the axes around the bars, and places quotas and lines by the scales of the bars.
 * Clicks in the bar legend toggle series and update the chart, while pointer events of lines and
 * quotas become tooltip events of the chart.
 */
import { interpolateHsl } from 'd3-interpolate';
import { select } from 'd3-selection';
import { type Accessors, accessors, type Forwarded, forward } from '../base/accessors';
import { type Activation, activateSlices } from '../base/activation';
import { fitAxes } from '../base/axes';
import { type Chart, createChart, type Plot } from '../base/chart';
import type { ChartData, ChartProperties, ChartSeries } from '../base/chart-data';
import { type ColorOptions, getColorRules } from '../base/colour-modes';
import type { Toggle } from '../base/hidden-series';
import { getGroupKey, type PointEvent } from '../base/points';
import { keepChild, type Node } from '../base/selections';
import { type LineModel, type LinePoint, line } from '../line/line-model';
import type { BarGroup } from '../multibar/multibar-data';
import { type BarPoint, type BarSeries, type MultibarModel, multibar } from '../multibar/multibar-model';
import { type Axis, axis } from '../parts/axis';
import type { Menu } from '../parts/menu';
import type { ChartStrings, MenuStrings, StringChanges } from '../parts/strings';
import { escapeHtml } from '../parts/tooltip';
import type { Domain } from '../scatter/point-scales';
import type { SeriesRule } from '../utility/colours';
import { dateFormat, parseLabel } from '../utility/dates';
import { translation } from '../utility/geometry';
import { buildLocality, type Locality, type LocalityChanges } from '../utility/locality';
import { numberFormatSI, toAmount, toShare } from '../utility/numbers';
import { ellipsifyAll, getLetterSize } from '../utility/text';
import { type PointReaders, preparePareto } from './pareto-data';
import { drawQuotas, getQuotaEntries, measureQuotas, type Quota, readQuotas } from './quotas';

/**
 * Accessors that are passed on to the bars but return this chart, so that calls can be chained.
 * ParetoChart derives its types from the same list, so a name added here appears in both places.
 */
const OF_BARS = [
  'id',
  'xScale',
  'yScale',
  'xDomain',
  'yDomain',
  'forceY',
  'color',
  'fill',
  'classes',
  'gradient',
  'stacked',
  'showValues',
  'valueFormat',
  'nice',
  'textureFill',
] as const;

const OF_GROUP_AXIS = ['rotateTicks', 'reduceXTicks', 'staggerTicks', 'wrapTicks'] as const;

type OwnEvent = PointEvent<BarPoint | LinePoint>;

/** The element under the pointer: a bar, a point on a line, or a quota. */
export type ParetoEvent = OwnEvent | (Quota & { e: MouseEvent });

/** Returns the HTML of a tooltip. The function has to escape every value. */
type Tooltip<Event> = (
  key: string,
  percent: string | number,
  value: number,
  event: Event,
  chart: ParetoChart,
) => string;

interface OwnSettings extends PointReaders {
  tooltipBar: Tooltip<OwnEvent>;
  tooltipLine: Tooltip<OwnEvent>;
  tooltipQuota: Tooltip<Quota>;
  clipEdge: boolean;
  /** Has no effect, because `colorData` sets the colors of bars and lines. */
  colorFill: unknown;
  /**
   * The value is the key of the group, not its label. The label comes separately, and the default
   * shows only that.
   */
  xValueFormat: (value: unknown, index: number, label: unknown, isDate: boolean) => unknown;
  yValueFormat: (value: unknown, index: number, label: unknown, isMoney: boolean) => unknown;
  /**
   * The result is drawn on the value axis and also measured, so a longer text reserves more space
   * next to the plot.
   */
  quotaValueFormat: (value: number, precision: number, isMoney: boolean) => unknown;
  locality: Locality;
}

interface ParetoColors extends ColorOptions {
  /** The gradient of the bars, and the first and last color of the lines. */
  barColor?: Pick<ColorOptions, 'c1' | 'c2' | 'l'>;
  lineColor?: Pick<ColorOptions, 'c1' | 'c2'>;
}

/** The texts of the links that open collapsed legends. */
interface ParetoStrings extends StringChanges {
  barLegend?: Partial<MenuStrings>;
  lineLegend?: Partial<MenuStrings>;
}

export interface ParetoChart
  extends Chart<ParetoChart, ParetoEvent>,
    Forwarded<MultibarModel, (typeof OF_BARS)[number], ParetoChart>,
    Forwarded<Axis, (typeof OF_GROUP_AXIS)[number], ParetoChart>,
    Accessors<OwnSettings, ParetoChart, { locality: LocalityChanges }> {
  strings: { (): ChartStrings; (changes: ParetoStrings): ParetoChart };
  colorData(mode: string, options?: ParetoColors): ParetoChart;
  multibar: MultibarModel;
  lines: LineModel;
  linesBackground: LineModel;
  barLegend: Menu;
  lineLegend: Menu;
  xAxis: Axis;
  yAxis: Axis;
  xAxisLabel: Axis['axisLabel'];
  yAxisLabel: Axis['axisLabel'];
  dataSeriesActivate: Activation['dataSeriesActivate'];
}

const BAR_LEGEND = { close: 'Hide bar legend', open: 'Show bar legend', noLabel: 'undefined' };
const LINE_LEGEND = { close: 'Hide line legend', open: 'Show line legend', noLabel: 'undefined' };
const LINE_COLORS = { c1: '#1A8221', c2: '#62B464' };
/** The area of a point with a radius of 6. */
const POINT_SIZE = 36 * Math.PI;
/** In em. */
const LEAST_LABEL = 6.25;
const WIDEST_GROUP = 120;

const bold = (value: unknown) => `<b>${escapeHtml(value)}</b>`;

/** Shows amounts by group as bars, with lines for the running total and the quotas. */
export function paretoChart(): ParetoChart {
  // Groups are identified by a key made from their index, so equal labels don't matter here. The
  // function findCentre has to use the same key to find a group on the scale.
  const bars = multibar().withLine(true).x(getGroupKey);
  const createLines = () =>
    line()
      .useVoronoi(false)
      .size(POINT_SIZE)
      .sizeRange([POINT_SIZE, POINT_SIZE])
      .sizeDomain([POINT_SIZE, POINT_SIZE]);
  // White lines beneath the colored ones, because their layer comes first. They ignore the
  // pointer, which leaves the tooltips to the upper lines.
  const linesBackground = createLines()
    .interactive(false)
    .color('#FFF')
    .fill(() => '#FFF');
  const lines = createLines();
  const xAxis = axis();
  const yAxis = axis();
  const settings: OwnSettings = {
    x: ({ x }) => x,
    y: ({ y }) => y,
    tooltipBar: (key, percent, value) =>
      `<p>${bold(key)}</p><p>${bold(value)}</p><p>${bold(`${percent}%`)}</p>`,
    tooltipLine: (key, _percent, value) => `<p>${escapeHtml(key)}: ${bold(value)}</p>`,
    tooltipQuota: (key, _percent, value) => `<p>${escapeHtml(key)}: ${bold(value)}</p>`,
    clipEdge: false,
    colorFill: undefined,
    xValueFormat: (_value, _index, label, isDate) =>
      isDate ? dateFormat(parseLabel(label), '%x', settings.locality) : label,
    yValueFormat: (value, _index, _label, isMoney) => numberFormatSI(value, 2, isMoney, settings.locality),
    quotaValueFormat: (value, precision, isMoney) =>
      numberFormatSI(value, precision, isMoney, settings.locality),
    locality: buildLocality(),
  };
  // Both variables are replaced by prepare for each drawing. Until then, prepared is undefined, so
  // functions that read it must not run while the chart is being built.
  let properties: ChartProperties = {};
  let prepared: ReturnType<typeof preparePareto>;

  function draw({ wrap, width, height, top }: Plot, series: BarSeries[]): void {
    const x = { axis: xAxis, group: keepChild(wrap, 'g', 'fv-axis-wrap fv-axis-x') };
    const y = { axis: yAxis, group: keepChild(wrap, 'g', 'fv-axis-wrap fv-axis-y') };
    const barsGroup = keepChild(wrap, 'g', 'fv-bars-wrap').datum(series);
    const isMoney = properties.yDataType === 'currency';
    const quotas = readQuotas(properties, (value) => settings.quotaValueFormat(value, 2, isMoney));
    setAxes(prepared.groups, x.group);
    // If there are only a few groups, spread them over the plot, but limit the width of their bars.
    const groupWidth = Math.min(WIDEST_GROUP, width / Math.max(1, prepared.groups.length));
    // With a width of 300, two groups and two series, a group gets min(120, 150) = 120. Stacked
    // bars use all of it. Side by side, each bar gets 120 / 3 = 40, because the divisor is one
    // more than the number of series.
    bars.baseDimension(bars.stacked() ? groupWidth : groupWidth / (series.length + 1));
    // Bars alone may not reach as high as the quotas or the running total, so the scale is forced
    // to include the prepared top.
    bars.forceY([0, prepared.top]).clipEdge(settings.clipEdge).width(width).height(height);
    barsGroup.call(bars);
    const { inner, ...plot } = fitAxes({
      x,
      y,
      room: { width, height },
      leastLeft: measureQuotas(quotas, y.group, yAxis.tickPadding()),
      resize(size) {
        bars.resetDimensions(size.width, size.height);
        yAxis.tickSizeInner(-size.width).tickSizeOuter(0);
      },
    });
    // Fitting the axes changes the dimensions of the bars through resize, so they have to be drawn
    // again at their final size before anything is placed by their scales.
    barsGroup.call(bars);
    x.group.call(xAxis);
    y.group.call(yAxis);

    const place = translation(inner.left, inner.top + top);
    x.group.attr('transform', translation(inner.left, inner.top + top + plot.height));
    y.group.attr('transform', place);
    barsGroup.attr('transform', place);
    const getY = (value: number) => bars.yScale()(value);
    drawQuotas(quotas, {
      lines: keepChild(wrap, 'g', 'fv-quota-wrap').attr('transform', place),
      axisGroup: y.group,
      axis: yAxis,
      width: plot.width,
      isMirrored: chart.direction() === 'rtl',
      getY,
      // No quota means that the pointer left. Moving only shifts the tooltip, while entering sends
      // the quota together with the mouse event, which describe later recognizes by its val.
      tell: (quota, e) => {
        if (!quota) chart.dispatch.call('tooltipHide', chart);
        else if (e.type === 'mousemove') chart.dispatch.call('tooltipMove', chart, e);
        else chart.dispatch.call('tooltipShow', chart, { ...quota, e });
      },
    });

    // Hidden lines are left out only here. They stay in prepared.lines, so their legend entries
    // remain.
    const drawnLines = prepared.lines.filter(({ disabled }) => !disabled);
    for (const [layer, model] of [
      ['fv-lines-wrap1', linesBackground],
      ['fv-lines-wrap2', lines],
    ] as const) {
      // Lines use the positions of the bars instead of their own scale.
      model.x(findCentre).xDomain([0, plot.width]).yDomain(toDomain(bars.yScale().domain()));
      model.clipEdge(settings.clipEdge).width(plot.width).height(plot.height);
      keepChild(wrap, 'g', layer).attr('transform', place).datum(drawnLines).call(model);
    }
  }

  /** Returns the center of the bar that a point on a line belongs to. */
  function findCentre({ groupIndex, seriesIndex }: LinePoint): number {
    const start = bars.xScale()(getGroupKey({ groupIndex })) ?? 0;
    const thickness = bars.xScale().bandwidth();
    // A line belongs to the bars with the same seriesIndex, which counts lines separately from
    // bars. Its place, however, is the position among the drawn series, because hidden ones take
    // up no room.
    const own = prepared.drawn.findIndex((series) => series.seriesIndex === seriesIndex);
    // Side by side, every drawn series has an equal part of the band. With a bandwidth of 60 and
    // two series, the second center is 60 * 1.5 / 2 = 45 after the start. Stacked bars, and lines
    // without drawn bars, use the middle of the group.
    if (bars.stacked() || own < 0) return start + thickness / 2;
    return start + (thickness * (own + 0.5)) / prepared.drawn.length;
  }

  function setAxes(groups: BarGroup[], group: Node): void {
    const isDate = properties.xDataType === 'datetime';
    const isMoney = properties.yDataType === 'currency';
    const texts = groups.map(({ label, group: groupIndex }, index) =>
      settings.xValueFormat(getGroupKey({ groupIndex }), index, label, isDate),
    );
    // The limit is 144 for stacked bars and 64 for bars side by side, unless large letters raise
    // it. A letter size of 16 gives 6.25 * 16 = 100, which only matters side by side.
    const shortTexts = ellipsifyAll(
      texts,
      group,
      Math.max(LEAST_LABEL * getLetterSize(group), 2 * (bars.stacked() ? 72 : 32)),
    );
    // The formatter ignores the value and picks a text by position, so the ticks must have the
    // same order as the groups. The full texts remain available for uses that ask for no ellipsis.
    xAxis
      .orient('bottom')
      .scale(bars.xScale())
      .tickSize(0)
      .tickPadding(4)
      .highlightZero(false)
      .showMaxMin(false)
      .direction(chart.direction())
      .valueFormat((_value, index, _values, use) => (use === 'no-ellipsis' ? texts : shortTexts)[index]);
    yAxis
      .orient('left')
      .scale(bars.yScale())
      .tickPadding(7)
      .showMaxMin(true)
      .direction(chart.direction())
      .valueFormat((value, index) => settings.yValueFormat(value, index, undefined, isMoney));
  }

  /** Returns the bars of each series. If they are side by side, their line goes with them. */
  const getToggles = () =>
    prepared.bars.map(
      (series): Toggle => [
        series,
        ...prepared.lines.filter(({ seriesIndex }) => !bars.stacked() && seriesIndex === series.seriesIndex),
      ],
    );

  // Only quotas have a val, which tells them apart from bars and points. They have no share of a
  // group, so their tooltip gets 0 as the percentage.
  function describe(event: ParetoEvent): string {
    if ('val' in event) return settings.tooltipQuota(event.key, 0, event.val, event, chart);
    const { series, point, pointIndex } = event;
    // An amount of 80 in a group with a t of 100 gives "80.0". The index of the point is also used
    // for groupData, so preparing must not drop groups.
    const percent = toShare(point.y, toAmount(properties.groupData?.[pointIndex]?.t)).toFixed(1);
    const write = series.type === 'line' ? settings.tooltipLine : settings.tooltipBar;
    return write(series.key, percent, point.y, event, chart);
  }

  const base = createChart<ParetoChart, ChartSeries, BarSeries, ParetoEvent, Activation>({
    self: (): ParetoChart => chart,
    model: bars,
    type: () => 'pareto',
    layers: () => [
      'fv-axis-wrap fv-axis-x',
      'fv-axis-wrap fv-axis-y',
      'fv-bars-wrap',
      'fv-quota-wrap',
      'fv-lines-wrap1',
      'fv-lines-wrap2',
    ],
    activate: activateSlices,
    // Keeps the results for the functions that get no data of their own, such as getToggles and
    // getLegend. The mode is read from the bars each time, so changing it takes effect with the
    // next drawing.
    prepare(data: Required<ChartData>) {
      const { x, y } = settings;
      properties = data.properties;
      prepared = preparePareto(data, { noLabel: chart.strings().noLabel, isStacked: bars.stacked(), x, y });
      // Copies the mode into the state. In the other direction, changeState applies a given mode
      // to the bars and ignores a state without one.
      Object.assign(chart.state(), { stacked: bars.stacked() });
      return prepared;
    },
    draw,
    tooltipContent: describe,
    areSeriesStyled: true,
    gradientFill:
      ({ orientation = 'vertical', position = 'middle' }) =>
      (item, index) =>
        bars.gradientFill(item, index, { orientation, position }),
    describeClick: () => ({ detail: chart.container && select(chart.container) }),
    getToggles,
    getControls: () => prepared.bars,
    // The indexes of quotas continue after those of the lines: with two lines, the quota has 2 and
    // the target quota 3. The classes set in colorData depend on this order.
    getLegend: () => [...prepared.lines, ...getQuotaEntries(properties, prepared.lines.length)],
    changeState: ({ stacked }) => {
      if (stacked !== undefined) bars.stacked(stacked);
    },
  });
  // The two menus of the base chart get new roles: its controls list the bar series, and its
  // legend lists lines and quotas.
  const { controls: barLegend, legend: lineLegend } = base.headers.showControls(true).showLegend(true);
  // Asks the bars for their color rule at each call, so a rule that is set later also reaches the
  // legend.
  barLegend.color((entry, index) => bars.color()(entry, index));
  barLegend.position('middle').dispatch.on('legendClick.bars', (entry) => {
    if (base.toggle(entry)) chart.update();
  });
  // Lines have no switch of their own. Side by side they are hidden along with their bars, and
  // over stacked bars they follow the totals.
  lineLegend.position('middle').selectable(false);
  // Only a quota can lack a name here.
  lineLegend.key(({ key }) => String(key ?? ''));
  // The base chart only receives the bars as its model, so the events of the lines have to be
  // connected here.
  lines.dispatch.on('elementMouseover.chart', (event) => chart.dispatch.call('tooltipShow', chart, event));
  lines.dispatch.on('elementMousemove.chart', (event) => chart.dispatch.call('tooltipMove', chart, event));
  lines.dispatch.on('elementMouseout.chart', () => chart.dispatch.call('tooltipHide', chart));
  lines.dispatch.on('elementDraw.chart', base.label);

  function colorData(mode: string, options: ParetoColors = {}): ParetoChart {
    const { barColor, lineColor, ...shared } = options;
    // Calls the general version from the base, because the chart's own colorData is this function.
    // Options in barColor override the shared ones.
    base.members.colorData(mode, { ...shared, ...barColor });
    const { classes } = getColorRules(mode, { ...shared, ...barColor });
    barLegend.classes(classes);
    const { c1, c2 } = { ...LINE_COLORS, ...lineColor };
    const mix = interpolateHsl(c1, c2);
    // A color of its own comes first, which is how quotas keep theirs. Three lines get the shares
    // 0, 0.5 and 1 of the mix. The divisor is at least 2, so a single line doesn't divide by zero,
    // and the second of two lines is halfway. The number of lines is read when drawing, because it
    // isn't known yet when the chart is built.
    const getLineColor: SeriesRule = ({ color: own }, index) =>
      own || mix(index / Math.max(2, prepared.lines.length - 1));
    lines.color(getLineColor).fill(getLineColor).classes(classes);
    // The quotas come after the lines.
    lineLegend
      .color(getLineColor)
      .classes((item, index) =>
        index < prepared.lines.length
          ? classes(item, index)
          : `fv-series fv-series-${index} ${item.classes ?? ''}`,
      );
    return chart;
  }

  function strings(): ChartStrings;
  function strings(changes: ParetoStrings): ParetoChart;
  function strings(changes?: ParetoStrings): ChartStrings | ParetoChart {
    if (!changes) return base.members.strings();
    const { barLegend: ofBars, lineLegend: ofLines, ...others } = changes;
    // Partial texts are completed from the defaults, so each legend has all of its texts after any
    // call with changes.
    const own = { barLegend: { ...BAR_LEGEND, ...ofBars }, lineLegend: { ...LINE_LEGEND, ...ofLines } };
    // The base knows the two legends as controls and legend, so it gets the same texts under those
    // names too.
    return base.members.strings({ ...others, ...own, controls: own.barLegend, legend: own.lineLegend });
  }

  // The chart is the draw function of the base with members added. Later entries win, so strings,
  // colorData and dataSeriesActivate must come after the members of the base that they replace.
  // Forwarded accessors get a function that returns the chart, because the constant has no value
  // yet at this point.
  const chart: ParetoChart = Object.assign(base.draw, {
    ...base.members,
    ...forward(bars, OF_BARS, () => chart),
    ...forward(xAxis, OF_GROUP_AXIS, () => chart),
    ...accessors<OwnSettings, ParetoChart, { locality: LocalityChanges }>(settings, () => chart, {
      // The bars have a locality of their own and need the change as well. The returned one is
      // stored in the settings, where the default formatters read it at each call.
      locality(given) {
        bars.locality(given);
        return buildLocality(given);
      },
    }),
    strings,
    colorData,
    dataSeriesActivate(chosen: Parameters<Activation['dataSeriesActivate']>[0]) {
      base.activation.dataSeriesActivate(chosen);
      chart.update();
    },
    multibar: bars,
    lines,
    linesBackground,
    barLegend,
    lineLegend,
    xAxis,
    yAxis,
    xAxisLabel: xAxis.axisLabel,
    yAxisLabel: yAxis.axisLabel,
  });
  // Applies the default legend texts and colors, which requires the finished chart, since both
  // calls return it.
  return chart.strings({}).colorData('default');
}

/**
 * Missing ends become 0, so an empty domain gives [0, 0].
 */
const toDomain = ([least = 0, most = 0]: number[]): Domain => [least, most];
