/*
 * Drives the purchase history dashlet in a browser page, from the route of an account's dashboard
 * to the text that the user sees. Each test sets up the dashboard, navigates to the dashlet and
 * then plays the server. The account has to be answered first, because its id goes into the filter
 * of the request for purchases. Requests for line items follow when a purchase is expanded or an
 * item is changed.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { TarvoView } from '../../ui/tarvo-view';
import { setDashboard, startDashlets } from '../test-dashboard';

test('shows a saved search, so that the user can remove it', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'purchase-history', module: 'Purchases' } }], 'Accounts');
  // The ids d1 and x are the ones in the route below, which ties this saved state to the dashlet
  // that opens.
  const state = [{ dashboardId: 'd1', dashletId: 'x', filters: { query: 'Oven' } }];
  app.settingsStore.setSetting({ store: 'settings', name: 'dashlet_states', value: JSON.stringify(state) });
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
  await network.answer('/Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  const { url } = await network.next('/Purchases');
  expect(decodeURIComponent(url)).toContain('[name][$contains]=Oven');
  await network.answer('/Purchases', { next_offset: -1, records: [] });
  await expect.element(page.getByText('No purchases')).toBeVisible();
  await expect.element(page.getByRole('searchbox')).toHaveValue('Oven');

  await page.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling empties the query, so getCriteria leaves out the name condition and the reloaded
  // list asks for all purchases of the account.
  await expect.poll(async () => (await network.next('/Purchases')).url).not.toContain('Oven');
});

test('shows the line items of a purchase in the view that an extension has registered for them', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'purchase-history', module: 'Purchases' } }], 'Accounts');
  class OwnItems extends TarvoView {
    override template = () => `Own list: ${this.collection?.pluck('name').join(', ')}`;
  }
  app.componentRegistry.registerComponent({ baseType: 'purchase-history-pli-view', cmp: OwnItems });
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
  await network.answer('/Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await network.answer('/Purchases', { next_offset: -1, records: [{ id: 'p1', name: 'Oven care' }] });
  await page.getByRole('button', { name: 'Oven care' }).last().click();
  // The first answer fails on purpose. The records below are only requested after the user tries
  // again.
  await network.answer('/PurchasedLineItems', {}, 500);
  await page.getByRole('button', { name: 'Try again' }).click();
  const records = ['Visit', 'Filter'].map((name) => ({ id: name, name }));
  await network.answer('/PurchasedLineItems', { next_offset: -1, records });
  await expect.element(page.getByText('Own list: Visit, Filter')).toBeVisible();
});

test.each(['create', 'update', 'delete'])(
  'shows the new total after the %s of a line item',
  async (method) => {
    const network = startDashlets();
    setDashboard([{ id: 'x', view: { type: 'purchase-history', module: 'Purchases' } }], 'Accounts');
    const open = () => app.controller.navigate('Accounts/a1/Dashboards/d1/x');
    open();
    await network.answer('/Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
    await network.answer('/Purchases', { next_offset: -1, records: [{ id: 'p1', name: 'Oven care' }] });
    await expect.element(page.getByText('Oven care')).toBeVisible();
    // The line item changes while another screen is open, so the dashlet has to notice on its
    // return that its list is out of date.
    app.controller.navigate('Search');
    const item = app.data.createBean('PurchasedLineItems', method === 'create' ? {} : { id: 'i1' });
    if (method === 'delete') item.destroy();
    else item.save({ name: 'Visit' }, { fields: ['name'] });
    await network.answer('/PurchasedLineItems', { id: 'i1' });
    open();
    // The purchase keeps its id and gets another name, so the new text can only come from a second
    // request.
    await network.answer('/Purchases', { next_offset: -1, records: [{ id: 'p1', name: 'New total' }] });
    await expect.element(page.getByText('New total')).toBeVisible();
  },
);
