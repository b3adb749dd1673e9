/*
 * Checks how report settings and server responses become table columns, cell positions and groups
 * of rows. The shared settings and header describe the same four columns, two of which differ only
 * in label and function.
 */
import { beforeEach, expect, it } from 'vitest';
import { startApp } from '../../test-app';
import { buildColumns, type Column, findCellIndex, readGroups } from './report-table-data';

beforeEach(() => {
  startApp();
});

const settings = {
  reportType: 'summary',
  fullTableList: { self: { module: 'Opportunities' }, 'Opportunities:accounts': { module: 'Accounts' } },
  listOrderBy: [{ name: 'sales_stage' }],
  summaryColumns: [
    { name: 'name', label: 'LBL_ACCOUNT', table_key: 'Opportunities:accounts' },
    { name: 'sales_stage', label: 'LBL_SALES_STAGE', table_key: 'self' },
    { name: 'amount', label: 'LBL_SUM', table_key: 'self', group_function: 'sum' },
    { name: 'amount', label: 'LBL_AVG', table_key: 'self', group_function: 'avg' },
  ],
};
const header = [
  { name: 'name', module: 'Accounts' },
  { name: 'sales_stage', module: 'Opportunities' },
  { name: 'amount', module: 'Opportunities' },
  { name: 'amount', module: 'Opportunities' },
];

it('starts with the sort column of the report, and keeps it visible', () => {
  expect(buildColumns(settings).map(({ label, isFreezed }) => [label, isFreezed])).toEqual([
    ['LBL_SALES_STAGE', true],
    ['LBL_ACCOUNT', false],
    ['LBL_SUM', false],
    ['LBL_AVG', false],
  ]);
  // Two columns that stay would leave a phone no room to scroll.
  const bySum = buildColumns({ ...settings, listOrderBy: [{ name: 'amount' }] });
  // Both `amount` columns match the sort field, and the first match wins, so the average stays
  // scrollable.
  expect(bySum.filter(({ isFreezed }) => isFreezed)).toMatchObject([{ label: 'LBL_SUM' }]);
});

it('finds the cells of each column in any order, even if two columns have the same name', () => {
  // Reversing shows that the position comes from the settings, not from the order on screen.
  // LBL_AVG has one earlier `amount` column there, so it takes the second of the matching cells 2
  // and 3.
  const columns = buildColumns(settings).reverse();
  const cells = columns.map((column) => [column.label, findCellIndex({ header }, column, settings)]);
  expect(Object.fromEntries(cells)).toEqual({
    LBL_SALES_STAGE: 1,
    LBL_ACCOUNT: 0,
    LBL_SUM: 2,
    LBL_AVG: 3,
  });
  // Neither the settings nor the header contain this column, so no cell matches.
  const gone: Column = { name: 'gone', label: '', module: 'Accounts', table: 'self' };
  expect(findCellIndex({ header }, gone, settings)).toBe(-1);
});

it('puts rows into the innermost groups, in the order of the report', () => {
  const leaf = (id: string, ...records: string[][]) => ({
    id,
    count: records.length,
    dataStructure: { records },
  });
  // Group `b` is listed first but has the higher `orderNo`, so sorting has to move it. It holds
  // rows directly and needs no header of its own, whereas `high` has an empty id and only passes
  // its name on to the header of `yes`.
  const groups = {
    b: { orderNo: 1, key: 'Stage', id: 'Won', count: 1, dataStructure: { records: [['x']] } },
    a: {
      orderNo: 0,
      key: 'Stage',
      id: 'New',
      count: 3,
      dataStructure: {
        low: leaf('Low', ['y'], ['z']),
        high: { id: '', count: 1, dataStructure: { yes: leaf('Yes', ['w']) } },
      },
    },
  };
  expect(readGroups({ reportType: 'detailed_summary', groups })).toEqual([
    {
      name: 'New',
      title: 'Stage = New, Count = 3',
      parts: [
        { headers: ['Low, Count = 2'], rows: [['y'], ['z']] },
        { headers: ['None › Yes, Count = 1'], rows: [['w']] },
      ],
    },
    { name: 'Won', title: 'Stage = Won, Count = 1', parts: [{ headers: [], rows: [['x']] }] },
  ]);
});
