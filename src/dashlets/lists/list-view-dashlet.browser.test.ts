/*
 * Runs list dashlets in a real browser against a network whose answers the tests give by hand.
 * Each test sets up a dashboard, navigates to it and then answers or inspects the requests.
 * Because a request stays open until it is answered, the tests can also check what the user sees
 * in the meantime.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';
import { TabbedListViewDashlet } from './tabbed-list-view-dashlet';

test('fades the records when the user chooses something else, and removes them if the new ones fail to load', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'dashablelist', module: 'Accounts', visibility: 'user' } }]);
  app.controller.navigate('Dashboards/d1/x');
  await network.answer('/Accounts', { next_offset: -1, records: [{ id: 'a1', name: 'Harbour Bakery' }] });
  await expect.element(page.getByText('Harbour Bakery')).toBeVisible();
  await page.getByRole('button', { name: 'My teams' }).click();
  // The second request is still unanswered here, so the old records are marked as busy but not yet
  // removed.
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
  // The pattern is anchored at both ends, so a leftover number such as the earlier 1 would fail
  // it.
  await expect.element(tab).toHaveTextContent(/^\s*Calls\s*$/);
  await network.answer('/Calls', { next_offset: -1, records: [{ id: 'c1' }, { id: 'c2' }] });
  await expect.element(tab).toHaveTextContent('Calls 2');
});

// The same condition comes as a plain object, as a list and as an object under a key. All three
// have to end up as the first entry of the request's filter.
test.each([
  { city: 'Porto' },
  { filter_definition: [{ city: 'Porto' }] },
  { filter_definition: { city: 'Porto' } },
])('lists the matches of the filter %j', async (filter) => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'dashablelist', module: 'Accounts', filter } }]);
  app.controller.navigate('Dashboards/d1/x');
  const { url } = await network.next('/Accounts');
  // Decoded first, because the brackets may be percent-encoded in the address.
  expect(decodeURIComponent(url)).toContain('filter[0][city]=Porto');
});

// A link counts by itself, but linked fields count only if the intelligent setting is on. With
// "0", the tab lists the module's records without regard to the account.
test.each([
  [{ link: 'contacts' }, '/Accounts/a1/link/contacts'],
  [{ linked_fields: 'contacts', intelligent: '1' }, '/Accounts/a1/link/contacts'],
  [{ linked_fields: 'contacts', intelligent: '0' }, '/Contacts'],
])("a tab of an extension's dashlet with the settings %j lists %s", async (settings, place) => {
  const network = startDashlets();
  class People extends TabbedListViewDashlet {
    override dashletParams = { tabs: [{ module: 'Contacts', ...settings }] };
  }
  app.customizationApi.register(People, { metadataType: 'people' });
  setDashboard([{ id: 'x', view: { type: 'people' } }], 'Accounts');
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
  await network.answer('/Accounts/a1?', { id: 'a1', name: 'Harbour Bakery' });
  await network.next(place);
});

test.each([
  ['history', 'Calls', 'user-activity-list-item'],
  ['history', 'Emails', 'emails-user-activity-list-item'],
  ['dashlet-inbox', 'zulo_Inbox', 'dashlet-inbox-list-item'],
])('draws the items of %s (%s) with the template of an extension', async (type, module, template) => {
  const network = startDashlets();
  // Has to be added before the dashboard opens, since a list checks whether the template exists
  // when it is defined.
  app.template.add(template, ({ model }) => `<article>Mine: ${model.id}</article>`);
  // Leaves the dashlet a single tab, so the module under test is the one it lists.
  Object.assign(app.metadata.getView('Home', type) ?? {}, { tabs: [{ module }] });
  setDashboard([{ id: 'x', view: { type, module: type === 'history' ? 'Home' : module } }]);
  app.controller.navigate('Dashboards/d1/x');
  await network.answer(`/${module}`, { next_offset: -1, records: [{ id: 'r1', name: 'Oven' }] });
  await expect.element(page.getByText('Mine: r1')).toBeInTheDocument();
});
