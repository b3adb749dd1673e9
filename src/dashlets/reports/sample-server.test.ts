import { afterAll, beforeAll, expect, it } from 'vitest';
import { reports } from '../../../server/data/reports.ts';
import { startServer, type TestClient, type TestServer } from '../../../server/test-client.ts';
import { startApp } from '../../test-app';
import { createGroupFilters, getFieldDef, getGroupingKey, isEnum, toPart } from './group-filters';
import type { ReportAnswer } from './report-answer';
import { getChartKind, transformDataToChartData } from './report-chart-data';

let server: TestServer;
let client: TestClient;

beforeAll(async () => {
  server = await startServer();
  client = await server.signIn('sally');
  startApp();
});
afterAll(() => server.close());

async function fetchReport(id: string, module: string): Promise<ReportAnswer> {
  const { body: answer }: { body: ReportAnswer } = await client.send(`GET Reports/${id}/chart`);
  const { reportData = {} } = answer;
  const enums: NonNullable<ReportAnswer['enums']> = {};
  for (const grouping of reportData.group_defs ?? []) {
    if (!isEnum(getFieldDef(grouping, reportData))) continue;
    enums[getGroupingKey(grouping)] = (await client.send(`GET ${module}/enum/${grouping.name}`)).body;
  }
  return { ...answer, enums };
}

/** Gauges show no records. */
const counting = [...reports].filter(
  ([, { chart, summaries }]) => chart && chart !== 'gauge chart' && summaries[0]?.name === 'count',
);

it.each(counting)('lists as many records as each part of "%s" shows', async (id, { module }) => {
  const answer = await fetchReport(id, module);
  const kind = getChartKind(answer.chartData?.properties?.[0]?.type ?? '');
  const { properties, data = [] } = transformDataToChartData(answer.chartData ?? {}, kind);
  const hasGroups = kind.model === 'bar' || kind.model === 'line';
  const shown: Record<string, unknown> = {};
  const listed: Record<string, unknown> = {};
  for (const { key = '', values = [] } of data) {
    for (const { x, y } of values) {
      const group = hasGroups ? properties?.groups?.[Number(x) - 1] : undefined;
      const part = toPart({ series: { key }, group }, kind);
      const query = {
        group_filters: createGroupFilters(answer, part),
        use_saved_filters: true,
        max_num: 1000,
      };
      const name = `${part.group} ${part.series ?? ''}`;
      shown[name] = y;
      listed[name] = (await client.ids(`GET Reports/${id}/records`, query)).length;
    }
  }
  expect(Object.keys(shown).length).toBeGreaterThan(1);
  expect(listed).toEqual(shown);
});
