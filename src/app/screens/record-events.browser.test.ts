import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

const related = 'Contacts/c1/link/accounts/a1';

test.each([
  ['that the server no longer has', 'Accounts/a1', 404, '#Search'],
  ['that the user may not see at present', 'Accounts/a1', 403, '#Accounts/a1'],
  ['that was only removed from a list', related, 200, `#${related}`],
  ['that was deleted after it was removed from a list', related, 404, '#Search'],
])('Back handles a record %s', async (_which, address, status, expected) => {
  const network = startScreens();
  app.controller.navigate('Search');
  app.controller.navigate(address);
  if (address === related) await network.answer(related, { error: 'not_found' }, 404);
  await network.answer('Accounts/a1', status === 200 ? { id: 'a1' } : { error: 'refused' }, status);
  app.controller.navigate('About');
  await expect.element(page.getByText('Privacy')).toBeVisible();
  app.controller.goBack();
  expect(app.navigation.history.getCurrentUrl()).toBe(expected);
});
