import { map } from 'lodash-es';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { reports } from '../data/reports.ts';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  // Set a fixed date, because reports about the current year are almost empty in its first days.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-03T10:20:00Z') });
  server = await startServer();
  sally = await server.signIn('sally');
});
afterAll(async () => {
  vi.useRealTimers();
  await server.close();
});

const get = async (path: string, query = {}) => (await sally.send(`GET ${path}`, { query })).body;
const post = async (path: string, body: object) => (await sally.send(`POST ${path}`, { body })).body;

it('dashboards are listed by module, and contain every kind of dashlet', async () => {
  const shared = { $or: [{ $favorite: '' }, { default_dashboard: 1 }] };
  const find = async (module: string, more: object[] = []) =>
    (await get('Dashboards', { max_num: -1, filter: [...more, { ...shared, dashboard_module: module }] }))
      .records;
  const found = [...(await find('Home')), ...(await find('Accounts', [{ view_name: 'record' }]))];
  const types = found.flatMap(({ metadata }) => JSON.stringify(metadata).match(/(?<="type":")[^"]+/g));
  expect([...new Set(types)]).toEqual(
    expect.arrayContaining([
      'dashablelist',
      'report-dashlet',
      'dashlet-inbox',
      'docusign',
      'purchase-history',
    ]),
  );
});

it('dashboards leave out what a user may not see', async () => {
  const read = async (name: string) => {
    const { body } = await (await server.signIn(name)).send('GET Dashboards', { query: { max_num: -1 } });
    return JSON.stringify(body.records);
  };
  const [all, ofService] = [await read('max'), await read('kwame')];
  for (const [dashlet, isForService] of [
    ['active-tasks', true],
    ['accounts-by-industry', true],
    ['forecast-pipeline', false],
    ['leads-by-status', false],
  ] as const) {
    expect([dashlet, all.includes(dashlet), ofService.includes(dashlet)]).toEqual([
      dashlet,
      true,
      isForService,
    ]);
  }
});

const toDays = (label: string) => {
  const [month, year] = label.split(' ');
  const first = new Date(`1 ${month} ${year} UTC`);
  const last = new Date(Date.UTC(first.getUTCFullYear(), first.getUTCMonth() + 1, 0));
  return [first.toISOString().slice(0, 10), last.toISOString().slice(0, 10), 'month'];
};

it.each(
  [...reports].filter(([, { summaries }]) => summaries[0]?.group_function === 'count').map(([id]) => id),
)('every part of the chart of %s shows as many records as it lists', async (id) => {
  const { chartData, reportData } = await get(`Reports/${id}/chart`);
  const [first, second] = reportData.group_defs;
  if (!first || first.column_function === 'week') return;
  const valuesOf = async ({ name, column_function }: Record<string, string>, label: string) => {
    if (column_function) return toDays(label);
    if (name === 'on_credit_hold') return [label === 'Yes' ? '1' : 0];
    const options: Record<string, string> = await get(`${reportData.module}/enum/${name}`);
    return [Object.keys(options).find((key) => options[key] === label) ?? ''];
  };
  const rows = chartData.values.filter(({ gvalue }: { gvalue?: number }) => gvalue === undefined);
  expect(rows.length).toBeGreaterThan(1);
  const [row] = rows;
  const filters = [{ [`self:${first.name}`]: await valuesOf(first, row.label) }];
  const place = Math.max(0, row.values.findIndex(Boolean));
  if (second) filters.push({ [`self:${second.name}`]: await valuesOf(second, chartData.label[place]) });
  const query = { group_filters: filters, max_num: -1, use_saved_filters: true };
  expect(await sally.ids(`GET Reports/${id}/records`, query)).toHaveLength(row.values[place]);
});

it("a report's table has pages of records, groups with their figures, or both", async () => {
  const table = (record: string, more = {}) =>
    post('Reports/retrieveSavedReportsRecords', { record, ...more });
  const orderBy = [{ name: 'name', sort_dir: 'a', table_key: 'self' }];
  const accounts = await table('account-list', { maxNum: 20, offset: 20, orderBy });
  // Sally can't see one of the accounts.
  expect(accounts).toMatchObject({ totalCount: 241, totalPages: 13, nextOffset: 40, orderBy });
  expect(accounts.records[0][0]).toMatchObject({
    value: expect.any(String),
    id: expect.stringMatching('account-'),
  });

  const stages = await table('deals-by-stage');
  expect(stages.header.map(({ name }: { name: string }) => name)).toEqual([
    'sales_stage',
    'count',
    'amount',
    'amount',
  ]);
  const { filters_def } = (await get('Reports/deals-by-stage/filter')).reportDef;
  const never = {
    Filter_1: { ...filters_def.Filter_1, 0: { ...filters_def.Filter_1[0], qualifier_name: '$empty' } },
  };
  expect((await table('deals-by-stage', { filtersDef: never })).records).toEqual([]);

  const { groups } = await table('cases-by-type');
  const [group] = Object.values<{ count: number; dataStructure: Record<string, { count: number }> }>(groups);
  const inner = Object.values(group?.dataStructure ?? {}).map(({ count }) => count);
  expect(inner.reduce((sum, count) => sum + count, 0)).toBe(group?.count);
});

it('forecasts show managers their team, and other users only themselves', async () => {
  const { defaultSelections } = await get('Forecasts/init');
  const period = defaultSelections.timeperiod_id.id;
  const worksheet = await get(`ForecastWorksheets/chart/${period}/user-sally`);
  expect(worksheet['x-axis']).toHaveLength(3);
  const progress = await get(`Forecasts/${period}/progressRep/user-sally`);
  expect(progress).toMatchObject({ amount: expect.any(Number), quota_amount: 250_000 });
  expect((await sally.send(`GET ForecastWorksheets/chart/${period}/user-anouk`)).status).toBe(403);

  const teresa = await server.signIn('teresa');
  const team = (await teresa.send(`GET ForecastManagerWorksheets/chart/${period}/user-teresa`)).body.data;
  const own = team.find(({ id }: { id: string }) => id === 'user-sally');
  const sum = worksheet.data.reduce((total: number, { likely }: { likely: number }) => total + likely, 0);
  expect(own.likely).toBeCloseTo(sum, -1);
  const { data } = (await teresa.send(`GET RevenueLineItems/chart/pipeline/${period}/group`)).body;
  expect(data[0]).toMatchObject({ key: 'Prospecting', value: expect.any(Number) });
});

it('reports and forecasts have amounts in the currency that the user prefers', async () => {
  const anouk = await server.signIn('anouk');
  const period = (await get('Forecasts/init')).defaultSelections.timeperiod_id.id;
  const read = async () => {
    const body = { record: 'open-deals' };
    const { grandTotal } = (await anouk.send('POST Reports/retrieveSavedReportsRecords', { body })).body;
    const progress = (await anouk.send(`GET Forecasts/${period}/progressRep/user-anouk`)).body;
    return { total: grandTotal[0].value, quota: progress.quota_amount };
  };
  const toNumber = (text: string) => Number(text.replace(/\D/g, ''));
  const before = await read();
  await anouk.send('PUT me/preferences', { body: { currency_symbol: '£', currency_rate: 2 } });
  const { total, quota } = await read();
  expect(total).toMatch(/^£/);
  expect(Math.abs(toNumber(total) - 2 * toNumber(before.total))).toBeLessThanOrEqual(1);
  expect(quota).toBe(2 * before.quota);
});

it("a report's table names the currency of amounts, and leaves out values that the user may not see", async () => {
  const readRevenue = async (client: TestClient) => {
    const body = { record: 'account-list' };
    const { records } = (await client.send('POST Reports/retrieveSavedReportsRecords', { body })).body;
    return records[0][3].value;
  };
  expect(await readRevenue(sally)).toMatch(/^(€|£|\$|kr|zł|CHF)[\d,]+$/);
  expect(await readRevenue(await server.signIn('kwame'))).toBe('');
});

it('a drive has a folder for a customer, and stores and returns files', async () => {
  const path = { type: 'google', module: 'Accounts', recordId: 'account-1' };
  const folder = (await get('CloudDrive/path', path)).path.at(-1);
  const form = new FormData();
  for (const [name, value] of Object.entries({
    type: 'google',
    parentId: folder.folderId,
    fileName: 'new.txt',
  })) {
    form.append(name, value);
  }
  form.append('file', new Blob(['Hello']), 'new.txt');
  await sally.send('POST CloudDrive/file', { body: form });
  const { files } = await post('CloudDrive/list/files', { type: 'google', folderId: folder.folderId });
  const { id } = files.find(({ name }: { name: string }) => name === 'new.txt');
  expect((await post('CloudDrive/download', { type: 'google', fileId: id })).content).toBe(btoa('Hello'));
  expect((await get('CloudDrive/path', { ...path, recordId: 'account-9' })).root).toBe(false);
});

it('documents are sent, signed on a page and downloaded', async () => {
  const { id } = await post('Documents', { name: 'Contract' });
  const sent = await post('DocuSign/send', {
    documents: [id],
    returnUrlParams: { parentRecord: 'Accounts', parentId: 'account-1' },
  });
  const form = new FormData();
  form.append('sign', '1');
  expect(await (await fetch(sent.url)).text()).toContain('<button>Sign');
  await fetch(sent.url, { method: 'POST', body: form });
  const query = { recordModule: 'Accounts', record: 'account-1', layout: 'records', status: 'completed' };
  const [envelope] = (await get('DocuSignEnvelopes', query)).records.slice(-1);
  expect(envelope.name).toBe('Contract');
  expect(await post('DocuSign/getCompletedDocument', { id: envelope.id })).toEqual({ status: 'success' });
});

it('the stream lists posts and changes, with their comments', async () => {
  await sally.send('PUT Accounts/account-2', { body: { industry: 'Food' } });
  const [update] = (await get('Accounts/account-2/link/activities')).records;
  expect(update).toMatchObject({
    activity_type: 'update',
    data: { changes: { industry: { after: 'Food' } } },
  });
  const about = { parent_type: 'Accounts', parent_id: 'account-2' };
  const { id } = await post('Activities', { data: { value: 'Hello', tags: [] }, ...about });
  await post(`Activities/${id}/link/comments`, { parent_id: id, data: { value: 'Hi', tags: [] } });
  expect(await get(`Activities/${id}`)).toMatchObject({
    activity_type: 'post',
    data: { value: 'Hello', object: { module: 'Accounts', id: 'account-2' } },
    comment_count: 1,
    last_comment: { data: { value: 'Hi' }, created_by_name: 'Sally Brandt' },
  });
  const ofLin = await (await server.signIn('lin')).send(`GET Activities/${id}`);
  expect(ofLin.body.last_comment.created_by_name).toBe('Brandt, Sally');
});

it('what a user may not see is missing in reports, forecasts and the calendar, and empties no list', async () => {
  const hidden = { read: 'no' };
  const acl = {
    Opportunities: { fields: { amount: hidden } },
    RevenueLineItems: { fields: { likely_case: hidden } },
    Contacts: { fields: { last_name: hidden } },
    Tasks: { fields: { date_due: hidden } },
  };
  const noa = await server.signIn('noa');
  const calendarFilter = { calendarFilter: 'my_calendars' };
  const { calendars } = (await noa.send('POST Calendar/calendars', { body: calendarFilter })).body;
  await server.control.send('POST rights', { body: { user: 'user-noa', acl } });
  const table = await noa.send('POST Reports/retrieveSavedReportsRecords', {
    body: { record: 'open-deals' },
  });
  expect(table.body.grandTotal).toMatchObject([{ value: '€0' }]);
  const { id } = (await get('Forecasts/init')).defaultSelections.timeperiod_id;
  expect((await noa.send(`GET Forecasts/${id}/progressRep/user-noa`)).body).toMatchObject({ amount: 0 });
  const period = { startDate: '2026-01-01T00:00:00Z', endDate: '2026-12-31T00:00:00Z' };
  const events = await noa.send('POST Calendar/getEvents', {
    body: { calendarConfigurations: calendars, ...period },
  });
  expect([events.status, map(events.body.data, 'module').includes('Tasks')]).toEqual([200, false]);
  expect((await noa.send('GET recent')).body.records).not.toEqual([]);
});
