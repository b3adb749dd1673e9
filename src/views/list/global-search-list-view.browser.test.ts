/*
 * Runs the global search screen in a real page against a fake server, whose requests pile up in
 * `requests` until a test answers or fails them. Most tests call `open()`, which waits for the
 * first request, then type, choose a filter or press a tag, and check the next request or the
 * visible rows. The screen holds two lists, and its `context` follows the visible one, so many
 * checks are about which list asked. Settings that are read while the screen is built must be
 * changed before `open()`. The clean-up after each test disposes the shared `screen`.
 */
import '../../styles';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createBucket } from '../../app/stores/test-bucket';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { lastRequest, requests } from '../../framework/records/test-app';
import { GlobalSearchListView } from './global-search-list-view';
import { answerFromDevice, answerPage, setUpLists } from './test-list';

const SEEN = [{ id: 'a1', _module: 'Accounts', name: 'Seen lately' }];
/**
 * Between them, the records cover the forms of a highlight: c1 has one as an array and one as a
 * string with markup, c2 has none, and c3 matches in its name only.
 */
const FOUND = [
  {
    id: 'c1',
    _module: 'Contacts',
    name: 'Ana Harper',
    _search: {
      highlighted: {
        name: { text: ['<strong>Har</strong>per, Ana'], label: 'LBL_NAME', module: 'Contacts' },
        city: { text: '<img src=x> <strong>Har</strong>wich &amp; more', label: 'City', module: 'Contacts' },
      },
    },
  },
  { id: 'c2', _module: 'Contacts', name: '<img src=x> Harris', _search: { highlighted: {} } },
  {
    id: 'c3',
    _module: 'Contacts',
    name: 'Harman',
    _search: {
      highlighted: { name: { text: '<strong>Har</strong>man', label: 'LBL_NAME', module: 'Contacts' } },
    },
  },
];

let screen: GlobalSearchListView;
let previousRoot: string;

beforeEach(() => {
  setUpLists();
  const { Accounts, Contacts } = app.metadata.getModules();
  Object.assign(Accounts ?? {}, { globalSearchEnabled: true });
  Object.assign(Contacts ?? {}, { globalSearchEnabled: true });
  Object.assign(Contacts?.fields ?? {}, { email: { name: 'email', type: 'email' } });
  Object.assign(app.config, {
    fetchLimit: { recents: 20 },
    modules: { ...app.config.modules, nonRecentsModules: [] },
  });
  app.config.ui.searchDelay = 30;
  // `getPrevStep` reads this variable at each call, so a test can change it while the screen is
  // open. The reset keeps a value from leaking into the next test.
  previousRoot = '';
  Object.assign(app, {
    navigation: {
      history: {
        getCurrentUrl: () => '#Search',
        getPrevStep: () => ({ screenOptions: { root: previousRoot } }),
      },
    },
    supportedFeatures: { recents: true, filters: true },
    tarvo: { ...app.tarvo, stores: { filters: createBucket() } },
  });
  Object.assign(app.controller, { getScreenContext: () => ({}) });
  Object.assign(app.lang, { getModuleName: (module: string) => module });
});
// One test disposes the screen itself, so this can be the second call for the same screen.
afterEach(() => screen.dispose());

/**
 * The screen is in the document before it renders, and `onAfterShow` picks the visible list before
 * `loadData` asks for its records. On return the first request is waiting, so a test can answer it
 * at once.
 */
async function open(): Promise<void> {
  const context = new Context({ module: 'Search', mixed: true }).prepare();
  screen = app.view.createView({ name: GlobalSearchListView, module: 'Search', context });
  document.body.innerHTML = '<div id="content" style="height: 600px; position: relative"></div>';
  document.querySelector('#content')?.append(screen.el);
  screen.render();
  screen.onAfterShow();
  screen.loadData();
  await waitForRequest(1);
}

/**
 * The count includes the request of `open()`, so the first request after it makes 2.
 */
const waitForRequest = (count: number) => expect.poll(() => requests.length).toBe(count);
/**
 * Skips the container of the hidden list, so rows of the two lists never mix. It reads the HTML
 * rather than the text, because the tests check that markup in names is escaped.
 */
const getRows = () =>
  screen
    .$('.view__list-ptr-container:not(.hide) :is(.list-item__title > bdi, .item-name, .search-result)')
    .get()
    .map((row) => row.innerHTML);
/**
 * The filter has to be active before `filterChanged`, since the screen reads the active filter to
 * decide which list to show.
 */
const choose = (id: string) => {
  screen.filterBar?.setActiveFilter(screen.filterBar.getFilter(id));
  screen.filterChanged();
};

const pressTag = () => screen.$('.selectable-item').trigger('click');

async function search(text: string): Promise<void> {
  if (!screen.searchActivated) screen.onHeaderSearchClick();
  await userEvent.fill(screen.$('.search-query').get(0) ?? screen.el, text);
}

test('shows recently viewed records, then the matches from all modules with highlights', async () => {
  await open();
  expect(lastRequest()).toMatchObject({ line: 'read Recents', params: { recents: true, max_num: 20 } });
  // The second record has no name, so its row falls back to the name of its module.
  answerPage([...SEEN, { id: 'a2', _module: 'Contacts' }]);
  expect(getRows()).toEqual(['Seen lately', 'Contacts']);
  expect(screen.context.get('module')).toBe('Recents');

  await search('har');
  await expect.poll(() => lastRequest().line).toBe('search');
  expect(lastRequest().params).toMatchObject({ q: 'har', module_list: 'Accounts,Contacts' });
  expect(lastRequest().params).not.toHaveProperty('order_by');
  answerPage(FOUND);
  // Three records give four rows, as c1 has a title and a line for its city. The server marked
  // "Har" in "Harper, Ana", which differs from the name "Ana Harper", so the whole word is marked
  // there. In c3 the texts agree and only "Har" is marked.
  expect(getRows()).toEqual([
    // The server has the name in another order.
    'Ana <span class="highlight">Harper</span>',
    'City: &lt;img src=x&gt; <span class="highlight">Har</span>wich &amp; more',
    '&lt;img src=x&gt; Harris',
    '<span class="highlight">Har</span>man',
  ]);
  expect(screen.context.get('module')).toBe('Search');
});

test('does not look at all modules when the user opens and leaves the screen without a search', async () => {
  // The spy sits on the prototype because the instance doesn't exist before `open()`. Disposing
  // also switches to the search list, but without updating its conditions, so the modules stay
  // unread.
  const getModules = vi.spyOn(GlobalSearchListView.prototype, 'getSearchEnabledModules');
  await open();
  screen.dispose();
  expect(getModules).not.toHaveBeenCalled();
});

test('asks the server when the device does not store any records yet', async () => {
  await open();
  const isShown = (notice: string) =>
    screen.$(`.view__list-ptr-container:not(.hide) .${notice}:not(.hide)`).length > 0;
  // An empty answer from the device is not final. The notice has to wait until the server has
  // answered too.
  const tell = answerFromDevice([]);
  expect(isShown('no-records-found')).toBe(false);
  await tell({ part: 'answered', page: { records: [], next_offset: -1 } });
  await expect.poll(() => isShown('no-records-found')).toBe(true);
  screen.reloadData();
  await waitForRequest(2);
  await answerFromDevice([])({ part: 'failed' });
  await expect.poll(() => [isShown('no-records-found'), isShown('list-error')]).toEqual([false, true]);
});

test('sorts by the last change when the search has no text', async () => {
  await open();
  // Without text or tags, a filter other than the recently viewed one is enough to switch to the
  // search list.
  choose('favorites');
  await waitForRequest(2);
  expect(lastRequest()).toMatchObject({
    line: 'search',
    params: { favorites: true, order_by: 'date_modified:desc' },
  });
  expect(lastRequest().params).not.toHaveProperty('q');
  // The request of the other list is canceled.
  expect(requests[0]?.aborted).toBe(true);
});

test('returns to the recently viewed records when a filter can not be used', async () => {
  await open();
  answerPage(SEEN);
  choose('favorites');
  await waitForRequest(2);
  // The list of viewed records was only hidden, so its row is back at once, without a third
  // request.
  lastRequest().fail(500);
  expect(getRows()).toEqual(['Seen lately']);
  expect(screen.filterBar?.getActiveFilter()?.id).toBe('recently_viewed');
});

test('reloads the recently viewed records on each visit, but not when returning from a record', async () => {
  await open();
  answerPage(SEEN);
  // The page has been loaded, yet it counts as outdated because the previous step was not below
  // Search.
  expect(screen.context.isDataFetched()).toBe(false);
  previousRoot = 'Search';
  expect(screen.context.isDataFetched()).toBe(true);
});

test('finds records of all modules by tag, and keeps the list when there is no connection', async () => {
  await open();
  answerPage(SEEN);
  await search('v');
  // Typing one letter leads to two requests, one for tags and one for records. The test finds the
  // tag request by its line, so their order doesn't matter.
  await waitForRequest(3);
  const tags = requests.find(({ line }) => line === 'read Tags');
  tags?.answer({ records: [{ id: 't1', name: 'VIP' }], next_offset: -1 });
  await expect.poll(() => screen.isTagPanelVisible).toBe(true);
  app.network.type = 'none';
  pressTag();
  expect(screen.tagPanel?.getSelectedTags()).toEqual([]);
  expect(app.alert.show).toHaveBeenCalledWith('tag_offline_unsupported', expect.anything());
  app.network.type = 'wifi';
  pressTag();
  await waitForRequest(4);
  expect(lastRequest()).toMatchObject({ line: 'search', params: { tagFilters: ['t1'] } });
  expect(screen.$('.search-query').val()).toBe('');
});

test('says that no tags match only if the user has seen tags before', async () => {
  await open();
  screen.onHeaderSearchClick();
  // The request has to be answered before the search is awaited, or the wait would never end. A
  // missing notice gives undefined, which fails both kinds of check.
  const isToldAfter = async (text: string, ...records: object[]) => {
    const searching = screen.searchTags(text);
    lastRequest().answer({ records });
    await searching;
    return screen.$('.view__tags-no-tags-found').get(0)?.checkVisibility();
  };
  expect(await isToldAfter('x')).toBe(false);
  expect(await isToldAfter('v', { id: 't1', name: 'VIP' })).toBe(false);
  expect(await isToldAfter('vx')).toBe(true);
});

test('searches all records when the screen is opened with a tag', async () => {
  const tagFilter = [{ id: 't1', name: 'VIP' }];
  Object.assign(app.controller, { getScreenContext: () => ({ data: { tagFilter } }) });
  await open();
  expect(lastRequest()).toMatchObject({ line: 'search', params: { tagFilters: ['t1'] } });
  expect(lastRequest().params).not.toHaveProperty('recents');
});

test('leaves out the tags only while there is no connection, and says so', async () => {
  const tagFilter = [{ id: 't1', name: 'VIP' }];
  Object.assign(app.controller, { getScreenContext: () => ({ data: { tagFilter } }) });
  await open();
  // `open()` doesn't bind these events, and without them `network:changed` below would reach no
  // view.
  for (const view of [screen, ...screen.getViews()]) view.bindGlobalEvents();
  answerPage(SEEN);
  app.network.type = 'none';
  await search('v');
  await expect.poll(() => lastRequest().params).toMatchObject({ q: 'v' });
  expect(lastRequest().params).not.toHaveProperty('tagFilters');
  expect(app.alert.show).toHaveBeenCalledWith('tag_offline_unsupported', expect.anything());
  // Status 0 stands for a request that got no response. After the connection returns, the same
  // text is searched again, now with the tag.
  lastRequest().fail(0);
  app.network.type = 'wifi';
  app.events.trigger('network:changed');
  await expect.poll(() => lastRequest().params).toMatchObject({ q: 'v', tagFilters: ['t1'] });
});

test('keeps the records of a tag when the user returns without a connection', async () => {
  const tagFilter = [{ id: 't1', name: 'VIP' }];
  Object.assign(app.controller, { getScreenContext: () => ({ data: { tagFilter } }) });
  await open();
  answerPage(SEEN);
  app.network.type = 'none';
  // The reset makes the records outdated, so `loadData` would normally ask again. Offline it must
  // not, as the tag can't be applied there. The second call below shows that the reset still
  // counts once the connection is back.
  screen.context.resetLoadFlag();
  await screen.loadData();
  expect(requests).toHaveLength(1);
  app.network.type = 'wifi';
  screen.loadData();
  await waitForRequest(2);
});

test('starts with a search when the server does not track viewed records', async () => {
  // Has to precede `open()`, because the screen reads it when it defines its lists. Without it
  // only the search list exists.
  app.supportedFeatures.recents = false;
  await open();
  expect(lastRequest()).toMatchObject({ line: 'search', params: { order_by: 'date_modified:desc' } });
  expect(screen.getListViews()).toHaveLength(1);
});
