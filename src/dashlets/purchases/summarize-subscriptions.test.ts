/*
 * Checks how line items decide which purchases count as active, what they add up to, and which
 * period the bars cover. The clock is fixed at noon on 31 May 2024, because the results depend on
 * today's date.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startApp } from '../../test-app';
import { summarizeSubscriptions } from './summarize-subscriptions';

beforeEach(() => {
  startApp();
  vi.useFakeTimers();
  vi.setSystemTime('2024-05-31T12:00:00');
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

const createItem = (purchase_id: string, end: string, more: object = {}) => ({
  purchase_id,
  service_start_date: '2024-01-01',
  service_end_date: end,
  quantity: '1',
  total_amount: '100',
  base_rate: '1',
  ...more,
});

test('adds up the active items of a subscription in the base currency, and leaves out expired ones', () => {
  const purchases = [
    { id: 'vans', start_date: '2024-01-01', end_date: '2024-12-31' },
    { id: 'old', start_date: '2020-01-01', end_date: '2024-05-30' },
    { id: 'none', start_date: '2010-01-01', end_date: '2034-01-01' },
  ];
  // Two items of "vans" run today: quantities 2 and 3 make 5, and 50 at a rate of 0.5 makes 100,
  // while the missing amount adds nothing. "old" has only an expired item but still moves the
  // start to 2020. "none" has no items, so its dates don't count.
  const { records, start, end } = summarizeSubscriptions(purchases, [
    createItem('vans', '2024-05-31', { quantity: '2', total_amount: '50', base_rate: '0.5' }),
    createItem('vans', '2024-12-31', { quantity: '3', total_amount: null, base_rate: '0' }),
    createItem('vans', '2024-05-30'),
    createItem('old', '2024-05-30'),
  ]);
  expect(records).toMatchObject([{ id: 'vans' }]);
  expect([records[0]?.total_quantity, records[0]?.total_revenue].map(Number)).toEqual([5, 100]);
  // All bars share one scale, which includes hidden purchases.
  expect([start, end]).toEqual([Date.parse('2020-01-01'), Date.parse('2024-12-31')]);
});

test('a subscription ends at midnight where the user is', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles');
  // In UTC it is already 1 June, 00:30. The subscription must still count as active, because the
  // user's day is 31 May.
  vi.setSystemTime('2024-05-31T17:30:00-07:00');
  const purchase = { id: 'vans', start_date: '2024-01-01', end_date: '2024-05-31' };
  const { records } = summarizeSubscriptions([purchase], [createItem('vans', '2024-05-31')]);
  expect(records).toMatchObject([{ service_remaining_time_ms: Date.parse('2024-06-01T00:00:00-07:00') }]);
});
