/*
 * Drives the calendar through its agenda, month grid, day view, search and settings, on two server
 * versions, and then adds the calendar of a colleague. The helpers at the top find days and months
 * by the dates in their labels, worked out from the current day, so the expectations move along
 * with the clock. `openCalendar` comes first in each journey and returns once a known activity is
 * shown. As much loads in the background, many checks poll instead of looking once.
 */
import dayjs from 'dayjs';
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey, onEachDevice } from './journey.ts';

const getTomorrow = () => dayjs().add(1, 'day');

const getDay = (page: Page, day: dayjs.Dayjs) =>
  page.getByRole('button', { name: day.format('dddd, D MMMM YYYY'), exact: true });
const getMonth = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The agenda writes dates differently from the grid: 5 March 2027 is "Friday, March 05" here, but
 * "Friday, 5 March 2027" in `getDay`.
 */
const getAgendaDay = (page: Page, day: dayjs.Dayjs) =>
  page.getByRole('article').filter({ has: page.getByRole('heading', { name: day.format('dddd, MMMM DD') }) });
const showDay = (page: Page) => page.getByRole('button', { name: 'Show a day' }).click();
/**
 * The button bears the name of the month on display, so this works only while `day` is in that
 * month. The same click opens and closes the grid.
 */
const toggleMonth = (page: Page, day = dayjs()) => getMonth(page, day.format('MMMM YYYY')).click();

async function openCalendar(page: Page): Promise<void> {
  // The address is set before the sign-in, so that the calendar is the screen that follows it.
  await page.goto('/#Calendar');
  await enter(page, 'sally');
  await page.getByRole('button', { name: 'Plan the new showroom' }).waitFor();
}

describe.each([
  ['with calendars', '13.1.0'],
  ['without', '11.2.0'],
])('on a server %s', (_what, serverVersion) => {
  // Every journey in this block runs once per version, with the same expectations for both.
  journey.override({ server: { serverVersion } });

  onEachDevice(() => {
    journey('a call is added in a free slot of a day, and is shown there', async ({ page }) => {
      await openCalendar(page);
      await toggleMonth(page);
      // The mark appears only after the events have arrived, so the class is read again until it
      // is there.
      await expect.poll(() => getDay(page, dayjs()).getAttribute('class')).toContain('has_events');
      await toggleMonth(page);
      await showDay(page);
      await getDay(page, getTomorrow()).click();
      await page.getByRole('button', { name: 'Choose the ovens' }).waitFor();

      await page.getByRole('button', { name: 'Schedule an activity' }).click();
      await page.getByRole('button', { name: 'Add Call' }).click();
      await page.getByLabel('Subject').fill('Ask for the way');
      await page.getByRole('button', { name: 'Save' }).click();
      await getTitle(page, 'Ask for the way').waitFor();
      await page.goBack();
      // Opening the call from the day, not just after saving it, shows that it was added to the
      // view.
      await page.getByRole('button', { name: 'Ask for the way' }).click();
      await getTitle(page, 'Ask for the way').waitFor();
    });
  });

  journey('the agenda scrolls months ahead, and back', async ({ page }) => {
    await openCalendar(page);
    const scroll = (distance: number) => page.mouse.wheel(0, distance);
    // The wheel turns whatever is beneath the pointer, which therefore has to be over the agenda
    // first.
    await page.mouse.move(200, 500);
    // Goes three months ahead, then back through each of them to the month before the current one,
    // which lies in the other direction from the start.
    for (const [direction, months] of [
      [1, [1, 2, 3]],
      [-1, [2, 1, 0, -1]],
    ] as const) {
      for (const month of months) {
        const name = dayjs().add(month, 'month').format('MMMM YYYY');
        await expect
          .poll(async () => {
            // Each attempt scrolls one more step and then looks at the name of the month, so the
            // agenda can load more between the steps.
            await scroll(direction * 400);
            return getMonth(page, name).count();
          })
          .toBe(1);
      }
    }
    await page.getByRole('button', { name: 'Today' }).click();
    // The agenda is still loading.
    await toggleMonth(page);
    await expect.poll(() => getDay(page, dayjs()).getAttribute('aria-pressed')).toBe('true');
  });

  journey('the month grid opens a day a year away', async ({ page }) => {
    await openCalendar(page);
    await toggleMonth(page);
    const grid = page.locator('.snap-scroller__vertical');
    for (let month = 1; month <= 12; month++) {
      // Moves by exactly the visible height. A smooth scroll would still be on its way when the
      // next one starts, and the steps would no longer add up to months.
      await grid.evaluate((element) => element.scrollBy({ top: element.clientHeight, behavior: 'instant' }));
      await getMonth(page, dayjs().add(month, 'month').format('MMMM YYYY')).waitFor();
    }
    // Every month has a 17th, and it is far enough from both ends not to show up among the days of
    // a neighbouring month.
    const far = dayjs().add(12, 'month').date(17);
    await getDay(page, far).click();
    // The heading has no year, but it can't be mistaken for the same date of this year: 365 days
    // later the weekday is one further, 366 days later two.
    await expect.poll(() => getAgendaDay(page, far).isVisible()).toBe(true);
  });

  journey(
    'the calendar shows all events again after a search, and recovers after a failed request',
    async ({ app, page }) => {
      await openCalendar(page);
      await page.getByRole('button', { name: 'Search' }).click();
      await page.getByRole('searchbox').fill('ovens');
      // The activity that doesn't match has to go; seeing the match alone wouldn't prove that
      // anything was filtered.
      await expect.poll(() => page.getByRole('button', { name: 'Plan the new showroom' }).count()).toBe(0);
      await page.getByRole('button', { name: 'Choose the ovens' }).waitFor();
      // The description counts, too.
      await page.getByRole('searchbox').fill('ceiling');
      await page.getByRole('button', { name: 'Send the plan to the builders' }).waitFor();
      await page.getByRole('button', { name: 'Cancel' }).click();
      await page.getByRole('button', { name: 'Plan the new showroom' }).waitFor();

      await showDay(page);
      // The two versions get their events by different requests, so the one that has to fail
      // differs as well. It is set before another day is chosen, as that choice triggers the
      // loading.
      await app.fail({ path: serverVersion === '11.2.0' ? 'bulk' : 'Calendar/getEvents', status: 500 });
      await getDay(page, getTomorrow()).click();
      await page.getByText('This day could not be loaded.').waitFor();
      await app.recover();
      await page.getByRole('button', { name: 'Refresh' }).click();
      await page.getByRole('button', { name: 'Plan the new showroom' }).waitFor();
      // Looks once, without waiting: the message must be gone by the time the activities are back.
      expect(await page.getByText('This day could not be loaded.').isVisible()).toBe(false);
    },
  );

  journey('weeks start on Monday after Save, but not after Cancel', async ({ page }) => {
    await openCalendar(page);
    await showDay(page);
    const getWeekdays = () => page.locator('.calendar-date-picker__weekdays').textContent();
    // The order matters. Cancel comes first, while the week still starts on Sunday; after Save,
    // the setting would stay on Monday and Cancel would prove nothing.
    for (const [button, weekdays] of [
      ['Cancel', 'SunMonTueWedThuFriSat'],
      ['Save', 'MonTueWedThuFriSatSun'],
    ] as const) {
      await page.getByRole('button', { name: 'Calendar Settings' }).click();
      await page.getByLabel('Week start day').selectOption('Monday');
      await page.getByRole('button', { name: button }).click();
      await getTitle(page, 'Calendar').waitFor();
      expect(await getWeekdays()).toBe(weekdays);
    }
  });
});

journey("a colleague's calendar is shown beside the one of the user", async ({ app, page }) => {
  // The task is created before the calendar opens, so it is on the server when the events are
  // first requested.
  const colleague = await signInAt(app.address, 'lin');
  const date_due = getTomorrow().hour(9).minute(40).toISOString();
  await colleague.send('POST Tasks', {
    body: { name: 'Order flour', date_due, assigned_user_id: 'user-lin' },
  });
  await openCalendar(page);
  await page.getByRole('button', { name: 'Calendar Settings' }).click();
  await page.getByRole('button', { name: 'Add Calendar' }).click();
  await page.getByRole('button', { name: 'Lin Hofer' }).click();
  await page.getByRole('button', { name: 'Search and select Calendar' }).click();
  await page.getByRole('button', { name: 'Tasks' }).click();
  await page.getByRole('button', { name: 'Tasks is selected' }).waitFor();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'Lin Hofer Tasks', exact: true }).waitFor();
  await page.getByRole('button', { name: 'Save' }).click();
  await showDay(page);
  await getDay(page, getTomorrow()).click();
  const getColumn = async (name: string) => {
    const { x = 0, width = 0 } = (await page.getByRole('button', { name }).boundingBox()) ?? {};
    return { start: x, end: x + width };
  };
  // Two columns are apart if the later start isn't left of the earlier end. With 100 to 200 and
  // 200 to 300, 200 is greater than 199; if both were 100 to 200, 100 would not be. The pixel less
  // allows for rounding.
  const other = await getColumn('Order flour');
  const own = await getColumn('Plan the new showroom');
  // Other activities at that time decide which of them comes first.
  expect(Math.max(own.start, other.start)).toBeGreaterThan(Math.min(own.end, other.end) - 1);
});
