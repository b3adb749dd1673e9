import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

const related = 'Contacts/c1/link/accounts/a1';

test.each([
  ['that the server no longer has', 'Search', 'Accounts/a1', 404, '#Search'],
  ['that the user may not see at present', 'Search', 'Accounts/a1', 403, '#Accounts/a1'],
  ['that was only removed from a list', 'Accounts/a1', related, 404, '#Accounts/a1'],
])('Back handles a record %s', async (_which, before, address, status, expected) => {
  const network = startScreens();
  app.controller.navigate(before);
  app.controller.navigate(address);
  await network.answer(address, { error: 'refused' }, status);
  app.controller.navigate('About');
  await expect.element(page.getByText('Privacy')).toBeVisible();
  app.controller.goBack();
  expect(app.navigation.history.getCurrentUrl()).toBe(expected);
});
