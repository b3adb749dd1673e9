/*
 * Checks which records stand behind a part of a report's chart. Each case sends group filters or
 * conditions as a query for the same saved report and compares the sorted ids with the expected
 * ones.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

/**
 * `old` has the stage of `ovens` but an earlier year and no account, and no case expects it.
 */
const data = {
  records: {
    Accounts: [{ id: 'bakery', name: 'Harbour Bakery' }],
    Opportunities: [
      { id: 'ovens', sales_stage: 'Proposal', date_closed: '2026-02-10', account_id: 'bakery' },
      { id: 'van', sales_stage: 'Proposal', date_closed: '2026-03-10' },
      { id: 'sign', sales_stage: '', date_closed: '2026-02-28' },
      { id: 'old', sales_stage: 'Proposal', date_closed: '2025-02-10' },
    ],
  },
  links: {},
};

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  // Only `Date` is fixed, so real timers still run while date ranges relative to today stay the
  // same.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-03T10:20:00Z') });
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterAll(async () => {
  vi.useRealTimers();
  await server.close();
});

const stage = (...values: string[]) => ({ 'self:sales_stage': values });
/**
 * Days without leading zeros, as `2026-2-1`, must be padded before they are compared. `sign`
 * closes on the last day of this period.
 */
const february = { 'self:date_closed': ['2026-2-1', '2026-2-28', 'month'] };
const filtersDef = {
  Filter_1: {
    operator: 'AND',
    0: { name: 'name', table_key: 'Opportunities:accounts', qualifier_name: '$starts', input_name0: 'Harb' },
  },
};

// Three stages must not be taken for a period, which also has three values but starts with a date.
it.each<[what: string, query: Record<string, unknown>, ids: string]>([
  ['all groups', {}, 'ovens sign van'],
  ['one group', { group_filters: [stage('Proposal')] }, 'ovens van'],
  ['a group of several values', { group_filters: [stage('Won', 'Lost', 'Proposal')] }, 'ovens van'],
  ['the group without a value', { group_filters: [stage('')] }, 'sign'],
  ['a month and a stage', { group_filters: [february, stage('Proposal')] }, 'ovens'],
  ['other conditions than the saved ones', { filtersDef }, 'ovens'],
  ['the saved conditions in any case', { filtersDef, use_saved_filters: true }, 'ovens sign van'],
])('a report lists the records of %s', async (_what, query, ids) => {
  const found = await sally.ids('GET Reports/deals-by-stage/records', query);
  expect(found.sort().join(' ')).toBe(ids);
});
