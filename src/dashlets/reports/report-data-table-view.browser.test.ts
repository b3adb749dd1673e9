import { range } from 'lodash-es';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

let network: FakeNetwork;

const TABLE = 'retrieveSavedReportsRecords';
const columns = [
  { name: 'name', label: 'Name', table_key: 'self' },
  { name: 'on_credit_hold', label: 'On hold', table_key: 'self' },
];
const header = columns.map(({ name }) => ({ name, module: 'Accounts' }));

/** Opens the table of a report that has no chart. */
async function open(settings: object): Promise<void> {
  const fullTableList = { self: { module: 'Accounts' } };
  const view = { type: 'report-dashlet', label: 'Deliveries', reportId: 'r1', fullTableList, ...settings };
  setDashboard([{ id: 'x', view }]);
  app.controller.navigate('Dashboards/d1/x');
  await network.answer('Reports/r1/filter', { reportDef: { module: 'Accounts' } });
}

const answerRows = (names: string[], page: object = {}) =>
  network.answer(TABLE, { header, records: names.map((name) => [name, false]), ...page });

const getCells = () => [...document.querySelectorAll('td')].map((cell) => cell.textContent.trim());
const tap = (name: string) => page.getByRole('button', { name, exact: true }).click();

beforeEach(() => {
  network = startDashlets();
});

test('keeps the rows when sorting fails, and loads the next ones in the same order', async () => {
  await open({ reportType: 'tabular', displayColumns: columns });
  await answerRows(['Windmill', 'Thistle'], { reportType: 'tabular', totalCount: 3, nextOffset: 2 });
  await tap('On hold');
  await network.answer(TABLE, {}, 500);
  await expect.element(page.getByText(/Internal error \(500\)/)).toBeVisible();
  await expect.element(page.getByRole('columnheader', { name: 'Name' })).toHaveAttribute('aria-sort');
  await tap('More...');
  const { body } = await network.next(TABLE);
  expect(JSON.parse(String(body))).toMatchObject({ offset: 1, orderBy: [{ name: 'name', sort_dir: 'd' }] });
  await answerRows(['Thistle', 'Harbour'], { reportType: 'tabular', totalCount: 3 });
  await expect.poll(getCells).toEqual(['Windmill', '', 'Thistle', '', 'Harbour', '']);
});

test('sorts as the user has last tapped, also while the rows are still loading, and on a refresh', async () => {
  await open({ reportType: 'tabular', displayColumns: columns });
  await answerRows(['Windmill'], { reportType: 'tabular', totalCount: 1 });
  for (const [button, sort_dir] of [
    ['On hold', 'a'],
    ['On hold', 'd'],
    ['Refresh', 'd'],
  ] as const) {
    network.sent.length = 0;
    await tap(button);
    const { body } = await network.next(TABLE);
    expect(JSON.parse(String(body))).toMatchObject({ orderBy: [{ name: 'on_credit_hold', sort_dir }] });
  }
});

test.each([
  { change: 'lost a record', rows: ['Bakery'], totalCount: 3 },
  { change: 'moved one to another place', rows: ['Harbour', 'Bakery'], totalCount: 4 },
])(
  'loads all rows again when the report has $change, so that none is skipped',
  async ({ rows, totalCount }) => {
    const shared = { reportType: 'tabular', nextOffset: 2 };
    await open({ reportType: 'tabular', displayColumns: columns });
    await answerRows(['Windmill', 'Thistle'], { ...shared, totalCount: 4 });
    await tap('More...');
    await answerRows(rows, { ...shared, totalCount });
    const { body, answer } = await network.next(TABLE);
    expect(JSON.parse(String(body))).toMatchObject({ offset: 0, maxNum: 22 });
    const records = ['Thistle', 'Harbour', 'Bakery'].map((name) => [name, false]);
    await answer({ header, records, reportType: 'tabular', totalCount: 3 });
    await expect.poll(getCells).toEqual(['Thistle', '', 'Harbour', '', 'Bakery', '']);
    await expect.element(page.getByText('3 of 3')).toBeVisible();
  },
);

test('loads all rows again on a refresh, but only the first ones in another order', async () => {
  const names = range(21).map((number) => `Bakery ${number}`);
  const shared = { reportType: 'tabular', totalCount: 30 };
  await open({ reportType: 'tabular', displayColumns: columns });
  await answerRows(names.slice(0, 20), { ...shared, nextOffset: 20 });
  await tap('More...');
  await answerRows(names.slice(19), { ...shared, nextOffset: 21 });
  await expect.element(page.getByText('21 of 30')).toBeVisible();
  await tap('Refresh');
  const { body, answer } = await network.next(TABLE);
  expect(JSON.parse(String(body))).toMatchObject({ offset: 0, maxNum: 21 });
  network.sent.length = 0;
  await answer({ header, records: names.map((name) => [name, false]), ...shared, nextOffset: 21 });
  await tap('On hold');
  expect(JSON.parse(String((await network.next(TABLE)).body))).toMatchObject({ offset: 0, maxNum: 20 });
});

test('loads again after a change of related records, whose fields can be in the report', async () => {
  await open({ module: 'Accounts', reportType: 'tabular', displayColumns: columns });
  await answerRows(['Windmill'], { reportType: 'tabular', totalCount: 1 });
  for (const name of ['Thistle', 'Harbour']) {
    app.controller.navigate('Search');
    app.controller.layoutManager.noteChange({ module: 'Contacts' });
    app.controller.navigate('Dashboards/d1/x');
    await network.answer('Reports/r1/filter', { reportDef: { module: 'Accounts' } });
    await answerRows([name], { reportType: 'tabular', totalCount: 1 });
    await expect.poll(getCells).toEqual([name, '']);
  }
});

test('only lays out the rows in view, and keeps them there when the user returns, and on a refresh', async () => {
  const names = range(300).map((number) => `Bakery ${number} ${'in the old harbour '.repeat(number % 9)}`);
  const answer = () => answerRows(names, { reportType: 'tabular', totalCount: 300 });
  await open({ reportType: 'tabular', displayColumns: columns });
  await answer();
  const listShown = () =>
    [...document.querySelectorAll('td:first-child > *')]
      .filter((cell) => cell.checkVisibility({ contentVisibilityAuto: true }))
      .map((cell) => cell.textContent.split(' ')[1]);
  await expect.poll(listShown).toContain('0');
  expect(listShown()).not.toContain('299');
  const getRow = () => document.querySelectorAll('tr')[200];
  const getPlace = () => getRow()?.getBoundingClientRect().top;
  for (const index of [50, 100, 150, 200]) {
    document.querySelectorAll('tr')[index]?.scrollIntoView();
    // This row is laid out at once, but the ones around it only when the browser draws them.
    await expect.poll(listShown).toContain(String(index));
  }
  const [row, place] = [getRow(), getPlace()];
  app.controller.navigate('About');
  await expect.poll(getRow).toBeUndefined();
  app.controller.goBack();
  await expect.poll(listShown).toContain('199');
  expect(getPlace()).toBeCloseTo(place ?? 0);
  await tap('Refresh');
  await answer();
  await expect.poll(getRow).not.toBe(row);
  await expect.poll(listShown).toContain('199');
  expect(getPlace()).toBeCloseTo(place ?? 0);
});

test('the minus sign of a number stays in front of it in text that runs from right to left', async () => {
  await open({ reportType: 'tabular', displayColumns: columns });
  await answerRows(['-5'], { reportType: 'tabular', totalCount: 1 });
  await expect.poll(getCells).toEqual(['-5', '']);
  const cell = document.querySelector('td') as HTMLElement;
  cell.style.direction = 'rtl';
  const text = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT).nextNode() as Text;
  const getPlace = (index: number) => {
    const range = document.createRange();
    range.setStart(text, index);
    range.setEnd(text, index + 1);
    return range.getBoundingClientRect().left;
  };
  expect(getPlace(0)).toBeLessThan(getPlace(1));
});

test('names the groups of a yes/no field in words', async () => {
  await open({ reportType: 'summary', summaryColumns: [...columns].reverse() });
  const records = [['2', 'No'].map((value) => ({ value }))];
  await network.answer(TABLE, { header, records, reportType: 'summary' });
  await expect.poll(getCells).toEqual(['No', '2']);
});

/** Opens a report with a condition that its readers can change. */
async function openWithCondition(): Promise<void> {
  vi.spyOn(app.loginManager, 'getRestVersion').mockReturnValue('11_20');
  const condition = {
    name: 'name',
    table_key: 'self',
    runtime: 1,
    qualifier_name: 'is',
    input_name0: 'Mill',
  };
  const filtersDef = { Filter_1: { operator: 'AND', 0: condition } };
  const settings = { reportType: 'tabular', displayColumns: columns, filtersDef };
  await Promise.all([open(settings), network.answer('last_states', { kept: {} })]);
  await answerRows(['Windmill'], { reportType: 'tabular', totalCount: 1 });
}

test('conditions that could not be saved stay on the screen until another try succeeds', async () => {
  await openWithCondition();
  await tap('Conditions');
  const value = page.getByLabelText('Value');
  await value.fill('Thistle');
  await tap('Apply');
  await network.answer('last_states', {}, 500);
  await expect.element(page.getByText(/Internal error \(500\)/)).toBeVisible();
  await expect.element(value).toHaveValue('Thistle');
  await tap('Apply');
  await network.answer('last_states', { kept: {} });
  await answerRows(['Thistle'], { reportType: 'tabular', totalCount: 1 });
  await expect.poll(getCells).toEqual(['Thistle', '']);
});

test('shows the columns that the user has saved, and only asks before changes are lost with Back', async () => {
  await open({ reportType: 'tabular', displayColumns: columns });
  await answerRows(['Windmill'], { reportType: 'tabular', totalCount: 1 });
  const keepEditing = vi.spyOn(app.dialogs, 'showConfirm').mockResolvedValue(false);
  const hideName = async () => {
    await tap('Choose columns');
    await page.getByRole('checkbox', { name: 'Name' }).click();
  };
  await hideName();
  await tap('Cancel');
  await hideName();
  expect(keepEditing).not.toHaveBeenCalled();
  app.controller.handleBackButton();
  await expect.poll(() => keepEditing).toHaveBeenCalledOnce();
  await tap('Save');
  await answerRows(['Windmill'], { reportType: 'tabular', totalCount: 1 });
  await expect.poll(() => document.querySelectorAll('th')).toHaveLength(1);
});
