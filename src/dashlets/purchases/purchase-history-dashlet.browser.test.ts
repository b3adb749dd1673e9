import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

test('shows a saved search, so that the user can remove it', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'purchase-history', module: 'Purchases' } }], 'Accounts');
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
  await expect.poll(async () => (await network.next('/Purchases')).url).not.toContain('Oven');
});
