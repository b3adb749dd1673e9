import { expect } from 'vitest';
import { enter, getTitle, journey, noteRequests } from './journey.ts';

journey.override('server', {
  data: { records: { Accounts: [{ id: 'bakery', name: 'Harbour Bakery' }] }, links: {} },
});

journey('the app registers the phone, and a tap on a notification opens its record', async ({ page }) => {
  const requests = noteRequests(page);
  await enter(page);
  await getTitle(page, 'Global Search').waitFor();
  await expect.poll(() => requests).toContain('POST MobileDevices');
  const tap = (module_name: string, record_id: string) =>
    page.evaluate((detail) => window.dispatchEvent(new CustomEvent('phone:notification', { detail })), {
      module_name,
      record_id,
    });
  await tap('../evil', 'x');
  await tap('Accounts', 'gone');
  await page.getByText('This record is gone, or you may not see it.').waitFor();
  await tap('Accounts', 'bakery');
  await getTitle(page, 'Harbour Bakery').waitFor();

  await page.goto('/#NotificationSettings');
  await page.getByRole('switch', { name: 'Assignments' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByText('Saved').waitFor();
  expect(requests).toContain('PUT me/preferences');
});
