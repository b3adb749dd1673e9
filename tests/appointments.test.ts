/*
 * Plans meetings and calls on the app's screens. In two of the journeys a second user talks
 * directly to the server, to read what was really stored or to create a meeting, so the result
 * doesn't rest on what the phone shows. The server is given times in UTC, while the screens show
 * them in the zone of the phone.
 */
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey } from './journey.ts';

journey('a user repeats a meeting, then changes and deletes the whole series', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  // Sorted by start, so that `ids[0]` is the first meeting of the series and `ids[2]` the last.
  const query = { filter: [{ name: 'Tasting' }], order_by: 'date_start:asc' };
  const readPlaces = async () => {
    const { body } = await colleague.send('GET Meetings', { query });
    return body.records.map(({ location }: { location: string }) => location);
  };
  await enter(page, 'sally');
  await page.goto('/#Meetings/create');
  await page.getByLabel('Subject').fill('Tasting');
  await page.getByRole('button', { name: 'Repeats' }).click();
  await page.getByLabel('Repeats').selectOption('Weekly');
  await page.getByLabel('Times').fill('3');
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  // The title appears once the meeting is saved. Reading the ids earlier could find nothing.
  await getTitle(page, 'Tasting').waitFor();
  const ids = await colleague.ids('GET Meetings', query);
  expect(ids).toHaveLength(3);

  // The change is made from the last meeting, so it has to reach the earlier ones, too.
  await page.goto(`/#Meetings/${ids[2]}`);
  await page.getByRole('button', { name: 'Actions' }).click();
  await page.getByRole('button', { name: 'Edit All Recurrences' }).click();
  await page.getByLabel('Place').fill('Harbour');
  await page.getByRole('button', { name: 'Save' }).click();
  // Waits until the app shows the new place, since the save could still be under way when the
  // server is asked.
  await page.getByRole('tabpanel').getByText('Harbour').waitFor();
  expect(await readPlaces()).toEqual(['Harbour', 'Harbour', 'Harbour']);

  // The app has opened the first meeting. The other one has changed, too.
  await page.goBack();
  await page.waitForURL(`**/#Meetings/${ids[2]}`);
  await page.getByRole('tabpanel').getByText('Harbour').waitFor();

  await page.goto(`/#Meetings/${ids[0]}/edit`);
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Delete All Recurrences' }).click();
  // Back skips the other event that was open.
  await getTitle(page, 'Global Search').waitFor();
  expect(await colleague.ids('GET Meetings', query)).toEqual([]);
});

journey(
  'a call that ends before it starts is marked at both times until one is corrected',
  async ({ page }) => {
    await enter(page, 'sally');
    await page.goto('/#Calls/create');
    // Matches the messages of both fields: two after the refused save, and none as soon as either
    // time is changed. No save follows that change, so the form stays open for the second round.
    const errors = page.getByText(/This date must be (before Ends|after Starts)/);
    for (const corrected of ['Ends', 'Starts']) {
      await page.getByLabel('Starts: Time').fill('10:00');
      await page.getByLabel('Ends: Time').fill('09:00');
      await page.getByRole('button', { name: 'Save' }).click();
      await expect.poll(() => errors.count()).toBe(2);
      await page.getByLabel(`${corrected}: Time`).fill('11:00');
      await expect.poll(() => errors.count()).toBe(0);
    }
  },
);

journey('after a flight, a meeting has its new local time, also in an open form', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  const { body } = await colleague.send('POST Meetings', {
    body: { name: 'Landing', date_start: '2030-05-06T08:00:00Z', date_end: '2030-05-06T09:00:00Z' },
  });
  // Playwright sets the zone of a context only when it creates it. The DevTools protocol can
  // change it while the page is open.
  const session = await page.context().newCDPSession(page);
  const changeZone = (timezoneId: string) => session.send('Emulation.setTimezoneOverride', { timezoneId });
  // The zone changes between `pause` and `resume`, as if the app had been in the background during
  // the flight.
  const flyTo = async (timezoneId: string) => {
    await page.evaluate(() => document.dispatchEvent(new Event('pause')));
    await changeZone(timezoneId);
    await page.evaluate(() => document.dispatchEvent(new Event('resume')));
  };
  // In May, London is one hour ahead of UTC and Tokyo nine: 08:00 UTC is shown as 09:00 and 17:00.
  await flyTo('Europe/London');
  await enter(page, 'sally');
  await page.goto('/#Meetings');
  await page.getByText('06/05/2030 09:00').click();
  await page.getByRole('tabpanel').getByText('06/05/2030 09:00').waitFor();
  await flyTo('Asia/Tokyo');
  await page.getByRole('tabpanel').getByText('06/05/2030 17:00').waitFor();
  await page.goBack();
  await page.getByText('06/05/2030 17:00').click();
  await page.getByRole('tabpanel').getByText('06/05/2030 17:00').waitFor();
  // The phone can also learn its new zone while the app is in use.
  await changeZone('Europe/London');
  await page.goBack();
  await page.getByText('06/05/2030 09:00').waitFor();
  await flyTo('Asia/Tokyo');

  await page.goto(`/#Meetings/${body.id}/edit`);
  const time = page.getByLabel('Starts: Time');
  await expect.poll(() => time.inputValue()).toBe('17:00');
  await flyTo('Europe/London');
  await expect.poll(() => time.inputValue()).toBe('09:00');
  // Only the day is changed. The saved meeting must keep 09:00, the time in London, and not the
  // 17:00 with which the form was opened.
  await page.getByLabel('Starts', { exact: true }).fill('2030-05-07');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByText('07/05/2030 09:00').waitFor();
});
