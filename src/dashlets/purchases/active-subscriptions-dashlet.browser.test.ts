import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

test.each([
  ["of the deal's customer", 'a1', 1],
  ['of nobody if the deal has no customer', '', 0],
])('shows the subscriptions %s', async (_whose, account_id, requests) => {
  const network = startDashlets();
  const view = { type: 'active-subscriptions', linked_subscriptions_account_field: 'account_id' };
  setDashboard([{ id: 'x', view }], 'Opportunities');
  app.controller.navigate('Opportunities/o1/Dashboards/d1/x');
  await network.answer('Opportunities/o1', { id: 'o1', name: 'Two ovens', account_id });
  if (requests) {
    expect(decodeURIComponent((await network.next('/Purchases')).url)).toContain('[account_id][$equals]=a1');
    await network.last('/Purchases').answer({ next_offset: -1, records: [] });
  }
  await expect.element(page.getByText('No active subscriptions')).toBeVisible();
  expect(network.log.filter((request) => request.includes('/Purchases'))).toHaveLength(requests);
});
