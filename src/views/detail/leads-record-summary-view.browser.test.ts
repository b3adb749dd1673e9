/*
 * Opens a lead in the running app and checks which company its details name and link to.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

const LEAD = { id: 'l1', name: 'Ann Lee', account_id: 'a1', account_name: 'Mill' };

// A status of 0 stands for no account request, as the lead isn't converted.
test.each([
  ['the account that it was converted to', true, 200, 'Bakery', '#Accounts/a1'],
  ['its own company if the user may not see that account', true, 403, 'Mill', undefined],
  ['its own company until it is converted', false, 0, 'Mill', undefined],
])('a lead shows %s', async (_what, converted, status, name, href) => {
  const network = startScreens();
  app.controller.navigate('Leads/l1');
  await network.answer('Leads/l1', { ...LEAD, converted });
  if (status) await network.answer('Accounts/a1', { id: 'a1', name: 'Bakery' }, status);
  const company = page.getByLabelText('Details').getByText(name);
  await expect.element(company).toBeVisible();
  expect(company.element().closest('a')?.getAttribute('href')).toBe(href);
  // The lead's own company appears once, or not at all when the account replaces it.
  expect(page.getByLabelText('Details').getByText('Mill').elements()).toHaveLength(name === 'Mill' ? 1 : 0);
});
