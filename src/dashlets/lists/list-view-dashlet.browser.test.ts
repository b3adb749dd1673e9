import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

test('fades the records when the user chooses something else, and removes them if the new ones fail to load', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'dashablelist', module: 'Accounts', visibility: 'user' } }]);
  app.controller.navigate('Dashboards/d1/x');
  await network.answer('/Accounts', { next_offset: -1, records: [{ id: 'a1', name: 'Harbour Bakery' }] });
  await expect.element(page.getByText('Harbour Bakery')).toBeVisible();
  await page.getByRole('button', { name: 'My teams' }).click();
  await expect.poll(() => document.querySelector('.items')?.ariaBusy).toBe('true');
  await network.answer('/Accounts', {}, 500);
  await expect.element(page.getByText('The records could not be loaded.')).toBeVisible();
  await expect.element(page.getByText('Harbour Bakery')).not.toBeInTheDocument();
});

test("hides the number of records on a tab until the records for the user's choice are loaded", async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'planned-activities', module: 'Home', visibility: 'user' } }]);
  app.controller.navigate('Dashboards/d1/x');
  await network.answer('/Calls', { next_offset: -1, records: [{ id: 'c1' }] });
  const tab = page.getByRole('tab', { name: 'Calls' });
  await expect.element(tab).toHaveTextContent('Calls 1');
  await page.getByRole('button', { name: 'My teams' }).click();
  await expect.element(tab).toHaveTextContent(/^\s*Calls\s*$/);
  await network.answer('/Calls', { next_offset: -1, records: [{ id: 'c1' }, { id: 'c2' }] });
  await expect.element(tab).toHaveTextContent('Calls 2');
});

test.each([
  { city: 'Porto' },
  { filter_definition: [{ city: 'Porto' }] },
  { filter_definition: { city: 'Porto' } },
])('lists the matches of the filter %j', async (filter) => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'dashablelist', module: 'Accounts', filter } }]);
  app.controller.navigate('Dashboards/d1/x');
  const { url } = await network.next('/Accounts');
  expect(decodeURIComponent(url)).toContain('filter[0][city]=Porto');
});
