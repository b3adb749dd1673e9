import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { openNotification } from './open-notification';

test('a notification about a module that the app lacks is explained, and leads back to an open form', async () => {
  startScreens();
  app.controller.navigate('Accounts/create');
  const name = page.getByLabelText('Name', { exact: true });
  await name.fill('Bakery');
  openNotification({ notification_type: 'record_assigned', module_name: 'Gadgets', record_id: 'g1' });
  await expect.element(page.getByText("This screen isn't available in the app.")).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect.element(name).toHaveValue('Bakery');
});
