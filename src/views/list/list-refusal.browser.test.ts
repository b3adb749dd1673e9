/*
 * Opens the Accounts list, answers its request with status 403, and checks that the refusal stands
 * in the content area while no not_found_error alert exists.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

test('a list that the user may not see says so in its place, without an alert', async () => {
  const network = startScreens();
  app.controller.navigate('Accounts');
  await network.answer('/Accounts?', { error: 'not_authorized' }, 403);
  expect(document.querySelector('#content')?.textContent).toContain('Access not authorized.');
  expect(app.alert.get('not_found_error')).toBeUndefined();
});
