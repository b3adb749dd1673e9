import dayjs from 'dayjs';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStoredBucket } from '../../app/stores/test-bucket';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { LogRow } from '../../offline/sql/log-row';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { SearchBoxView } from '../filters/search-box-view';
import calendar from '.';

let network: FakeNetwork;

beforeEach(() => {
  // If there were little below a day, the agenda would load the next month by itself.
  network = startScreens({ config: { infiniteScrollEnabled: false } });
  enterArea(calendar);
});

const own = { calendarId: 'c1', userId: 'u1', module: 'Calls', name: 'Calls', start_field: 'date_start' };
const today = dayjs().startOf('day');
const event = (id: string, start: number, end: number, more: object = {}) => {
  const [from, to] = [start, end].map((hours) => today.minute(hours * 60).toISOString());
  return { id, module: 'Calls', title: id, start: from, end: to, ...more };
};
const createMany = (id: string, start: number, more?: object) =>
  Array.from({ length: 30 }, (_, index) => event(`${id}${index}`, start, start + 1, more));
const find = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const getBar = (id: string) => find(`.timeline [data-id="${id}"]`)[0]?.parentElement;

async function openCalendar(shown: object = own): Promise<void> {
  vi.spyOn(app.loginManager, 'getRestVersion').mockReturnValue('11_14');
  app.controller.navigate('Calendar');
  for (const calendars of [[shown], { c1: shown }]) await network.answer('Calendar/calendars', { calendars });
}

async function openAgenda(): Promise<void> {
  await openCalendar();
  await network.answer('getEvents', { data: [] });
}

/** Opens today in the day view. */
async function openDay(data: object[]): Promise<void> {
  await openAgenda();
  find('[data-action=day]')[0]?.click();
  await network.answer('getEvents', { data });
}

test('shows activities at their time, side by side when they overlap', async () => {
  const night = [event('late', 23, 25), event('early', -1, 1), event('half past nine', 9.5, 10.5)];
  const rush = ['a', 'b', 'c'].map((id, index) => event(id, 14, 17 - index));
  await openDay([...night, ...rush]);
  const getPlace = (id: string) => {
    const { offsetTop, offsetHeight } = getBar(id) ?? {};
    return [offsetTop, offsetHeight];
  };
  expect(getPlace('half past nine')).toEqual([456, 48]);
  expect(getPlace('late')).toEqual([1104, 96]);
  expect(getPlace('early')).toEqual([0, 48]);
  const places = ['a', 'b', 'c'].map((id) => [getBar(id)?.style.insetInlineStart, getBar(id)?.style.width]);
  expect(places).toEqual([
    ['0%', '33%'],
    ['33%', '33%'],
    ['66%', '33%'],
  ]);
});

test.each([
  ['H:i', ['00:00', '09:00', '13:00'], /^\d\d:\d\d$/],
  ['h:iA', ['12 AM', '9 AM', '1 PM'], /^\d\d:\d\d[AP]M$/],
])('writes the hours of a day for users who write times as %s', async (timepref, hours, now) => {
  app.user.set({ preferences: { timepref } });
  await openDay([]);
  const labels = find('.timeline-grid__label').map((label) => label.textContent);
  expect([0, 9, 13].map((hour) => labels[hour])).toEqual(hours);
  expect(labels.at(-1)).toMatch(now);
});

test('loads no days for a user who may not see the calendar', async () => {
  app.user.set({ acl: { Calendar: { list: 'no' } } });
  await openCalendar();
  await expect.element(page.getByText('Access not authorized')).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(network.log.join()).not.toContain('getEvents');
});

test('an activity keeps the focus when its day is refreshed', async () => {
  await openDay([event('visit', 9, 10)]);
  getBar('visit')?.querySelector('button')?.focus();
  find('[aria-label=Refresh]')[0]?.click();
  await network.answer('getEvents', { data: [event('new', 8, 9), event('visit', 9, 11)] });
  expect(getBar('visit')?.offsetHeight).toBe(96);
  expect(getBar('visit')?.contains(document.activeElement)).toBe(true);
});

test('escapes texts and colors of the server, and copes with hundreds of activities', async () => {
  const many = Array.from({ length: 200 }, (_, index) => event(`e${index}`, 8 + (index % 20) / 4, 14));
  const title = '<img src=x onerror=alert(1)>';
  const odd = { title, timeline_event_template: '<p><b>Bring</b></p>bread', color: 'red; position: fixed' };
  await openDay([event('odd', 9, 11, odd), event('red', 9, 11, { color: '#a00' }), ...many]);
  expect(getBar('odd')?.textContent).toContain(title);
  expect(getBar('odd')?.textContent).toContain('Bring\n\nbread');
  const getStyle = (id: string) => getBar(id)?.querySelector('button')?.getAttribute('style');
  expect([getStyle('odd'), getStyle('red')]).toEqual([null, '--activity: #a00']);
  expect(find('.timeline .calendar-activity-bar')).toHaveLength(202);
});

test('shows the last of several days picked in a row, even if the others load later', async () => {
  await openDay([]);
  // The strip is rendered once it has a size.
  await expect.poll(() => find('button[aria-current]')).toHaveLength(1);
  const all = find('.calendar-week-scroller .snap-scroller__item');
  const sunday = all.indexOf(find('button[aria-current]')[0] ?? document.body) - today.day();
  const days = [...all.slice(sunday, sunday + 7), ...all.slice(sunday, sunday + 3)];
  for (const day of days) day.click();
  const requests = network.sent.filter(({ url }) => url.includes('getEvents'));
  expect(requests).toHaveLength(10);
  const last = dayjs(Number(days.at(-1)?.dataset.id));
  for (const [index, request] of [...requests.entries()].reverse()) {
    const start = last.hour(9).toISOString();
    await request.answer({ data: [{ id: `e${index}`, module: 'Calls', title: 'x', start, end: start }] });
  }
  expect(find('.timeline .calendar-activity-bar').map(({ dataset }) => dataset.id)).toEqual(['e9']);
  expect(find('.calendar-datepicker__footer')[0]?.textContent).toBe(last.format('dddd MMMM D, YYYY'));
});

test('the dates stay where they are for a user who comes back at once', async () => {
  await openDay([]);
  await expect.poll(() => find('button[aria-current]')).toHaveLength(1);
  const getPlace = () => find('.calendar-week-scroller .snap-scroller__container')[0]?.scrollLeft;
  const place = getPlace();
  expect(place).toBeGreaterThan(0);
  app.controller.navigate('Accounts');
  app.controller.goBack();
  expect(getPlace()).toBe(place);
});

test('tries again when the user returns after the server has failed', async () => {
  vi.spyOn(app.loginManager, 'getRestVersion').mockReturnValue('11_14');
  app.controller.navigate('Calendar');
  await network.answer('Calendar/calendars', {}, 503);
  await expect.poll(() => find('.calendar__retry')).toHaveLength(1);
  app.controller.navigate('Accounts');
  await openCalendar();
  await expect.poll(() => find('.calendar__retry, .calendar-toolbar')).toHaveLength(1);
  expect(find('.calendar__retry')).toEqual([]);
});

test('refreshes the agenda, and asks only once for a day that fails to load', async () => {
  await openCalendar();
  const getActivities = () => find('.calendar-list .calendar-activity-bar').map(({ dataset }) => dataset.id);
  await network.answer('getEvents', { data: [event('old', 9, 10)] });
  find('[aria-label=Refresh]')[0]?.click();
  await network.answer('getEvents', { data: [event('old', 9, 10), event('new', 10, 11)] });
  expect(getActivities()).toEqual(['old', 'new']);

  find('.calendar-toolbar__interval')[0]?.click();
  await expect.poll(() => find('.calendar-month-scroller [data-id]').length).toBeGreaterThan(0);
  find('.calendar-month-scroller [data-id]')[0]?.click();
  await network.answer('getEvents', {}, 500);
  expect(network.sent.filter(({ url }) => url.includes('getEvents'))).toEqual([]);
  expect(getActivities()).toEqual(['old', 'new']);
});

test.each(['agenda', 'day view'])('the next morning, the %s goes on to the new day', async (part) => {
  await openDay([]);
  if (part === 'agenda') {
    find('[data-action=list]')[0]?.click();
    await network.answer('getEvents', { data: [] });
  }
  const tomorrow = today.add(1, 'day');
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ['Date'], now: tomorrow.hour(7).valueOf() });
  app.events.trigger('network:changed');
  await network.answer('getEvents', { data: [] });
  if (part === 'agenda') find('[data-action=day]')[0]?.click();
  expect(find('.calendar-datepicker__footer')[0]?.textContent).toBe(tomorrow.format('dddd MMMM D, YYYY'));
});

test('after midnight, the button for today leads to the new day, which is marked', async () => {
  await openAgenda();
  const tomorrow = today.add(1, 'day');
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ['Date'], now: tomorrow.minute(1).valueOf() });
  await page.getByRole('button', { name: 'Today' }).click();
  await network.answer('getEvents', { data: [] });
  const marked = find('.calendar-list [aria-current]').map(({ textContent }) => textContent);
  expect(marked).toEqual([tomorrow.format('dddd, MMMM DD')]);
  // Screen readers go on there.
  await expect.element(page.getByRole('heading', { name: marked[0] })).toHaveFocus();
});

test('after a flight, shows today in the new time zone', async () => {
  await openDay([event('call', 9, 10)]);
  const getDay = () => find('.calendar-datepicker__footer')[0]?.textContent;
  const openToday = getDay();
  find('.calendar-week-scroller [data-id]').at(-1)?.click();
  await network.answer('getEvents', { data: [] });
  expect(getDay()).not.toBe(openToday);
  const options = { ...Intl.DateTimeFormat().resolvedOptions(), timeZone: 'Pacific/Apia' };
  const flight = vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValue(options);
  onTestFinished(() => flight.mockRestore());
  app.events.trigger('network:changed');
  await network.answer('getEvents', { data: [event('call', 9, 10)] });
  expect(getDay()).toBe(openToday);
  expect(find('.calendar-week-scroller [aria-pressed=true]')).toHaveLength(1);
  expect(getBar('call')).toBeDefined();
});

test('shows the activities below the visible ones, too, even if the browser is never idle', async () => {
  const { requestIdleCallback } = window;
  onTestFinished(() => void Object.assign(window, { requestIdleCallback }));
  window.requestIdleCallback = (callback, { timeout } = {}) =>
    timeout ? window.setTimeout(callback, timeout) : 0;
  await openCalendar();
  await network.answer('getEvents', { data: [...createMany('today', 9), event('tomorrow', 33, 34)] });
  const first = find('.calendar-list .calendar-activity-bar')[0];
  await expect.poll(() => find('.calendar-list .calendar-activity-bar')).toHaveLength(31);
  // The user may already be touching it.
  expect(first?.isConnected).toBe(true);
});

test('an agenda that the user leaves before all of it is drawn keeps its place', async () => {
  await openCalendar();
  const long = { title: 'long name '.repeat(20) };
  const data = [...createMany('today', 9, long), ...createMany('tomorrow', 33, long)];
  await network.answer('getEvents', { data });
  const getTomorrow = () => find(`.items > [data-id="${today.add(1, 'day').valueOf()}"]`)[0];
  getTomorrow()?.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
  getTomorrow()?.scrollIntoView();
  const top = getTomorrow()?.getBoundingClientRect().top;
  app.controller.navigate('Accounts');
  await new Promise((resolve) => setTimeout(resolve, 500));
  app.controller.navigate('Calendar');
  expect(getTomorrow()?.getBoundingClientRect().top).toBe(top);
});

test('what the user sees stays in place while a day above is drawn', async () => {
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ['Date'], now: today.date(15).hour(7).valueOf() });
  await openCalendar();
  const long = { title: 'long name '.repeat(20), timeline_event_template: 'Bring bread' };
  const data = [14, 15].flatMap((date) =>
    Array.from({ length: 8 }, (_, index) => {
      const hour = 24 * (date - today.date()) + 9;
      return event(`${date}-${index}`, hour, hour + 1, long);
    }),
  );
  await network.answer('getEvents', { data });
  const activity = find('[data-id="15-0"]')[0];
  activity?.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
  activity?.closest('.scroll')?.scrollBy(0, -200);
  const getTop = () => activity?.getBoundingClientRect().top;
  const top = Number(getTop());
  await expect.poll(() => find('.calendar-list .calendar-activity-bar')).toHaveLength(16);
  expect(getTop()).toBeCloseTo(top, 0);
});

test('when the phone is turned, the agenda stays at its day', async () => {
  await openCalendar();
  const long = { title: 'long name '.repeat(3) };
  const data = [...createMany('today', 9, long), ...createMany('tomorrow', 33, long)];
  await network.answer('getEvents', { data });
  await expect.poll(() => find('.calendar-list .calendar-activity-bar')).toHaveLength(60);
  const tomorrow = find(`.items > [data-id="${today.add(1, 'day').valueOf()}"]`)[0];
  tomorrow?.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
  tomorrow?.scrollIntoView();
  const getTop = () => Math.round(Number(tomorrow?.getBoundingClientRect().top));
  const top = getTop();
  // The toolbar follows a moment later.
  await new Promise((resolve) => setTimeout(resolve, 200));
  for (const list of find('.calendar-list')) list.style.width = '250px';
  await expect.poll(getTop).toBe(top);
});

test('shows the day that was picked last, even if the user touches the list while it loads', async () => {
  await openAgenda();
  find('.calendar-toolbar__interval')[0]?.click();
  const pick = async (day: dayjs.Dayjs) => {
    const selector = `.calendar-month-scroller [data-id="${day.valueOf()}"]`;
    await expect.poll(() => find(selector)).toHaveLength(1);
    find(selector)[0]?.click();
    find('.calendar-list .items')[0]?.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
    await new Promise((resolve) => setTimeout(resolve));
  };
  const getDistance = (day: dayjs.Dayjs) => {
    const item = find(`.calendar-list [data-id="${day.valueOf()}"]`)[0];
    const list = item?.closest('.scroll')?.getBoundingClientRect();
    return Number(item?.getBoundingClientRect().top) - Number(list?.top);
  };
  // This month is loaded as well, with the day that was at the top.
  const lastMonth = today.date(0);
  await pick(lastMonth);
  await network.answer('getEvents', { data: [] });
  expect(getDistance(lastMonth)).toBeCloseTo(0, 0);

  await pick(today.subtract(2, 'month').date(10));
  await pick(lastMonth);
  await network.answer('getEvents', { data: [] });
  expect(getDistance(lastMonth)).toBeCloseTo(0, 0);
});

test('the agenda and its month stay together if the user refreshes while a picked day loads, or it cannot be loaded', async () => {
  await openAgenda();
  const getMonths = () => {
    const list = find('.calendar-list .scroll')[0]?.getBoundingClientRect().top ?? 0;
    const top = find('.calendar-list .list-item').find(
      (item) => item.getBoundingClientRect().bottom > list + 1,
    );
    const month = dayjs(Number(top?.dataset.id)).format('MMMM YYYY');
    return [find('.calendar-toolbar__interval')[0]?.textContent.trim(), month];
  };
  const pick = async (day: dayjs.Dayjs) => {
    const selector = `.calendar-month-scroller [data-id="${day.valueOf()}"]`;
    await expect.poll(() => find(selector)).toHaveLength(1);
    find(selector)[0]?.click();
  };
  find('.calendar-toolbar__interval')[0]?.click();
  await pick(today.date(0));
  for (let times = 0; times < 2; times += 1) {
    find('[aria-label=Refresh]')[0]?.click();
    await new Promise((resolve) => setTimeout(resolve));
  }
  await network.answer('getEvents', { data: [] });
  const lastMonth = today.date(0).format('MMMM YYYY');
  expect(getMonths()).toEqual([lastMonth, lastMonth]);

  // Without the canceled ones.
  network.sent.length = 0;
  await pick(today.subtract(2, 'month').date(10));
  await network.answer('getEvents', {}, 500);
  await expect.poll(getMonths).toEqual([lastMonth, lastMonth]);
});

test('a refresh keeps the visible activities and the focus while the user is in the middle of a long day', async () => {
  await openCalendar();
  const data = createMany('e', 9);
  await network.answer('getEvents', { data });
  await expect.poll(() => find('.calendar-list .calendar-activity-bar')).toHaveLength(30);
  const getBottom = () => find('[data-id=e29]')[0]?.getBoundingClientRect().bottom;
  for (const id of ['e0', 'e29']) find(`[data-id=${id}]`)[0]?.focus();
  find('[data-id=e29]')[0]?.dispatchEvent(new WheelEvent('wheel', { bubbles: true }));
  find('[data-id=e29]')[0]?.scrollIntoView({ block: 'end' });
  const bottom = getBottom();
  find('[aria-label=Refresh]')[0]?.click();
  await network.answer('getEvents', { data: [...data, event('new', 22, 23)] });
  expect(getBottom()).toBe(bottom);
  expect(document.activeElement).toBe(find('[data-id=e29]')[0]);
});

test('does not load when the user has left it', async () => {
  await openAgenda();
  app.events.trigger('offline:tx:delete', { txOptions: { txId: 't1' } });
  app.controller.navigate('Accounts');
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(network.sent.filter(({ url }) => url.includes('getEvents'))).toEqual([]);
});

test('the date picker also marks the days that were loaded before it opened', async () => {
  await openCalendar();
  await network.answer('getEvents', { data: [event('visit', 9, 10)] });
  find('.calendar-toolbar [aria-expanded]')[0]?.click();
  await expect
    .poll(() => find('.has_events').map(({ dataset }) => dataset.id))
    .toEqual([`${today.valueOf()}`]);
});

test('above a single day, the date picker marks all busy days that it shows', async () => {
  const [first, last] = [today.startOf('month'), today.endOf('month')];
  const getHour = (day: dayjs.Dayjs) => day.startOf('day').diff(today, 'hour') + 9;
  const events = [first, last].map((day, index) => event(`e${index}`, getHour(day), getHour(day) + 1));
  await openDay([event('visit', 9, 10)]);
  const getMarked = () => find('.calendar-month-scroller .has_events').map(({ dataset }) => dataset.id);
  find('.calendar-toolbar__interval')[0]?.click();
  const { body, answer } = await network.next('getEvents');
  expect(JSON.parse(String(body))).toMatchObject({
    startDate: first.toISOString(),
    endDate: last.toISOString(),
  });
  await answer({ data: events });
  const days = [first, last].map((day) => String(day.startOf('day').valueOf()));
  await expect.poll(getMarked).toEqual(days);
  // A day that has been loaded is shown at once.
  find(`.calendar-month-scroller [data-id="${days[1]}"]`)[0]?.click();
  expect(find('.timeline .calendar-activity-bar').map(({ dataset }) => dataset.id)).toEqual(['e1']);
  await network.answer('getEvents', { data: events.slice(0, 1) });
  await expect.poll(getMarked).toEqual(days.slice(0, 1));
});

test('uses the search box of an extension', async () => {
  class Finder extends SearchBoxView {
    override className = 'finder';
  }
  app.componentRegistry.registerComponent({ baseType: 'search-box', cmp: Finder });
  await openAgenda();
  expect(find('.calendar .finder')).toHaveLength(1);
});

test.each([
  ['agenda', openAgenda, '.calendar__notice'],
  ['day', () => openDay([]), '.calendar-day__notice'],
])('the %s says that a search has found nothing, until the search is cleared', async (_part, open, place) => {
  await open();
  const input = find('.calendar .search-query')[0] as HTMLInputElement;
  for (const [text, notice] of [
    ['oven', 'Nothing found for “oven”'],
    ['', ''],
  ]) {
    input.value = String(text);
    input.dispatchEvent(new Event('input', { bubbles: true }));
    await network.answer('getEvents', { data: [event('visit', 9, 10)] });
    await expect.poll(() => find(place)[0]?.textContent).toBe(notice);
  }
});

test('keyboards get from the toolbar through one week to the day, and keep their place in the agenda', async () => {
  await openDay([event('visit', 9, 10)]);
  const getFocus = () => (document.activeElement as HTMLElement).dataset;
  expect(getFocus().action).toBe('list');
  find('[data-action=add]')[0]?.focus();
  await userEvent.keyboard('{Tab}'.repeat(9));
  expect(getFocus().id).toBe('visit');

  find('[data-action=list]')[0]?.click();
  await network.answer('getEvents', { data: [event('visit', 9, 10)] });
  find('.calendar-list [data-id=visit]')[0]?.focus();
  app.events.trigger('network:changed');
  await network.answer('getEvents', { data: [event('visit', 9, 10)] });
  expect(getFocus().id).toBe('visit');
});

test('Tab enters the agenda at the visible day, and leads back to what comes before it', async () => {
  await openCalendar();
  await network.answer('getEvents', { data: [event('visit', 9, 10)] });
  await expect.poll(() => find('.calendar-list .calendar-activity-bar')).toHaveLength(1);
  find('[data-action=add]')[0]?.focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.textContent).toContain('visit');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(document.activeElement?.textContent).toContain('Show more');
});

test.each([
  [
    'clears a search',
    async () => {
      const input = find('.calendar .search-query')[0] as HTMLInputElement;
      for (const text of ['oven', '']) {
        input.value = text;
        input.dispatchEvent(new Event('input', { bubbles: true }));
        const count = network.sent.length;
        await expect.poll(() => network.sent.length).toBeGreaterThan(count);
      }
    },
  ],
  [
    'scrolls the agenda',
    () => {
      const list = find('.calendar-list .items')[0];
      for (const type of ['wheel', 'scroll', 'scroll'])
        list?.dispatchEvent(new Event(type, { bubbles: true }));
    },
  ],
])('shows the previous top day in the day view after the user %s', async (_what, act) => {
  await openCalendar();
  await network.answer('getEvents', { data: [event('tomorrow', 33, 34)] });
  await act();
  find('[data-action=day]')[0]?.click();
  const getDay = () => find('.calendar-datepicker__footer')[0]?.textContent;
  const day = getDay();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([day, getDay()]).toEqual([today.format('dddd MMMM D, YYYY'), day]);
});

test('keeps loaded days without a connection, and says that other days need one', async () => {
  app.offlineEnabled = true;
  app.tarvo.stores.dashlets = createStoredBucket();
  await openCalendar();
  await network.answer('getEvents', { data: [event('visit', 33, 34)] });
  const connect = (type: 'none' | 'wifi') => {
    app.network.type = type;
    app.events.trigger('network:changed');
  };
  connect('none');
  expect(find('.calendar__offline:not(.hide)')).toHaveLength(1);
  const [date_start, date_end] = [10, 11].map((hour) => today.hour(hour).toISOString());
  const values = { id: 'new', name: 'New call', date_start, date_end, assigned_user_id: app.user.id };
  const call = app.data.createBean('Calls', values);
  for (const [method, count] of [
    ['create', 1],
    ['delete', 0],
  ] as const) {
    app.data.trigger('data:sync:success', method, call, {}, {});
    find('[aria-label=Refresh]')[0]?.click();
    await expect.poll(() => find('.calendar-list [data-id=new]')).toHaveLength(count);
  }

  // Simulates a restart of the app. The user changes a call before they open the calendar.
  app.calendarDataProvider?.reset();
  const visit = app.data.createBean('Calls', { id: 'visit', name: 'Tour' });
  app.data.trigger('data:sync:success', 'update', visit, {}, {});
  app.controller.navigate('Accounts');
  app.controller.clean({ disposeAll: true });
  app.controller.navigate('Calendar');
  await expect.poll(() => find('.calendar-list [data-id=visit]')[0]?.textContent).toContain('Tour');
  expect(find('.calendar__offline:not(.hide)')).toHaveLength(1);
  expect(find('.calendar-list__unknown')).toHaveLength(0);
  find('.show-more-top-btn')[0]?.click();
  await expect.poll(() => find('.calendar-list__unknown').length).toBeGreaterThan(20);

  connect('wifi');
  for (const calendars of [[own], []]) await network.answer('Calendar/calendars', { calendars });
  await network.answer('getEvents', { data: [event('lunch', 12, 13)] });
  await expect.poll(() => find('.calendar-list [data-id=lunch]')).toHaveLength(1);
  expect(
    find('.calendar__offline:not(.hide), .calendar-list__unknown, .calendar-list [data-id=visit]'),
  ).toEqual([]);

  app.events.trigger('offline:tx:delete', { txOptions: { txId: 't1' } });
  await network.answer('getEvents', { data: [event('sent', 14, 15)] });
  await expect.poll(() => find('.calendar-list [data-id=sent]')).toHaveLength(1);
});

test.each([
  [true, 1],
  [false, 0],
])(
  'without a connection, a new call is in the calendar if that is switched on: %s',
  async (selected, count) => {
    await openCalendar({ ...own, selected });
    await network.answer('getEvents', { data: [event('visit', 9, 10)] });
    app.network.type = 'none';
    const values = { id: 'new', date_start: today.hour(11).toISOString(), assigned_user_id: app.user.id };
    app.data.trigger('data:sync:success', 'create', app.data.createBean('Calls', values), {}, {});
    const visit = app.data.createBean('Calls', { id: 'visit', name: 'Tour' });
    app.data.trigger('data:sync:success', 'update', visit, {}, {});
    find('[aria-label=Refresh]')[0]?.click();
    await expect.poll(() => find('.calendar-list [data-id=visit]')[0]?.textContent).toContain('Tour');
    expect(find('.calendar-list [data-id=new]')).toHaveLength(count);
  },
);

test('shows activities as the user has left them, until the server has that or the user undoes it', async () => {
  await openCalendar();
  const stored = new Map<string, object>();
  let isSent = false;
  const list = async () =>
    [...(isSent ? [] : stored.keys())].map((id) => ({ _tx_bean_module: 'Calls', _tx_bean_id: id }));
  const readRecordsByIds = async (_module: string, ids: string[]) =>
    ids.flatMap((id) => stored.get(id) ?? []);
  Object.assign(app, { offline: { layers: { storage: { log: { list }, records: { readRecordsByIds } } } } });
  onTestFinished(() => void Object.assign(app, { offline: undefined }));
  const getNames = () => find('.calendar-list .calendar-activity-bar').map(({ dataset }) => dataset.id);
  const refresh = () => find('[aria-label=Refresh]')[0]?.click();
  const change = (id: string, hour: number, more?: object) => {
    const values = {
      id,
      name: id,
      date_start: today.hour(hour).toISOString(),
      assigned_user_id: app.user.id,
    };
    stored.set(id, { ...values, ...more });
    app.data.trigger('data:sync:success', 'update', app.data.createBean('Calls', values), {}, {});
  };
  change('new', 8);
  change('moved', 7);
  change('deleted', 11, { _deleted: 1 });
  const data = ['moved', 'deleted', 'other'].map((id) => event(id, 9, 10));
  await network.answer('getEvents', { data });
  await expect.poll(getNames).toEqual(['moved', 'new', 'other']);

  app.network.type = 'none';
  refresh();
  await expect.poll(getNames).toEqual(['moved', 'new', 'other']);
  stored.clear();
  refresh();
  await expect.poll(getNames).toEqual(['moved', 'deleted', 'other']);

  change('new', 8);
  const [tx] = await list();
  isSent = true;
  app.events.trigger('offline:tx:success', { tx: tx as LogRow });
  refresh();
  await expect.poll(getNames).toEqual(['new', 'moved', 'deleted', 'other']);

  // The user opens a record that a colleague has moved, one that is gone, and one that only others may see now.
  stored.set('other', { id: 'other', date_start: today.hour(7).toISOString() });
  app.events.trigger('offline:data:updated', { action: 'update', module: 'Calls', id: 'other' });
  app.events.trigger('offline:data:updated', { action: 'delete', module: 'Calls', id: 'moved', status: 404 });
  app.events.trigger('offline:data:updated', {
    action: 'delete',
    module: 'Calls',
    id: 'deleted',
    status: 403,
  });
  refresh();
  await expect.poll(getNames).toEqual(['other', 'new']);
});

test('an activity that changes in a list keeps the times that the list does not know', async () => {
  await openCalendar({ ...own, end_field: 'date_end' });
  await network.answer('getEvents', { data: [event('visit', 9, 11)] });
  app.network.type = 'none';
  const visit = app.data.createBean('Calls', {
    id: 'visit',
    name: 'Tour',
    date_end: today.hour(12).toISOString(),
  });
  app.data.trigger('data:sync:success', 'update', visit, {}, {});
  find('[aria-label=Refresh]')[0]?.click();
  const getText = () => find('.calendar-list [data-id=visit]')[0]?.textContent;
  await expect.poll(getText).toMatch(/09:00.*3 Hrs.*Tour/s);
});

test.each([
  ['a series has changed', changeSeries],
  ['the user has chosen other calendars', () => app.calendarDataProvider?.applyChoice()],
])(
  'after %s, days are unknown without a connection until the calendar has shown them again',
  async (_what, change) => {
    await openCalendar();
    await network.answer('getEvents', { data: [event('former', 33, 34)] });
    const refreshOffline = () => {
      app.network.type = 'none';
      find('[aria-label=Refresh]')[0]?.click();
    };
    change();
    refreshOffline();
    await expect.poll(() => find('.calendar-list__unknown').length).toBeGreaterThan(0);
    expect(find('.calendar-list [data-id=former]')).toHaveLength(0);
    app.network.type = 'wifi';
    app.events.trigger('network:changed');
    await network.answer('getEvents', { data: [event('new', 35, 36)] });
    refreshOffline();
    await expect.poll(() => find('.calendar-list [data-id=new]')).toHaveLength(1);
    expect(find('.calendar-list__unknown')).toHaveLength(0);
  },
);

function changeSeries(): void {
  const values = { id: 'first', date_start: today.hour(11).toISOString(), repeat_type: 'Daily' };
  const first = app.data.createBean('Calls', values);
  app.data.trigger('data:sync:success', 'update', first, { params: { all_recurrences: true } }, {});
}

test('loads each module separately from an older server, and says which one is missing', async () => {
  vi.spyOn(app.loginManager, 'getRestVersion').mockReturnValue('11_13');
  app.settingsStore.setSetting({ store: 'calendar', name: 'module:Tasks', value: false });
  app.controller.navigate('Calendar');
  const { body, answer } = await network.next('bulk');
  expect(JSON.parse(String(body)).requests).toHaveLength(2);
  const call = { id: 'x', name: 'Ask', date_start: today.hour(9).toISOString() };
  await answer([
    { status: 200, contents: { records: [call] } },
    { status: 500, contents: {} },
  ]);
  expect(find('.calendar-list [data-id=x]')).toHaveLength(1);
  expect(find('#alerts')[0]?.textContent).toContain('Meetings');
});

test('a deal that is added to a calendar of deals closes on the visible day', async () => {
  await openCalendar({ ...own, module: 'Opportunities', start_field: 'date_closed' });
  await network.answer('getEvents', { data: [] });
  const navigate = vi.spyOn(app.controller, 'navigate').mockReturnValue();
  find('[data-action=add]')[0]?.click();
  await page.getByRole('button', { name: 'Add Opportunity' }).click();
  const data = { defaultFieldsValues: { date_closed: today.format('YYYY-MM-DD') } };
  expect(navigate).toHaveBeenCalledWith(expect.objectContaining({ data }));
});

test('keeps a calendar switched off when another one is added', async () => {
  const [lin, max] = ['lin', 'max'].map((userId) => ({ ...own, userId, userName: userId }));
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await openCalendar();
  await network.answer('getEvents', { data: [] });
  await press('Calendar Settings');
  // One response for the user's own calendars, one for those of others.
  for (const calendars of [[lin], [lin]]) await network.answer('Calendar/calendars', { calendars });
  await press('Add Calendar');
  await network.answer('usersAndTeams', {}, 0);
  await press('Try again');
  await network.answer('usersAndTeams', { records: [{ id: 't1', _module: 'Teams', name: 'Service' }] });
  await press('Filter: All Modules');
  await press('Users');
  await network.answer('module_list=Users', { records: [{ id: 'max', _module: 'Users', name: 'Max' }] });
  for (const [missing, choose] of [
    ['Please select a User or Team', () => press('Max')],
    [
      'Please select a calendar',
      async () => {
        await press('Search and select Calendar');
        await network.answer('/Calendar?', { records: [{ id: 'c1', name: 'Calls' }] });
        await press('Calls');
        await expect.element(page.getByText('Calls is selected')).toBeVisible();
      },
    ],
  ] as const) {
    await press('Save');
    await expect.element(page.getByText(missing)).toBeVisible();
    await choose();
  }
  await press('Save');
  await network.next('Calendar/calendars');
  await press('lin Calls');
  for (let load = 0; load < 2; load++) {
    await network.answer('Calendar/calendars', { calendars: [lin, max] });
  }
  await press('Save');
  const { userCalendars } = app.settingsStore.getCachedItem('calendar');
  expect(userCalendars?.other_calendars.map(({ userId, selected }) => [userId, selected])).toEqual([
    ['lin', false],
    ['max', true],
  ]);
});

test('ignores responses that arrive after the user has signed out', async () => {
  vi.spyOn(app.loginManager, 'getRestVersion').mockReturnValue('11_14');
  app.controller.navigate('Calendar');
  const request = await network.next('Calendar/calendars');
  app.calendarDataProvider?.reset();
  await request.answer({ calendars: [own] });
  expect(app.settingsStore.getCachedItem('calendar')).toEqual({});
  expect(app.calendarDataProvider?.isInitialized).toBe(false);
});
