import type { ChartData, ChartGroup, ChartSeries } from '../../charts/base/chart-data';
import { app } from '../../framework/app';
import { getNoLabel } from '../charts/chart-texts';
import type { ReportChart, ReportProperties, ReportRow } from './report-answer';

export type ChartModel = 'pie' | 'donut' | 'funnel' | 'line' | 'gauge' | 'bar';

/** How to draw the chart of a report. */
export interface ChartKind {
  model: ChartModel;
  isHorizontal?: boolean;
  /** Each group has a part for each series. */
  isGrouped?: boolean;
}

/** The chart types by the server's names. */
const KINDS: Record<string, ChartKind> = {
  'pie chart': { model: 'pie' },
  'donut chart': { model: 'donut' },
  'line chart': { model: 'line', isGrouped: true },
  'funnel chart': { model: 'funnel' },
  'funnel chart 3D': { model: 'funnel' },
  'gauge chart': { model: 'gauge' },
  'bar chart': { model: 'bar' },
  'horizontal bar chart': { model: 'bar', isHorizontal: true },
  horizontal: { model: 'bar', isHorizontal: true },
  'horizontal group by chart': { model: 'bar', isHorizontal: true, isGrouped: true },
  'horizontal grouped bar chart': { model: 'bar', isHorizontal: true, isGrouped: true },
};

/** All other types are stacked bars. */
export const getChartKind = (type: string): ChartKind => KINDS[type] ?? { model: 'bar', isGrouped: true };

const toLabel = (label: unknown): string => {
  const text: unknown = Array.isArray(label) ? label[0] : label;
  return typeof text === 'string' && text !== '' ? text : getNoLabel();
};

const toNumber = (value: unknown) => Number(value) || 0;

const sum = ({ values = [] }: ReportRow) =>
  values.reduce<number>((total, value) => total + toNumber(value), 0);

const writeValue = ({ values, valuelabels }: ReportRow, index: number): string | undefined => {
  const text = valuelabels?.[index] || values?.[index];
  return typeof text === 'string' && text !== '' ? text : undefined;
};

/** Whether each row is a group with a single number. */
export const isPlain = ({ label: labels = [], values: rows = [] }: ReportChart): boolean =>
  labels.length === rows.length &&
  rows.every(
    ({ label, values = [] }, index) => values.length === 1 && toLabel(label) === toLabel(labels[index]),
  );

/** Converts the server's response for a report to the data of its chart. */
export function transformDataToChartData(chart: ReportChart, { model, isGrouped }: ChartKind): ChartData {
  const { properties: [given = {}] = [], label: labels = [], values: rows = [] } = chart;
  const hasData = rows.some(({ values = [] }) => values.length > 0);
  const createSeries: Record<ChartModel, () => ChartSeries[]> = {
    pie: () => createSlices(rows),
    donut: () => createSlices(rows),
    funnel: () => createSlices(rows),
    line: () => createLines(rows, isPlain(chart)),
    gauge: () => rows.slice(1).map((row) => ({ key: toLabel(row.label), value: toNumber(row.values?.[0]) })),
    bar: () => {
      if (isGrouped && !isPlain(chart)) return createGroupedBars(labels, rows);
      return isPlain(chart) && !isGrouped ? [createBars(rows, given)] : createSingleBars(rows);
    },
  };
  const groupLabels = model === 'line' && labels.length > 0 ? labels : rows.map(({ label }) => label);
  const groups = hasData ? groupLabels.map((label): ChartGroup => ({ label: toLabel(label) })) : [];
  const { title, yDataType, groupName, seriesName } = given;
  return {
    properties: {
      title,
      groups,
      value: rows[0]?.gvalue,
      xDataType: 'ordinal',
      yDataType: yDataType === 'currency' ? 'currency' : 'numeric',
      // In a line chart, each row of the report is a line.
      groupName: model === 'line' ? seriesName : groupName,
      seriesName: model === 'line' ? groupName : seriesName,
    },
    data: hasData ? createSeries[model]() : [],
  };
}

/** Reverses the rows, because a funnel is built from its narrow end. */
function createSlices(rows: ReportRow[]): ChartSeries[] {
  const slices = rows.map((row): ChartSeries => {
    const { label, color, classes, values = [] } = row;
    const total = sum(row);
    const text = (values.length === 1 && writeValue(row, 0)) || String(total);
    return { key: toLabel(label), color, classes, value: total, values: [{ x: 0, y: total, label: text }] };
  });
  return slices.reverse();
}

function createLines(rows: ReportRow[], isOneLine: boolean): ChartSeries[] {
  return rows.map((row, index) => ({
    key: toLabel(row.label),
    values: (row.values ?? []).map((value, place) => ({
      x: (isOneLine ? index : place) + 1,
      y: toNumber(value),
      label: writeValue(row, place),
    })),
  }));
}

/** Creates a series for each label, with a bar in each group. */
function createGroupedBars(labels: unknown[], rows: ReportRow[]): ChartSeries[] {
  return labels.map((label, index) => ({
    key: toLabel(label),
    values: rows.map((row, place) => ({
      x: place + 1,
      y: toNumber(row.values?.[index]),
      label: writeValue(row, index),
    })),
  }));
}

/** Creates one series with a bar for each group. It counts or adds up the records of the report's module. */
function createBars(rows: ReportRow[], { base_module: module, seriesName }: ReportProperties): ChartSeries {
  return {
    key: module ? app.lang.getModuleName(module, { plural: true }) : toLabel(seriesName),
    values: rows.map((row, place) => ({ x: place + 1, y: sum(row), label: writeValue(row, 0) })),
  };
}

/** Creates a series for each group, with a single bar in that group. */
function createSingleBars(rows: ReportRow[]): ChartSeries[] {
  return rows.map((row, index) => ({
    key: toLabel(row.label),
    values: rows.map((_row, place) => ({
      x: place + 1,
      y: place === index ? sum(row) : 0,
      label: place === index ? writeValue(row, 0) : '',
    })),
  }));
}
