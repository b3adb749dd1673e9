import type { ChartData, ChartSeries } from '../src/charts/base/chart-data.ts';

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
