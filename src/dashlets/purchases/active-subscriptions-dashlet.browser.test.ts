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

test("shows the new customer's subscriptions after the deal was saved", async () => {
  const network = startDashlets();
  const view = { type: 'active-subscriptions', linked_subscriptions_account_field: 'account_id' };
  setDashboard([{ id: 'x', view }], 'Opportunities');
  const deal = { id: 'o1', name: 'Two ovens', account_id: 'a1' };
  for (const account_id of ['a1', 'a2', 'a1']) {
    app.controller.navigate('Opportunities/o1/Dashboards/d1/x');
    await network.answer('Opportunities/o1', { ...deal, account_id });
    const { url } = await network.next('/Purchases');
    expect(decodeURIComponent(url)).toContain(`[account_id][$equals]=${account_id}`);
    await network.answer('/Purchases', { next_offset: -1, records: [] });
    app.controller.navigate('Search');
    app.controller.onEditViewSave({
      options: { model: app.data.createBean('Opportunities', deal), skipNavigation: true },
    });
    await new Promise((resolve) => setTimeout(resolve));
  }
});

test.each([
  { type: 'active-subscriptions', linked_subscriptions_account_field: 'account_id' },
  { type: 'purchase-history', linked_account_field: 'account_id', module: 'Purchases' },
])("$type shows nothing of a deal's former customer while the new one can't be loaded", async (view) => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view }], 'Opportunities');
  const open = async (account_id: string) => {
    app.controller.navigate('Opportunities/o1/Dashboards/d1/x');
    await network.answer('Opportunities/o1', { id: 'o1', name: 'Two ovens', account_id });
  };
  await open('a1');
  const items = { records: [{ _module: 'PurchasedLineItems', id: 'i1' }] };
  const purchase = { id: 'p1', name: 'Oven care', pli_collection: items };
  await network.answer('/Purchases', { next_offset: -1, records: [purchase] });
  if (view.type === 'active-subscriptions') {
    const period = { service_start_date: '2020-01-01', service_end_date: '2099-12-31' };
    await network.answer('/bulk', [{ status: 200, contents: { id: 'i1', purchase_id: 'p1', ...period } }]);
  }
  await expect.element(page.getByText('Oven care')).toBeVisible();
  app.controller.navigate('Search');
  const model = app.data.createBean('Opportunities', { id: 'o1' });
  app.controller.onEditViewSave({ options: { model, skipNavigation: true } });
  await new Promise((resolve) => setTimeout(resolve));
  await open('a2');
  await network.answer('/Purchases', {}, 503);
  await expect.element(page.getByText('The records could not be loaded.')).toBeVisible();
  await expect.element(page.getByText('Oven care')).not.toBeInTheDocument();
});

test('shows a subscription that was renewed so often that its line items take several pages', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'active-subscriptions' } }], 'Accounts');
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Bakery' });
  const getPage = (id: string, offset: number) => ({
    records: [{ _module: 'PurchasedLineItems', id }],
    next_offset: { purchasedlineitems: offset },
  });
  const period = { start_date: '2020-01-01', end_date: '2099-12-31' };
  const purchase = { id: 'p1', name: 'Oven care', ...period, pli_collection: getPage('i1', 1) };
  await network.answer('/Purchases?', { next_offset: -1, records: [purchase] });
  await network.answer('/Purchases/p1/collection/pli_collection', getPage('i2', -1));
  const getItem = (id: string, service_start_date: string, service_end_date: string) => ({
    status: 200,
    contents: { id, purchase_id: 'p1', quantity: 1, service_start_date, service_end_date },
  });
  await network.answer('/bulk', [
    getItem('i1', '2020-01-01', '2020-12-31'),
    getItem('i2', '2021-01-01', '2099-12-31'),
  ]);
  await expect.element(page.getByText('Oven care')).toBeVisible();
});
