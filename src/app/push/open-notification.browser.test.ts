/*
 * Opens notifications in a real browser page and checks what the user then sees. The fake network
 * supplies the record, so the second test can only find a comment after it has answered the
 * request.
 */
import { range } from 'lodash-es';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { openNotification } from './open-notification';

test('a notification about a module that the app lacks is explained, and leads back to an open form', async () => {
  startScreens();
  app.controller.navigate('Accounts/create');
  const name = page.getByLabelText('Name', { exact: true });
  // This text is never saved, so finding it again at the end shows that the form survived the
  // detour.
  await name.fill('Bakery');
  openNotification({ notification_type: 'record_assigned', module_name: 'Gadgets', record_id: 'g1' });
  await expect.element(page.getByText("This screen isn't available in the app.")).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect.element(name).toHaveValue('Bakery');
});

test('a notification about a mention leads to all comments on the record', async () => {
  const network = startScreens();
  openNotification({ notification_type: 'user_mentioned', module_name: 'Opportunities', record_id: 'o1' });
  // The texts run from "Remark 0" to "Remark 8", and the test looks for the last one.
  const records = range(9).map((index) => ({
    _module: 'CommentLog',
    _link: 'commentlog_link',
    id: `c${index}`,
    entry: `Remark ${index}`,
  }));
  await network.answer('Opportunities/o1', { id: 'o1', name: 'Oven', commentlog: { records } });
  await expect.element(page.getByText('Remark 8')).toBeVisible();
});
