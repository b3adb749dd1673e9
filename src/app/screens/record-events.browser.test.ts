import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

test.each([
  ['that the server no longer has', 404, '#Search'],
  ['that the user may not see at present', 403, '#Accounts/a1'],
])('Back handles a record %s', async (_which, status, expected) => {
  const network = startScreens();
  app.controller.navigate('Search');
  app.controller.navigate('Accounts/a1');
  await network.answer('Accounts/a1', { error: 'refused' }, status);
  app.controller.navigate('About');
  await expect.element(page.getByText('Privacy')).toBeVisible();
  app.controller.goBack();
  expect(app.navigation.history.getCurrentUrl()).toBe(expected);
});
