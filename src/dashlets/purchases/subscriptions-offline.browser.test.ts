/*
 * Checks that the active subscriptions of an account still appear when a change on the device has
 * not been sent to the server yet.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { TestDevice } from '../../views/edit/simulation/test-device';
import { startWithServer } from '../../views/edit/test-server-form';
import dashlets from '..';
import { setDashboard } from '../test-dashboard';

test("shows a customer's subscriptions while changes wait on the device", async () => {
  await startWithServer('subscriptions', dashlets);
  const device = await TestDevice.start();
  onTestFinished(() => device.stop());
  setDashboard([{ id: 'x', view: { type: 'active-subscriptions' } }], 'Accounts');
  const contact = app.data.createBean('Contacts', { last_name: 'Lee' });
  // `deferSync` keeps the new contact waiting on the device, which is the state that the dashlet
  // then has to load in.
  await contact.saveAsync(null, { params: { deferSync: true } });
  app.controller.navigate('Accounts/account-12/Dashboards/d1/x');
  await expect.element(page.getByText('Maintenance, all machines')).toBeVisible();
});
