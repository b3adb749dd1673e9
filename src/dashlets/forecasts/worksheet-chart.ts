import type { ChartData, ChartSeries } from '../../charts/base/chart-data';
import { app } from '../../framework/app';
import { toUserCurrency } from '../charts/chart-locality';

/** The expected deals of a period in the server's response. */
export interface Worksheet {
  title?: string;
  quota?: unknown;
  'x-axis'?: { label?: string; start_timestamp?: number; end_timestamp?: number }[];
  /** The texts of the values, for "dataset" and for each grouping. */
  labels?: Record<string, Record<string, string>>;
  /** Each row is a deal, or the forecast of a team member. */
  data?: WorksheetRow[];
}

interface WorksheetRow {
  name?: string;
  /** The likelihood of the deal. */
  forecast?: string;
  sales_stage?: string;
  date_closed_timestamp?: number;
  [field: string]: unknown;
}

interface WorksheetChoice {
  dataset: string;
  groupBy: string;
  /** Only includes deals with these likelihoods. Empty for all deals. */
  ranges: readonly string[];
  /** Lost deals don't count. */
  lostStages: readonly string[];
}

/** Shows one person's deals by month and group, with the running total. */
export function drawOwnWorksheet(
  worksheet: Worksheet,
  { dataset, groupBy, ranges, lostStages }: WorksheetChoice,
): ChartData {
  const { labels = {}, data = [], 'x-axis': periods = [] } = worksheet;
  const rows = data.filter(
    ({ forecast = '', sales_stage: stage = '' }) =>
      (ranges.length === 0 || ranges.includes(forecast)) && !lostStages.includes(stage),
  );
  const groups = Object.entries(labels[groupBy] ?? {}).flatMap(([key, label]) => {
    const members = rows.filter((row) => String(row[groupBy]) === key);
    return members.length > 0 ? [{ label, members }] : [];
  });
  const bars = groups.map(({ label, members }) => {
    const amounts = periods.map(() => 0);
    for (const row of members) {
      const { date_closed_timestamp: closed = Number.NaN } = row;
      const index = periods.findIndex(
        ({ start_timestamp: start = 0, end_timestamp: end = 0 }) => closed >= start && closed <= end,
      );
      if (index >= 0) amounts[index] = (amounts[index] ?? 0) + toUserCurrency(row[dataset]);
    }
    return { label, amounts };
  });
  const totals = periods.map((_period, index) => sum(bars.map(({ amounts }) => amounts[index] ?? 0)));
  return {
    properties: {
      ...describeWorksheet(worksheet),
      groupData: periods.map(({ label }, index) => ({ l: label, t: totals[index] })),
    },
    // Without deals there is nothing to add up.
    data:
      bars.length > 0
        ? [
            ...bars.map(({ label, amounts }) => createSeries('bar', label, amounts)),
            createSeries('line', labels.dataset?.[dataset] ?? dataset, addUp(totals)),
          ]
        : [],
  };
}

/** Shows the forecast of each team member next to the amount that their manager adjusted. */
export function drawTeamWorksheet(worksheet: Worksheet, dataset: string): ChartData {
  const { labels = {}, data = [] } = worksheet;
  const columns = [dataset, `${dataset}_adjusted`].map((name) => ({
    label: labels.dataset?.[name] ?? name,
    amounts: data.map((row) => toUserCurrency(row[name])),
  }));
  return {
    properties: {
      ...describeWorksheet(worksheet),
      groupData: data.map(({ name }, index) => ({
        l: name,
        t: sum(columns.map(({ amounts }) => amounts[index] ?? 0)),
      })),
    },
    data:
      data.length > 0
        ? [
            ...columns.map(({ label, amounts }) => createSeries('bar', label, amounts)),
            ...columns.map(({ label, amounts }) => createSeries('line', label, addUp(amounts))),
          ]
        : [],
  };
}

const describeWorksheet = ({ title, quota }: Worksheet): ChartData['properties'] => ({
  title,
  yDataType: 'currency',
  xDataType: 'string',
  quota: toUserCurrency(quota),
  quotaLabel: app.lang.get('LBL_QUOTA', 'Forecasts'),
});

const createSeries = (type: 'bar' | 'line', key: string, amounts: number[]): ChartSeries => ({
  key,
  type,
  values: amounts.map((y, index) => ({ x: index + 1, y })),
});

const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0);

/** Returns the running total at each position. */
const addUp = (amounts: number[]) => amounts.map((_amount, index) => sum(amounts.slice(0, index + 1)));
