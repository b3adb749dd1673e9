import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

test.each([
  [true, '#Accounts/a1'],
  [false, undefined],
])('links a lead to the company it was converted to: converted %s', async (converted, expected) => {
  const network = startScreens();
  app.controller.navigate('Leads/l1');
  const lead = { id: 'l1', name: 'Ann Lee', account_id: 'a1', account_name: 'Mill', converted };
  await network.answer('Leads/l1', lead);
  const company = page.getByLabelText('Details').getByText('Mill');
  await expect.element(company).toBeVisible();
  expect(company.element().closest('a')?.getAttribute('href')).toBe(expected);
});
