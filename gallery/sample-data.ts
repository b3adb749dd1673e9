import type { ChartData, ChartSeries } from '../src/charts/base/chart-data.ts';
import type { TreeData } from '../src/charts/tree/tree-layout.ts';

export const DATA_KINDS = ['usual', 'empty', 'one point', 'negative', 'long labels', 'huge'] as const;

export type DataKind = (typeof DATA_KINDS)[number];

const STAGES = ['Prospecting', 'Qualification', 'Needs Analysis', 'Proposal', 'Negotiation', 'Closed Won'];
const AMOUNTS = [42_000, 31_500, 27_250, 18_900, 12_400, 36_800];

const LONG = 'Waiting for the approval of the purchasing department and of the board of directors';

/** One amount for each sales stage. */
export function getStages(kind: DataKind): ChartData {
  const stages = STAGES.map((key, index): ChartSeries => ({ key, value: AMOUNTS[index] }));
  const data: Record<DataKind, ChartSeries[]> = {
    usual: stages,
    empty: [],
    'one point': stages.slice(0, 1),
    negative: stages.map((stage, index) => ({ ...stage, value: index % 3 === 1 ? -5000 : stage.value })),
    'long labels': stages.map((stage) => ({ ...stage, key: `${stage.key}: ${LONG}` })),
    huge: Array.from({ length: 60 }, (_, index) => ({
      key: `Product ${index + 1}`,
      value: 1e9 / (index + 1),
    })),
  };
  return { properties: { title: 'Pipeline', yDataType: 'currency' }, data: data[kind] };
}

const SOURCES = ['Web Site', 'Campaign', 'Word of mouth'];

/** Amounts of several series for each quarter. */
export function getQuarters(kind: DataKind): ChartData {
  const isLong = kind === 'long labels';
  const counts: Partial<Record<DataKind, [series: number, groups: number]>> = {
    empty: [0, 0],
    'one point': [1, 1],
    huge: [12, 60],
  };
  const [series, groups] = counts[kind] ?? [SOURCES.length, 5];
  const getAmount = (index: number, group: number) => {
    const amount = ((index * 7 + group * 11 + 5) % 13) * 2500 + 4000;
    return kind === 'negative' && (index + group) % 3 === 0 ? -amount : amount;
  };
  return {
    properties: {
      title: 'Revenue by source',
      yDataType: 'currency',
      groupName: 'Quarter',
      seriesName: 'Source',
      groups: Array.from({ length: groups }, (_, group) => ({
        label: `Q${(group % 4) + 1} ${2022 + Math.floor(group / 4)}${isLong ? `: ${LONG}` : ''}`,
      })),
    },
    data: Array.from({ length: series }, (_, index) => ({
      key: `${SOURCES[index] ?? `Source ${index + 1}`}${isLong ? `: ${LONG}` : ''}`,
      values: Array.from({ length: groups }, (_point, group) => ({
        x: group + 1,
        y: getAmount(index, group),
      })),
    })),
  };
}

/** Counts of two series for days without groups. */
export function getDays(kind: DataKind): ChartData {
  const counts: Partial<Record<DataKind, number>> = { empty: 0, 'one point': 1, huge: 400 };
  const days = counts[kind] ?? 20;
  const getCount = (series: number, day: number) => {
    const count = ((series * 5 + day * 3) % 8) + 2 * series + 1;
    return kind === 'negative' && day % 4 === 0 ? -count : count;
  };
  return {
    properties: { title: 'Calls and visits', xDataType: 'datetime' },
    data: ['Visits', 'Calls'].map((key, series) => ({
      key: kind === 'long labels' ? `${key}: ${LONG}` : key,
      values: Array.from({ length: days }, (_, day) => ({
        x: new Date(Date.UTC(2024, 2, 1 + day)),
        y: getCount(series, day),
      })),
    })),
  };
}

/** The same counts, in members that charts don't know. */
export function getCounts(kind: DataKind): ChartData {
  const { data = [] } = getDays(kind);
  return {
    properties: { title: 'Calls and visits by day' },
    data: data.map(({ key, values = [] }) => ({
      key,
      values: values.map(({ y }, index) => ({ x: undefined, day: index + 1, count: y })),
    })),
  };
}

/** Expected amounts for each month, by stage or by person, with the targets. */
export function getForecast(kind: DataKind, isOfOne: boolean): ChartData {
  const { properties, data = [] } = getQuarters(kind);
  const bars = data.map((series): ChartSeries => ({ ...series, type: 'bar' }));
  const groups = properties?.groups ?? [];
  const sum = (index: number) => bars.reduce((total, { values }) => total + Number(values?.[index]?.y), 0);
  const getLine = (key: string, getAmount: (index: number) => number): ChartSeries => {
    let total = 0;
    const values = groups.map((_group, index) => {
      total += getAmount(index);
      return { x: index + 1, y: total };
    });
    return { key, type: 'line', values };
  };
  const lines = isOfOne
    ? [getLine('Cumulative', sum)]
    : bars.map(({ key = '', values }) =>
        getLine(`${key}, cumulative`, (index) => Number(values?.[index]?.y)),
      );
  return {
    properties: {
      yDataType: 'currency',
      groupData: groups.map(({ label }, index) => ({ l: label, t: sum(index) })),
      quota: 150_000,
      quotaLabel: 'Quota',
      ...(isOfOne ? {} : { targetQuota: 120_000, targetQuotaLabel: 'Target' }),
    },
    data: bars.length > 0 ? [...bars, ...lines] : [],
  };
}

/** Deals by their expected closing dates. */
export function getClosing(kind: DataKind): ChartData<Record<string, unknown>> {
  const counts: Partial<Record<DataKind, number>> = { empty: 0, 'one point': 1, huge: 200 };
  const deals = Array.from({ length: counts[kind] ?? 10 }, (_, index) => ({
    x: new Date(Date.UTC(2024, 0, 8 + ((index * 17) % 80))).toISOString().slice(0, 10),
    y: (kind === 'negative' && index % 3 === 0 ? -1 : 1) * ((index * 7) % 11) * 4000,
    probability: String(((index % 4) + 1) * 20),
    stage: `${STAGES[index % 4]}${kind === 'long labels' ? `: ${LONG}` : ''}`,
  }));
  return { properties: { title: 'Closing soon', xDataType: 'datetime', yDataType: 'currency' }, data: deals };
}

/** Who reports to whom. */
export function getTeam(kind: DataKind): TreeData {
  const sizes: Partial<Record<DataKind, number[]>> = { empty: [], 'one point': [1], huge: [5, 6] };
  const addPeople = (id: string, name: string, [count = 0, ...below]: number[]): TreeData => ({
    id,
    name: kind === 'long labels' ? `${name}: ${LONG}` : name,
    children: Array.from({ length: count }, (_, index) =>
      addPeople(`${id}-${index}`, `${below.length > 0 ? 'Head' : 'Seller'} ${index + 1}`, below),
    ),
  });
  return addPeople('team', 'Director', sizes[kind] ?? [2, 2]);
}
