/*
 * Builds a chart that places records by date along the x axis and in labelled rows along the y
 * axis, on top of a scatter model and two axes. The shared chart base gets callbacks: `prepare`
 * turns the records into series, rows and months and stores them, and `draw` and `setAxes` read
 * them from there, so data has to be prepared before anything is drawn. Settings of the model and
 * the x axis are forwarded, so callers can configure everything on the chart itself.
 */
import { scaleUtc } from 'd3-scale';
import { type Accessors, accessors, type Forwarded, forward } from '../base/accessors';
import type { Activation } from '../base/activation';
import { fitAxes } from '../base/axes';
import { type Chart, createChart, type Plot } from '../base/chart';
import type { ChartData, ChartProperties } from '../base/chart-data';
import type { PointEvent } from '../base/points';
import { keepChild, type Node } from '../base/selections';
import { createGroupFormat, type GroupFormat } from '../base/value-texts';
import { type Axis, axis } from '../parts/axis';
import { escapeHtml } from '../parts/tooltip';
import { type ScatterModel, scatter } from '../scatter/scatter-model';
import { translation } from '../utility/geometry';
import { isNumeric, numberFormatSI } from '../utility/numbers';
import { ellipsifyAll, getLetterSize } from '../utility/text';
import {
  type Bubble,
  type BubbleItem,
  type BubbleSeries,
  getMonthTicks,
  type PreparedBubbles,
  prepareBubbles,
} from './bubble-data';

/**
 * Model settings that the chart offers as its own. The list drives both the `BubbleChart` type and
 * the forwarding at runtime, and `as const` keeps the literal names that the type needs.
 */
const OF_MODEL = [
  'id',
  'x',
  'y',
  'xScale',
  'yScale',
  'xDomain',
  'yDomain',
  'forceX',
  'forceY',
  'clipEdge',
  'color',
  'fill',
  'classes',
  'gradient',
  'locality',
  'size',
  'zScale',
  'sizeDomain',
  'forceSize',
  'interactive',
  'clipVoronoi',
  'clipRadius',
] as const;

const OF_MONTH_AXIS = ['rotateTicks', 'reduceXTicks', 'staggerTicks', 'wrapTicks'] as const;

interface OwnSettings {
  /** Returns the row of a record. */
  groupBy: (item: BubbleItem) => unknown;
  /** Returns the series of a record. It decides the color and the legend entry. */
  filterBy: (item: BubbleItem) => unknown;
  /**
   * Formats the month ticks with "%B" and the date in the tooltip with "%x".
   */
  xValueFormat: GroupFormat;
  /** Formats the name of a row if it is a number. */
  yValueFormat: (
    value: unknown,
    index: number,
    label: unknown,
    isMoney: boolean,
    precision?: number,
  ) => unknown;
}

export interface BubbleChart
  extends Chart<BubbleChart, PointEvent<Bubble>, BubbleItem>,
    Forwarded<ScatterModel<Bubble>, (typeof OF_MODEL)[number], BubbleChart>,
    Forwarded<Axis, (typeof OF_MONTH_AXIS)[number], BubbleChart>,
    Accessors<OwnSettings, BubbleChart> {
  scatter: ScatterModel<Bubble>;
  xAxis: Axis;
  yAxis: Axis;
  xAxisLabel: Axis['axisLabel'];
  yAxisLabel: Axis['axisLabel'];
}

/** In em. */
const LEAST_LABEL = 6.25;
/** The areas of the smallest and largest bubble. */
const SIZES: [number, number] = [256, 1024];
/**
 * Follows from area = π · r², so 1024 gives a radius of about 18. `prepareBubbles` gets it
 * together with the records.
 */
const LARGEST_RADIUS = Math.sqrt(SIZES[1] / Math.PI);

/** Shows records as bubbles in rows, ordered by date. Larger amounts are higher in their row. */
export function bubbleChart(): BubbleChart {
  const model = scatter<Bubble>()
    .padData(true)
    .padDataOuter(-1)
    .x(({ _date }: Bubble) => _date)
    .size(({ y }: Bubble) => y)
    .sizeRange(SIZES)
    .xScale(scaleUtc());
  const xAxis = axis();
  const yAxis = axis();
  const settings: OwnSettings = {
    groupBy: ({ y }) => y,
    filterBy: ({ y }) => y,
    xValueFormat: createGroupFormat(() => model.locality()),
    // Formats the label, which is the key of the row, and ignores the value, which is only the
    // row's position.
    yValueFormat: (_value, _index, label, isMoney, precision = 2) =>
      numberFormatSI(label, precision, isMoney, model.locality()),
  };
  let properties: ChartProperties = {};
  // Set by `prepare` and read by `draw`, `setAxes` and the click description, none of which works
  // before the first preparation.
  let prepared: PreparedBubbles;

  function draw({ wrap, width, height, top }: Plot, series: BubbleSeries[]): void {
    const x = { axis: xAxis, group: keepChild(wrap, 'g', 'fv-axis-wrap fv-axis-x') };
    const y = { axis: yAxis, group: keepChild(wrap, 'g', 'fv-axis-wrap fv-axis-y') };
    const bubbles = keepChild(wrap, 'g', 'fv-bubble-wrap').datum(series);
    // Takes the heights from all prepared series and not from the ones passed in, so the y domain
    // doesn't depend on which series are drawn. There must be at least one bubble, because the
    // maximum of nothing is -Infinity.
    const heights = prepared.all.flatMap(({ values }) => values.map((bubble) => bubble.y));
    const [first, last] = prepared.months;
    model.xDomain([first.getTime(), last.getTime()]).yDomain([0, Math.max(...heights)]);
    model.width(width).height(height);
    // The axes need their scales, ticks and label formats before `fitAxes` works with them. The
    // row labels are shortened for the full width, not for the width that remains after fitting.
    setAxes(y.group, width);
    bubbles.call(model);
    const { inner, ...plot } = fitAxes({
      x,
      y,
      room: { width, height },
      // Passes a new plot size on to the model. The inner ticks of the y axis are as long as the
      // plot is wide, so they have to change with it.
      resize(size) {
        model.resetDimensions(size.width, size.height);
        yAxis.tickSizeInner(-size.width).tickSizeOuter(0);
      },
    });
    // Draws the bubbles again, since their first positions were for the size before fitting. The
    // axes follow, and only then can their domain lines be replaced, because drawing an axis would
    // overwrite the paths.
    bubbles.call(model);
    x.group.call(xAxis);
    y.group.call(yAxis);
    // The scales leave a margin at the edges, but the axis lines don't.
    x.group.select('.domain').attr('d', `M0,0H${plot.width}`);
    y.group.select('.domain').attr('d', `M0,0V${plot.height}`);
    const start = inner.top + top;
    x.group.attr('transform', translation(inner.left, start + plot.height));
    y.group.attr('transform', translation(inner.left, start));
    bubbles.attr('transform', translation(inner.left, start));
  }

  function setAxes(group: Node, width: number): void {
    const { bands, months } = prepared;
    const isDate = properties.xDataType === 'datetime';
    const isMoney = properties.yDataType === 'currency';
    // Only numeric row keys go through the formatter. Other keys, such as names, are used as they
    // are.
    const texts = bands.map(({ key, y }, index) =>
      isNumeric(key) ? settings.yValueFormat(y, index, key, isMoney) : key,
    );
    // Labels get a fifth of the width, but at least 6.25 em. With a letter size of 12, a width of
    // 300 gives max(75, 60) = 75, and a width of 600 gives 120. The y axis looks up these texts by
    // tick index, so its tick values must stay in the order of `bands`.
    const shortTexts = ellipsifyAll(texts, group, Math.max(LEAST_LABEL * getLetterSize(group), width / 5));
    xAxis
      .orient('bottom')
      .scale(model.xScale())
      .tickValues(getMonthTicks(months))
      .tickSize(0)
      .highlightZero(false)
      .showMaxMin(false)
      .direction(chart.direction())
      .valueFormat((value, index) => settings.xValueFormat(value, index, value, isDate, '%B'));
    yAxis
      .orient('left')
      .scale(model.yScale())
      .tickValues(bands.map(({ y }) => y))
      .tickPadding(7)
      .highlightZero(false)
      .showMaxMin(false)
      .direction(chart.direction())
      .valueFormat((_value, index) => shortTexts[index]);
  }

  // `chart` is only assigned further down, so these callbacks must not read it until they are
  // called. Reading it while the base is being created would throw.
  const base = createChart<BubbleChart, BubbleItem, BubbleSeries, PointEvent<Bubble>, Partial<Activation>>({
    self: (): BubbleChart => chart,
    model,
    type: () => 'bubble',
    layers: () => ['fv-axis-wrap fv-axis-x', 'fv-axis-wrap fv-axis-y', 'fv-bubble-wrap'],
    activate: () => ({}),
    // Reads the disabled flags from the chart's state on every run, so a changed state takes
    // effect with the next preparation.
    prepare(data: Required<ChartData<BubbleItem>>) {
      const { groupBy, filterBy } = settings;
      properties = data.properties;
      const disabled = chart.state().disabled ?? [];
      prepared = prepareBubbles(data.data, { groupBy, filterBy, radius: LARGEST_RADIUS, disabled });
      return prepared;
    },
    draw,
    // The result is HTML, so the series key and the text from the record are escaped. The label is
    // undefined, which makes the default format use the date itself.
    tooltipContent: ({ series, point }) => {
      const date = settings.xValueFormat(point._date, 0, undefined, true, '%x');
      return `<h3>${escapeHtml(series.key)}</h3><p>${escapeHtml(`${point.opportunity} on ${date}`)}</p>`;
    },
    describeClick: () => ({ data: prepared.all.flatMap(({ values }) => values) }),
    gradientFill: () => model.gradientFill,
    areSeriesStyled: true,
    // A state without `disabled` keeps the current flags, while an empty array replaces them.
    changeState({ disabled }) {
      if (disabled) chart.state().disabled = disabled;
    },
    tellsState: true,
  });
  base.headers.showTitle(true).showLegend(true).alignLegend('center');
  base.headers.legend.key(({ key }) => `${key}%`);
  // The chart is the base's draw function with the members added to it, so it can be called and
  // configured alike. Where names coincide, later entries win over earlier ones.
  const chart: BubbleChart = Object.assign(base.draw, {
    ...base.members,
    ...forward(model, OF_MODEL, () => chart),
    ...forward(xAxis, OF_MONTH_AXIS, () => chart),
    ...accessors(settings, () => chart, {}),
    scatter: model,
    xAxis,
    yAxis,
    xAxisLabel: xAxis.axisLabel,
    yAxisLabel: yAxis.axisLabel,
  });
  // A click closes the tooltip.
  chart.dispatch.on('chartClick.hide', () => chart.dispatch.call('tooltipHide', chart));
  return chart;
}
