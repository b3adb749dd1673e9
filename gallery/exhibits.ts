import type { Direction } from '../src/charts/base/chart-data.ts';
import { drawOn } from '../src/charts/base/draw-on.ts';
import type { Drawable } from '../src/charts/base/selections.ts';
import type { loadCharts } from '../src/charts/load-charts.ts';
import {
  type DataKind,
  getClosing,
  getCounts,
  getDays,
  getForecast,
  getQuarters,
  getStages,
  getTeam,
} from './sample-data.ts';

interface Circumstances {
  charts: Awaited<ReturnType<typeof loadCharts>>;
  data: DataKind;
  direction: Direction;
}

interface Exhibit {
  name: string;
  /** Draws into an element, and returns a function that adapts the drawing to a new size. */
  draw(element: SVGSVGElement, circumstances: Circumstances): { render(): void };
}

export const exhibits: Exhibit[] = [
  {
    name: 'Pie',
    draw: (element, { charts, data, direction }) =>
      show(element, charts.charts.pieChart().direction(direction), getStages(data)),
  },
  {
    name: 'Donut',
    draw: (element, { charts, data, direction }) => {
      const chart = charts.charts.pieChart().direction(direction).donut(true).hole(128);
      return show(element, chart.colorData('class').showTitle(false), getStages(data));
    },
  },
  {
    name: 'Funnel',
    draw(element, { charts, data, direction }) {
      const chart = charts.charts.funnelChart().direction(direction);
      const write = charts.utility.numberFormatSI;
      return show(
        element,
        chart.fmtValue(({ series }) => write(series.value, 1, true)),
        getStages(data),
      );
    },
  },
  ...[
    { name: 'Stacked bars', isVertical: true, isStacked: true },
    { name: 'Grouped bars', isVertical: true, isStacked: false },
    { name: 'Stacked horizontal bars', isVertical: false, isStacked: true },
    { name: 'Grouped horizontal bars', isVertical: false, isStacked: false },
  ].map(
    ({ name, isVertical, isStacked }): Exhibit => ({
      name,
      draw(element, { charts, data, direction }) {
        const chart = charts.charts
          .multibarChart()
          .direction(direction)
          .vertical(isVertical)
          .stacked(isStacked);
        chart.wrapTicks(!isStacked).xAxisLabel('Quarter');
        return show(element, chart.showValues(isStacked ? 'total' : 'end'), getQuarters(data));
      },
    }),
  ),
  {
    name: 'Lines',
    draw: (element, { charts, data, direction }) =>
      show(element, charts.charts.lineChart().direction(direction).wrapTicks(true), getQuarters(data)),
  },
  {
    name: 'Areas',
    draw: (element, { charts, data, direction }) => {
      const chart = charts.charts.lineChart().direction(direction).isArea(true).interpolate('monotone');
      return show(element, chart.colorData('class'), getDays(data));
    },
  },
  {
    name: 'Symbols, from points with other members',
    draw(element, { charts, data, direction }) {
      const chart = charts.charts
        .lineChart()
        .direction(direction)
        .x((point) => Reflect.get(point, 'day'))
        .y((point) => Reflect.get(point, 'count'));
      const shapes = ['star', 'wye'];
      chart.lines.scatter.onlyCircles(false).shape(({ seriesIndex }) => shapes[seriesIndex] ?? 'circle');
      return show(element, chart.pointRadius(6), getCounts(data));
    },
  },
  ...[true, false].map(
    (isStacked): Exhibit => ({
      name: isStacked ? 'Pareto' : 'Grouped pareto',
      draw: (element, { charts, data, direction }) =>
        show(
          element,
          charts.charts.paretoChart().direction(direction).stacked(isStacked),
          getForecast(data, isStacked),
        ),
    }),
  ),
  {
    name: 'Bubbles',
    draw(element, { charts, data, direction }) {
      const chart = charts.charts.bubbleChart().direction(direction).colorData('class', { step: 2 });
      chart.groupBy(({ stage }) => stage).filterBy(({ probability }) => probability);
      return show(element, chart, getClosing(data));
    },
  },
  {
    name: 'Gauge',
    draw(element, { charts, data, direction }) {
      const { properties, data: stages = [] } = getStages(data);
      // The sections only have a length.
      const sections = stages.map(({ key, value }) => ({ key, y: value }));
      const shown = { properties: { ...properties, value: 95_000 }, data: sections };
      return show(element, charts.charts.gaugeChart().direction(direction), shown);
    },
  },
  {
    name: 'Tree',
    draw(element, { charts, data }) {
      const chart = charts.charts.treeChart().nodeSize({ width: 120, height: 50 }).duration(300);
      chart.nodeRenderer((content, { data: { name } }, width, height) => {
        const text = charts.utility.stringEllipsify(name, content, width);
        content
          .append('text')
          .attr('x', width / 2)
          .attr('y', height / 2 + 6)
          .attr('text-anchor', 'middle')
          .text(text);
      });
      return show(element, chart, getTeam(data));
    },
  },
];

/** Calls a chart on an element, the way the app does. */
function show<Data, Chart extends { (elements: Drawable<SVGSVGElement, Data>): void; render(): void }>(
  element: SVGSVGElement,
  chart: Chart,
  data: Data,
): Chart {
  drawOn(element, chart, data);
  return chart;
}
