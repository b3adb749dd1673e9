/*
 * Builds a chart of upright or lying bars, stacked or side by side, from a bar model, two axes and
 * a scroller. The base chart calls prepare, which stores the properties and groups that drawing,
 * tooltips and click events read later. Drawing sets up the axes, fits them around the plot, draws
 * the bars at the final size and then connects the scroller. The scroll offset outlives a draw, so
 * an update keeps the user's position as far as it still fits.
 */
import { type Accessors, accessors, type Forwarded, forward } from '../base/accessors';
import { activatePoints, isActive, type PointActivation } from '../base/activation';
import { fitAxes } from '../base/axes';
import { type Chart, createChart, type Plot } from '../base/chart';
import type { ChartData, ChartProperties } from '../base/chart-data';
import { getGroupKey, type PointEvent } from '../base/points';
import { keepChild, type Node } from '../base/selections';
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
import { getDateFormatUTC, isValidDate } from '../utility/dates';
import { translation } from '../utility/geometry';
import { countSigFigsAfter, numberFormatSI } from '../utility/numbers';
import { ellipsifyAll, getLetterSize } from '../utility/text';
import { getContentLength } from './bar-layout';
import { type BarGroup, prepareBars } from './multibar-data';
import { type BarPoint, type BarSeries, type MultibarModel, multibar } from './multibar-model';
import { scroller } from './scroller';

/**
 * Calls to these members go to the bar model but return the chart, so they can be chained with the
 * chart's own settings.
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
  'stacked',
  'showValues',
  'nice',
  'textureFill',
] as const;

const OF_GROUP_AXIS = ['rotateTicks', 'reduceXTicks', 'staggerTicks', 'wrapTicks'] as const;

interface OwnSettings {
  /** Formats the value on a bar. */
  valueFormat: (
    value: number,
    index: number | undefined,
    label: string | undefined,
    isMoney: boolean,
  ) => unknown;
  xValueFormat: GroupFormat;
  yValueFormat: ValueFormat;
  /** If true, the group axis is horizontal and the bars are upright. Otherwise the group axis is vertical. */
  vertical: boolean;
  /** The user can scroll the bars if they need more space than the plot has. */
  allowScroll: boolean;
  hideEmptyGroups: boolean;
  /** Called when the user drags past an end. */
  overflowHandler: (movement: number) => void;
}

export interface MultibarChart
  extends Chart<MultibarChart, PointEvent<BarPoint>>,
    Forwarded<MultibarModel, (typeof OF_MODEL)[number], MultibarChart>,
    Forwarded<Axis, (typeof OF_GROUP_AXIS)[number], MultibarChart>,
    Accessors<OwnSettings, MultibarChart>,
    PointActivation {
  multibar: MultibarModel;
  xAxis: Axis;
  yAxis: Axis;
  xAxisLabel: Axis['axisLabel'];
  yAxisLabel: Axis['axisLabel'];
}

/** The width of a bar including its gap, in pixels. A column of stacked bars is wider. */
const BAR = 32;
const COLUMN = 72;
/** In em. */
const LEAST_LABEL = 6.25;
/** The space for one label on a vertical axis, and on a horizontal one. */
const UPRIGHT_STEP = 48;
const LEVEL_STEP = 75;

/** Shows the amounts of several series by group, as stacked bars or side by side. */
export function multibarChart(): MultibarChart {
  // The bars are placed by group key, the same key that the axis texts are made with.
  const model = multibar().x(getGroupKey);
  const xAxis = axis();
  const yAxis = axis();
  const scroll = scroller().id(model.id());
  // A function, so the default formats follow a locality that is set after the chart was created.
  const getLocality = () => model.locality();
  const settings: OwnSettings = {
    // A label that comes with the bar takes precedence. An empty one falls back to the formatted
    // number.
    valueFormat: (value, _index, label, isMoney) => label || numberFormatSI(value, 0, isMoney, getLocality()),
    xValueFormat: createGroupFormat(getLocality),
    yValueFormat: createValueFormat(getLocality),
    vertical: true,
    allowScroll: true,
    hideEmptyGroups: true,
    overflowHandler: () => {},
  };
  let properties: ChartProperties = {};
  let groups: BarGroup[] = [];
  // The groups on the axis, which can be fewer than all groups if empty ones are hidden. An index
  // into one list is therefore not valid for the other.
  let shownGroups: BarGroup[] = [];
  let hasShares = false;
  // Zero or negative: the further the user scrolls, the lower it gets. It is kept between draws.
  let offset = 0;

  function draw(plot: Plot, series: BarSeries[]): void {
    const { vertical, allowScroll } = settings;
    const { wrap } = plot;
    const scrollWrap = keepChild(wrap, 'g', 'fv-scroll-wrap');
    const barsGroup = keepChild(scrollWrap, 'g', 'fv-bars-wrap');
    const x = { axis: xAxis, group: keepChild(scrollWrap, 'g', 'fv-axis-wrap fv-axis-x') };
    const y = { axis: yAxis, group: keepChild(wrap, 'g', 'fv-axis-wrap fv-axis-y') };

    const baseDimension = getBase();
    // The least length at which the bars keep their size. Five stacked groups of upright bars need
    // 5 × 72 + 18 = 378 pixels; with two series side by side they need 5 × 96 + 32 = 512.
    const contentLength = getContentLength({
      groups: shownGroups.length,
      barsBeside: series.length,
      baseDimension,
      isStacked: model.stacked(),
    });
    // Stretches the size just in the direction of the groups, and not at all if scrolling is off.
    // A plot 300 wide with 378 pixels of content gets bars over 378 pixels, while its height stays
    // the same.
    const getSize = (size: { width: number; height: number }) => ({
      width: vertical && allowScroll ? Math.max(size.width, contentLength) : size.width,
      height: !vertical && allowScroll ? Math.max(size.height, contentLength) : size.height,
    });
    setAxes(x.group, plot.width);
    const first = getSize(plot);
    model.vertical(vertical).baseDimension(baseDimension).width(first.width).height(first.height);
    const bars = barsGroup.datum(series).call(model);
    const fitted = fitAxes({
      x,
      y,
      room: plot,
      // Labels can extend past the plot if the group axis is level and its content is longer than
      // the plot.
      isDragged: (size) => vertical && allowScroll && contentLength > size.width,
      resize(size) {
        const full = getSize(size);
        model.resetDimensions(full.width, full.height);
        const steps = vertical ? size.height / UPRIGHT_STEP : size.width / LEVEL_STEP;
        // A plot 480 high gets 10 steps for its value axis. A very small plot still gets one.
        yAxis.ticks(countTicks(series) ?? Math.max(1, steps));
        yAxis.tickSizeInner(vertical ? -size.width : -size.height).tickSizeOuter(0);
      },
    });
    // The size of the model may have changed while the axes were fitted, so the bars are drawn
    // again to match the scales that the axes use.
    bars.call(model);
    x.group.call(xAxis);
    y.group.call(yAxis);

    const { inner, width, height } = fitted;
    const top = inner.top + plot.top;
    x.group.attr('transform', vertical ? translation(0, height + 2) : translation(0, -2));
    y.group.attr('transform', translation(inner.left, vertical ? top : top + height));
    scrollWrap.attr('transform', translation(inner.left, top));

    const length = vertical ? width : height;
    // The last label may extend past its bars.
    const overhang = fitted.isDragged ? xAxis.margin().right : 0;
    // With a length of 300, content of 378 and an overhang of 20, this is 398, so the offset can
    // go down to -98.
    const fullLength = Math.max(length, contentLength) + overhang;
    scroll(wrap, wrap, scrollWrap, xAxis);
    scroll
      .vertical(vertical)
      .enable(allowScroll && fullLength > length)
      .width(width)
      .height(height)
      .margin({ ...inner, top })
      .minDimension(fullLength)
      .panHandler(() => {
        // The bars move away from under the pointer, so an open tooltip would no longer be next to
        // its bar.
        chart.dispatch.call('tooltipHide', chart);
        offset = scroll.pan(length - fullLength);
        centreTitle();
      });
    const centreTitle = () => {
      // The title lies in the scrolled group, so its place has to make up for the offset. With a
      // length of 300 and an offset of -78 it is put at 228, which appears at 150, the middle of
      // the plot.
      const middle = (length - 2 * offset) / 2;
      x.group.select('.fv-axislabel').attr('x', vertical ? middle : -middle);
    };
    // Starts from the previous offset and takes back one that suits the new size. The title is
    // centred afterwards because it depends on this value.
    offset = scroll.resize(offset, settings.overflowHandler);
    centreTitle();
  }

  function setAxes(group: Node, width: number): void {
    const { vertical, xValueFormat, yValueFormat } = settings;
    const isDate = properties.xDataType === 'datetime';
    // The format is chosen from all valid dates together, so the labels on the axis share one
    // format.
    const dateFormat = getDateFormatUTC(shownGroups.map(({ label }) => label).filter(isValidDate));
    const texts = shownGroups.map(({ label, group: groupIndex }, index) =>
      xValueFormat(getGroupKey({ groupIndex }), index, label, isDate, dateFormat),
    );
    // Upright bars give a label the width of two base units, which is 144 for stacked columns and
    // 64 for bars side by side. Lying bars give it a fifth of the width. Neither goes below the
    // minimum in em.
    const labelWidth = Math.max(LEAST_LABEL * getLetterSize(group), vertical ? 2 * getBase() : width / 5);
    const shortTexts = ellipsifyAll(texts, group, labelWidth);
    xAxis
      .orient(vertical ? 'bottom' : 'left')
      .scale(model.xScale())
      .tickSize(0)
      .highlightZero(false)
      .showMaxMin(false)
      .direction(chart.direction())
      .valueFormat((_value, index, _values, use) => (use === 'no-ellipsis' ? texts : shortTexts)[index]);
    yAxis
      .orient(vertical ? 'left' : 'bottom')
      .scale(model.yScale())
      .showMaxMin(true)
      .direction(chart.direction())
      .valueFormat(writeValues(yValueFormat, properties.yDataType === 'currency'));
  }

  const getBase = () => (model.stacked() && settings.vertical ? COLUMN : BAR);

  /** Small whole numbers get one tick each. For all others, the axis decides. */
  function countTicks(series: BarSeries[]): number | undefined {
    const isWhole = series.every(({ values }) => values.every(({ y }) => countSigFigsAfter(y) === 0));
    // Without groups this is -Infinity, which fails the test below just as 0 does. A largest total
    // of 6 gives 6 ticks; from 10 on the axis decides.
    const most = Math.max(...groups.map(({ total }) => total));
    return isWhole && most > 0 && most < 10 ? most : undefined;
  }

  // The entry of the mode that is not in use is marked as disabled, so exactly one of the two is.
  const getControls = (): MenuEntry[] => [
    { key: 'Grouped', disabled: model.stacked() },
    { key: 'Stacked', disabled: !model.stacked() },
  ];

  const base = createChart({
    // A function, because the chart is put together from the result of this call and does not
    // exist yet.
    self: (): MultibarChart => chart,
    model,
    type: () => (settings.vertical ? 'multibar' : 'multibar-horizontal'),
    layers: () => ['fv-axis-wrap fv-axis-y', 'fv-scroll-wrap'],
    activate: activatePoints,
    prepare(data: Required<ChartData>) {
      const prepared = prepareBars(data, {
        noLabel: chart.strings().noLabel,
        hideEmptyGroups: settings.hideEmptyGroups,
        y: model.y(),
      });
      properties = data.properties;
      ({ groups, shownGroups, hasShares } = prepared);
      const isMoney = properties.yDataType === 'currency';
      // Covers all series, including the ones that are not drawn, so the positions match the
      // original data.
      model
        .disabled(prepared.all.map(({ disabled }) => Boolean(disabled)))
        .valueFormat((value, index, label) => settings.valueFormat(value, index, label, isMoney));
      // Updates the existing state object, so listeners for state changes also learn the mode and
      // the active series.
      Object.assign(chart.state(), { stacked: model.stacked(), active: prepared.all.map(isActive) });
      return prepared;
    },
    draw,
    tooltipContent: (event: PointEvent<BarPoint>, given) =>
      describePoint(event, given, {
        strings: chart.strings(),
        locality: getLocality(),
        writeGroup: settings.xValueFormat,
        hasShares,
      }),
    getGravity: () => (settings.vertical ? 's' : 'w'),
    completeEvent(event) {
      // The index counts all groups, including the hidden ones, so the shown groups would give the
      // wrong one here.
      event.group = groups[event.groupIndex];
    },
    describeClick: () => ({ detail: shownGroups.map(({ label }) => label) }),
    gradientFill:
      ({ orientation = settings.vertical ? 'vertical' : 'horizontal', position = 'middle' }) =>
      (item, index) =>
        model.gradientFill(item, index, { orientation, position }),
    getControls,
    choose: ({ key }) => model.stacked(key !== 'Grouped'),
    changeState: ({ stacked }) => {
      // A state that doesn't mention the mode leaves it as it is; false is a valid value and
      // switches to bars side by side.
      if (stacked !== undefined) model.stacked(stacked);
    },
    tellsState: true,
  });
  base.headers.showTitle(true).showControls(true).showLegend(true);
  // The draw function itself becomes the chart. Members further down replace earlier ones of the
  // same name, so the order of these parts matters.
  const chart: MultibarChart = Object.assign(base.draw, {
    ...base.members,
    ...base.activation,
    ...forward(model, OF_MODEL, () => chart),
    ...forward(xAxis, OF_GROUP_AXIS, () => chart),
    ...accessors(settings, () => chart, {}),
    multibar: model,
    xAxis,
    yAxis,
    xAxisLabel: xAxis.axisLabel,
    yAxisLabel: yAxis.axisLabel,
  });
  return chart;
}
