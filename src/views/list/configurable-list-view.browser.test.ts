/*
 * Runs a list that is configured by parameters in a real page, and checks what it asks the server
 * for and what it then shows. A test opens the list, waits until the expected number of requests
 * has been sent, answers or fails the last one, and looks at the next request or the elements. The
 * order matters, because lastRequest changes as soon as the list asks for something else.
 */
import '../../styles';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { LiveRelativeDates } from '../../framework/components/live-relative-dates';
import { compile } from '../../framework/components/test-app';
import { createDateHelper } from '../../framework/format/date-helper';
import { relationshipUtils } from '../../framework/records/relations/relationships';
import { lastRequest, requests } from '../../framework/records/test-app';
import { type ConfigurableListParams, ConfigurableListView } from './configurable-list-view';
import { answerPage, makeAccounts, setUpLists } from './test-list';

const BASIC = [
  { id: 'assigned_to_me', filter_definition: [{ $owner: '' }] },
  { id: 'new', filter_definition: [{ status: 'New' }] },
];

let list: ConfigurableListView;

beforeEach(() => {
  setUpLists();
  Object.assign(app, {
    liveRelativeDates: new LiveRelativeDates(),
    relationshipUtils,
    subpanelUtils: { getSubpanel: () => ({ unlinkable: true }) },
  });
  // The filters must be in place before a list is created, since it chooses its filter while it
  // initializes.
  Object.assign(app.metadata.getModules().Accounts ?? {}, {
    filters: { basic: { meta: { filters: BASIC } } },
  });
});
afterEach(() => {
  vi.useRealTimers();
  list.dispose();
});

/** Opens a list of accounts with the default layout and starts loading it. */
function open(listParams: ConfigurableListParams = {}): Promise<void> {
  list = app.view.createView({
    name: ConfigurableListView,
    listParams: { module: 'Accounts', ...listParams },
    isConfigurableListEnabled: false,
  });
  document.body.innerHTML = '<div id="dashlet" style="height: 600px; position: relative"></div>';
  // The list has to be in the document before anything is checked, as checkVisibility is false for
  // detached elements.
  document.querySelector('#dashlet')?.append(list.el);
  list.render();
  return list.loadData();
}

/**
 * Polls because a list with a saved filter asks for its records only after the promise for the
 * filter has settled.
 */
const waitForRequests = (count: number) => expect.poll(() => requests.length).toBe(count);
const isShown = (selector: string) => list.$(selector).get(0)?.checkVisibility();

test('shows its configured fields, as many as fit', async () => {
  // The metadata has no field "gone", so it is dropped without leaving a gap. Status is requested
  // but not displayed, as it is only an additional field to load.
  open({ display_columns: ['name', 'gone', 'employees', 'city'], fields: ['status'], limit: 5 });
  await waitForRequests(1);
  const { fields, ...params } = lastRequest().params ?? {};
  expect(params).toMatchObject({ view: 'list', max_num: 5 });
  expect(String(fields).split(',')).toEqual(expect.arrayContaining(['name', 'employees', 'status']));
  answerPage(makeAccounts(1));
  expect(
    list
      .$('.list-item__title, .list-item__value')
      .get()
      .map((each) => each.textContent),
  ).toEqual(['Account 0', '1,200']);
});

// Without parameters, the list looks for the module's filter "assigned_to_me". Contacts has none,
// and as no filter_id was given, nothing is looked up on the server and the request has no
// conditions.
test.each<[what: string, ConfigurableListParams, filter: unknown]>([
  ['the records of the user', {}, [{ $owner: '' }]],
  ['the matches of a module filter', { filter_id: 'new' }, [{ status: 'New' }]],
  ['the matches of given conditions', { filter: [{ city: 'Porto' }] }, [{ city: 'Porto' }]],
  ['the matches of a filter', { filter: { filter_definition: [{ city: 'Faro' }] } }, [{ city: 'Faro' }]],
  ['all records of a module without owners', { module: 'Contacts' }, undefined],
])('lists %s', async (_what, listParams, filter) => {
  open(listParams);
  await waitForRequests(1);
  expect(lastRequest().params?.filter).toEqual(filter);
});

describe('a filter that the user has saved', () => {
  const answerFilter = (city: string) => lastRequest().answer({ id: 'f1', filter_definition: [{ city }] });

  test('is loaded once for several loads at the same time', async () => {
    open({ filter_id: 'f1' });
    // The first load is still waiting for the filter, so this one joins its request instead of
    // sending another.
    list.loadData({ forceFetch: true });
    expect(requests.map(({ line }) => line)).toEqual(['read Filters/f1']);
    answerFilter('Porto');
    await waitForRequests(2);
    expect(lastRequest()).toMatchObject({ line: 'read Accounts', params: { filter: [{ city: 'Porto' }] } });
  });

  test('applies as it is now each time that the list is refreshed, and after a change in the app', async () => {
    open({ filter_id: 'f1' });
    answerFilter('Porto');
    await waitForRequests(2);
    answerPage(makeAccounts(1));
    const change = (id?: string) => app.events.trigger('app:filters:changed', id);
    // The id belongs to another filter, so this must not cause a request.
    change('f2');
    for (const refresh of [() => list.loadData({ forceFetch: true }), () => change('f1')]) {
      const count = requests.length;
      refresh();
      answerFilter(`City ${count}`);
      await waitForRequests(count + 2);
      expect(lastRequest().params?.filter).toEqual([{ city: `City ${count}` }]);
      answerPage(makeAccounts(1));
    }
    // Without a connection, the conditions stay.
    list.loadData({ forceFetch: true });
    lastRequest().fail(0);
    // The first load and both passes of the loop take two requests each, which makes 6. The failed
    // filter request is the seventh and the one for the records the eighth. The second pass began
    // with 4 requests, hence "City 4".
    await waitForRequests(8);
    expect(lastRequest().params?.filter).toEqual([{ city: 'City 4' }]);
    answerPage(makeAccounts(1));
    // Without an id, the listener assumes that its own filter is meant and reads it again. That is
    // the ninth request, and none for records may follow.
    change();
    lastRequest().fail(404, { error: 'not_found' });
    await expect.poll(() => isShown('.list-error')).toBe(true);
    expect([requests.length, list.collection.length]).toEqual([9, 0]);
  });

  test('keeps the list empty while it can not be loaded, however often the user tries', async () => {
    for (const load of [() => open({ filter_id: 'f1' }), () => list.loadData({ forceFetch: true })]) {
      const loading = load();
      // The request has to fail before the promise is awaited, because the load waits for the
      // filter. The pending request is forgotten when it ends, so the next try asks again.
      lastRequest().fail(404);
      await loading;
      expect(isShown('.list-error')).toBe(true);
    }
    expect(requests.length).toBe(2);
    list.$('.list-error__retry').trigger('click');
    lastRequest().answer({ id: 'f1', filter_definition: [{ city: 'Porto' }] });
    await waitForRequests(4);
    expect(lastRequest().params?.filter).toEqual([{ city: 'Porto' }]);
  });
});

test('lists the related records of a link', async () => {
  open({ module: 'Contacts', link: 'contacts', parentModel: app.data.createBean('Accounts', { id: 'a1' }) });
  await waitForRequests(1);
  expect(lastRequest().line).toBe('read Accounts/a1/link/contacts');
});

test('lists nothing, and says why, when the record has no such link', async () => {
  const parentModel = app.data.createBean('Accounts', { id: 'a1' });
  // Can be awaited without an answer from the server: the list supplies an empty page itself, also
  // for the forced load below.
  await open({ module: 'Contacts', link: 'friends', parentModel });
  await list.loadData({ forceFetch: true });
  expect(list.$el.text()).toContain('LBL_MOBILE_LINK_LOST');
  expect(requests).toEqual([]);
});

test('opens the record when an item is tapped, but not when a link in it is tapped or taps are turned off', async () => {
  app.template.add('item', compile('<article class="list-item" data-id="{{itemId}}"><a>More</a></article>'));
  open({ listItemTpl: 'item' });
  await waitForRequests(1);
  answerPage(makeAccounts(1));
  list.$('.list-item a').trigger('click');
  expect(app.controller.navigate).not.toHaveBeenCalled();
  list.$('.list-item').trigger('click');
  // The flag is read at each tap, so it also works for items that are already displayed.
  list.disableItemClick = true;
  list.$('.list-item').trigger('click');
  expect(app.controller.navigate).toHaveBeenCalledOnce();
});

test('shows how long ago something happened, and updates the text without loading', async () => {
  vi.useFakeTimers({ now: new Date('2026-03-05T10:30:00'), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  Object.assign(app, { date: createDateHelper() });
  const item =
    '<article class="list-item" data-id="{{itemId}}">{{relativeTime model.attributes.date_modified}}</article>';
  app.template.add('item', compile(item));
  open({ listItemTpl: 'item' });
  await expect.poll(() => requests.length).toBeTruthy();
  answerPage(makeAccounts(1));
  const getText = () => list.$('time').text();
  expect(getText()).toBe('5 minutes ago');
  vi.advanceTimersByTime(60_000);
  expect(getText()).toBe('6 minutes ago');
  // The clock is at 10:31 by now. One minute later it is 10:32, three minutes after the new date,
  // which shows that the list also follows the text of a changed record.
  list.collection.at(0)?.set({ date_modified: '2026-03-05T10:29:00' });
  vi.advanceTimersByTime(60_000);
  expect(getText()).toBe('3 minutes ago');
  list.loadData({ forceFetch: true });
  await expect.poll(() => requests.length).toBeGreaterThan(1);
  // The list lets go of its dates when a load starts. The clock moves on to 10:34, but the text
  // stays at 3 minutes instead of becoming 5.
  vi.advanceTimersByTime(120_000);
  expect(getText()).toBe('3 minutes ago');
});
