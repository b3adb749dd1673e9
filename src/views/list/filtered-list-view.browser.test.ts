/*
 * Runs the filtered list screen in a real browser, with the styles loaded, and checks what the
 * user sees and what is asked of the server. A test opens the screen, acts on it through the DOM,
 * waits until the expected number of requests has gone out, and then answers or fails the latest
 * one by hand. This lets it decide which response comes late or not at all. The current screen and
 * its filters are shared variables that the hooks and helpers set, so filters must be chosen
 * before the screen is opened.
 */
import '../../styles';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import { app } from '../../framework/app';
import { fillPlaceholders } from '../../framework/language/fill-placeholders';
import { Context } from '../../framework/records/context';
import { lastRequest, requests } from '../../framework/records/test-app';
import { lists } from '../../strings/lists';
import type { SavedFilter } from '../filters/saved-filter';
import { type FilteredListOptions, FilteredListView } from './filtered-list-view';
import { answerFromDevice, answerPage, makeAccounts, setUpLists } from './test-list';

let screen: FilteredListView;

// Runs before the hooks of inner groups, so those can replace what is set here.
beforeEach(() => {
  setUpLists();
  // One test group puts a longer array here, so the plain filters are restored for the next test.
  predefinedFilters = FILTERS;
  // Without actions the screen leaves out selection mode and its panel. The tests about selection
  // set their own actions before they open the list.
  Object.assign(app, { multiSelectActions: undefined });
  Object.assign(app.config, { modules: { ...app.config.modules, readonlyModules: ['Manufacturers'] } });
  app.config.ui.searchDelay = 30;
  Object.assign(app.lang, {
    getModuleName: (module: string) => module,
    get: (key: string, _module?: string, values?: object) =>
      fillPlaceholders(new Map(Object.entries(lists)).get(key) ?? key, { ...values }),
  });
});
// The tests of the layout create a screen without opening it, and it is disposed here as well.
afterEach(() => screen.dispose());

/**
 * Has only a radius. The latitude and longitude come from the device before the request is sent.
 */
const NEARBY = { $distance: { $in_radius_from_coords: [{ radius: 5 }] } };
/**
 * The first filter has no conditions, so a request made with it has no filter at all, and the
 * notice of an empty list doesn't name it.
 */
const FILTERS: SavedFilter[] = [
  { id: 'all', name: 'Everything', active: true },
  { id: 'mine', name: 'Mine', filter_definition: [{ status: 'Mine' }] },
  { id: 'near', name: 'Near', filter_definition: [NEARBY], requiresCurrentLocation: true },
];
let predefinedFilters: SavedFilter[];

/** Opens the list of accounts as a screen and loads its first page. */
async function open(records = makeAccounts(3)): Promise<void> {
  await openUnanswered();
  answerPage(records);
}

/**
 * Leaves the first request pending, for tests in which its answer comes late.
 */
async function openUnanswered(): Promise<void> {
  const context = new Context({ module: 'Accounts' }).prepare();
  const initOptions = { predefinedFilters, isStatePersistent: false };
  screen = app.view.createView({ name: FilteredListView, module: 'Accounts', context, initOptions });
  // Replaces what the previous test left in the body. The fixed height makes 20 records overflow,
  // so that the list can scroll.
  document.body.innerHTML =
    '<div id="content" style="height: 600px; position: relative"></div><div id="actionsheet-overlay"></div>';
  // The screen has to be in the document before it loads, because waiting for the device's
  // position depends on the element being connected.
  document.querySelector('#content')?.append(screen.el);
  screen.render();
  screen.onAfterShow();
  // Not awaited, as it would wait for an answer that the test has yet to give. The request itself
  // goes out a little later, after the asynchronous check for a filter by distance.
  screen.loadData();
  await waitForRequests(1);
}

/**
 * Counts from the start of the test, including the first load: the first action after opening
 * leads to request 2. The number must match exactly, so an unexpected extra request makes the wait
 * fail too.
 */
const waitForRequests = (count: number) => expect.poll(() => requests.length).toBe(count);
const getNames = () =>
  screen
    .$('.list-item__title')
    .get()
    .map((title) => title.textContent);
const getFilter = () => lastRequest().params?.filter;
const startsWith = (text: string) => [{ name: { $starts: text } }];
/**
 * An element inside a hidden one has null as its offsetParent, and a missing element gives
 * undefined. The loose comparison treats both as not shown.
 */
const isShown = (selector: string) => screen.$(selector).get(0)?.offsetParent != null;

const getActiveFilter = () => screen.filterBar?.getActiveFilter()?.name;
const press = (selector: string) => screen.$(selector).trigger('click');

/**
 * Looks for the menu in the whole document, not just in the screen. A name that isn't offered
 * clicks nothing, and the test then fails while waiting for its request.
 */
function choose(filter: string): void {
  press('.filter__item-main .chip');
  const items = [...document.querySelectorAll<HTMLElement>('.bar-menu .item')];
  items.find((item) => item.textContent.includes(filter))?.click();
}

/**
 * Replaces the whole text instead of adding to it, so an empty string clears the search. The box
 * is opened only if it is closed.
 */
async function type(text: string): Promise<void> {
  if (!screen.searchActivated) screen.onHeaderSearchClick();
  await userEvent.fill(screen.$('.search-query').get(0) ?? screen.el, text);
}

// Digits have no strong direction, so in a right-to-left line the browser would put 24 to the
// right of Hours. The bdi element takes its direction from the first strong letter, the H, and
// keeps the order.
test('a text that starts with a number keeps its order in a right-to-left list', async () => {
  document.documentElement.classList.add('rtl');
  app.lang.direction = 'rtl';
  await open([{ id: 'a1', name: '24 Hours' }]);
  const text = screen.$('.list-item__title > bdi').get(0)?.firstChild;
  // Measures a single character by a range around it, since a text node has no box of its own.
  const findLeft = (letter: string) => {
    const range = document.createRange();
    range.setStart(text ?? document, text?.textContent?.indexOf(letter) ?? 0);
    range.setEnd(text ?? document, range.startOffset + 1);
    return range.getBoundingClientRect().left;
  };
  expect(findLeft('2')).toBeLessThan(findLeft('H'));
  // The root element outlives the test, unlike the content of the body.
  document.documentElement.classList.remove('rtl');
});

describe('a search', () => {
  test('shows its results even when the server completes the previous page only now', async () => {
    await openUnanswered();
    const tell = answerFromDevice(makeAccounts(1));
    await type('ac');
    await waitForRequests(2);
    // The server completes the page without the search text while the search is under way. Reading
    // that page now would give up the search, and its five records would never appear.
    await tell({ part: 'answered', page: { records: makeAccounts(3), next_offset: -1 } });
    answerPage(makeAccounts(5));
    expect(getNames()).toHaveLength(5);
  });

  test('shows the results for the latest text, even when an earlier response arrives late', async () => {
    await open();
    await type('ha');
    await waitForRequests(2);
    // Kept here because lastRequest returns the newer request once the text has changed.
    const early = lastRequest();
    await type('harb');
    await waitForRequests(3);
    expect(getFilter()).toEqual(startsWith('harb'));
    early.answer({ records: makeAccounts(3), next_offset: -1 });
    // The late answer must not end the progress either, as the search for the latest text is still
    // running.
    expect(screen.$('.in-progress')).toHaveLength(1);
    answerPage([{ id: 'h', name: 'Harbour' }]);
    expect(getNames()).toEqual(['Harbour']);
    // The names appear with the answer, but the progress is hidden only after the awaited load has
    // finished, hence the poll.
    await expect.poll(() => screen.$('.in-progress').length).toBe(0);
  });

  test('shows all records again when the text is cleared', async () => {
    await open();
    await type('x');
    await waitForRequests(2);
    answerPage([]);
    expect(isShown('.no-records-found')).toBe(true);
    await type('');
    await waitForRequests(3);
    expect(getFilter()).toBeUndefined();
    answerPage(makeAccounts(3));
    expect([getNames().length, isShown('.no-records-found')]).toEqual([3, false]);
  });

  test.each([
    ['records fade', makeAccounts(3), '.items[aria-busy="true"]'],
    ['notice goes', [], '.list-loading'],
  ])('while typing: the %s, and returns without text', async (_what, records, mark) => {
    await open(records);
    const isNoticeExpected = !records.length;
    // So long a delay keeps the search from starting, so the changed look comes from typing alone.
    app.config.ui.searchDelay = 60_000;
    await type('x');
    expect([isShown(mark), isShown('.no-records-found')]).toEqual([true, false]);
    // Without text no search is expected any more, so the list gets its former look back without a
    // request.
    await type('');
    expect([isShown(mark), isShown('.no-records-found')]).toEqual([false, isNoticeExpected]);
  });

  test('shows no other records when it fails, and can be repeated', async () => {
    await open();
    await type('har');
    await waitForRequests(2);
    lastRequest().fail(500);
    await expect.poll(() => screen.$('.in-progress').length).toBe(0);
    expect([getNames(), isShown('.list-error')]).toEqual([[], true]);
    // Trying again must keep the text: the third request has the same condition as the second.
    screen.$('.list-error__retry').trigger('click');
    await waitForRequests(3);
    expect(getFilter()).toEqual(startsWith('har'));
  });
});

describe('filter and order', () => {
  test('are combined with the search, and each change loads the first page', async () => {
    await open();
    await type('har');
    await waitForRequests(2);
    choose('Mine');
    await waitForRequests(3);
    // Announces a further page at 20. The next request must not continue there, because another
    // order starts at the first page.
    answerPage(makeAccounts(20), 20);
    press('.filter__item-sort button');
    await waitForRequests(4);
    expect(lastRequest().params).toMatchObject({
      filter: [{ status: 'Mine' }, ...startsWith('har')],
      order_by: 'date_modified:asc',
    });
    expect(lastRequest().params).not.toHaveProperty('offset');
  });

  test('scroll to the first record when the order changes', async () => {
    await open(makeAccounts(20));
    const list = screen.getCurrentList();
    list?.scrollTo(0, 300);
    await expect.poll(() => list?.scroll?.position).toBe(300);
    press('.filter__item-sort button');
    await waitForRequests(2);
    expect(screen.$('.items').attr('aria-busy')).toBe('true');
    answerPage(makeAccounts(20));
    await expect.poll(() => list?.scroll?.position).toBe(0);
    // Loading again under the same conditions doesn't outdate the records, so they must not fade
    // as they did for the new order.
    list?.loadData({ forceFetch: true });
    await waitForRequests(3);
    expect(screen.$('.items').attr('aria-busy')).toBe('false');
  });

  test('return to the previous filter when the list can not be loaded with the new one', async () => {
    await open();
    choose('Mine');
    await waitForRequests(2);
    lastRequest().fail(500);
    expect(getActiveFilter()).toBe('Everything');
    // Restoring the filter doesn't force a load when the records of the previous one are still
    // there. This load shows which filter the list would now send.
    screen.getCurrentList()?.loadData({ forceFetch: true });
    await waitForRequests(3);
    expect(getFilter()).toBeUndefined();
    answerPage(makeAccounts(3));
  });

  // A refusal with 422 is enough to give up a filter that has conditions. With the other answers
  // it depends on whether the filter bar finds the filter outdated.
  test.each([
    ['the server no longer has one of their fields', 'status', 422, 'invalid_parameter'],
    ['the module of one of their links was removed', 'region.name', 404, 'not_found'],
    ['one of their fields was hidden from the user', 'secret', 403, 'not_authorized'],
    ['the device, which gets no answer, no longer has one of their fields', 'region', 0, undefined],
  ])('give way to all records when %s', async (_, field, status, error) => {
    vi.spyOn(app.acl, 'hasAccess').mockImplementation((_action, _module, about) => about?.field !== 'secret');
    const { Accounts } = app.metadata.getModules();
    // The module has this field, so what makes the filter outdated is the missing access, not a
    // missing field.
    Object.assign(Accounts?.fields ?? {}, { secret: { name: 'secret' } });
    await openOutdated(field);
    lastRequest().fail(status, error && { error });
    // Opening, choosing the filter and reloading made three requests. The fourth is the load that
    // follows giving up the filter.
    await waitForRequests(4);
    expect([getActiveFilter(), getFilter()]).toEqual(['LBL_LISTVIEW_FILTER_ALL', undefined]);
    expect(app.alert.show).toHaveBeenCalledWith('outdated_filter', expect.anything());
  });

  /** The list had records with the filter once, and loads again. */
  async function openOutdated(field: string): Promise<void> {
    // Has to come before opening, since the filters are handed over when the screen is created.
    predefinedFilters = [...FILTERS, { id: 'old', name: 'Old', filter_definition: [{ [field]: 'North' }] }];
    await open();
    choose('Old');
    await waitForRequests(2);
    // This success ends the watch over the new filter. Otherwise the next failure could count as a
    // new filter that can't be loaded, which restores the previous one.
    answerPage(makeAccounts(1));
    screen.reloadData();
    await waitForRequests(3);
  }

  test('stay without an answer when only the server knows all fields of the module', async () => {
    // The module is described without its fields here, so a field that is missing on the device
    // doesn't prove that the filter is outdated.
    app.baseMetadata = { modules: { Accounts: {} } };
    await openOutdated('region');
    lastRequest().fail(0);
    expect(getActiveFilter()).toBe('Old');
    expect(app.alert.show).not.toHaveBeenCalledWith('outdated_filter', expect.anything());
  });

  test('return to the previous filter when the device does not tell its position', async () => {
    const handleGetCurrentLocationError = vi.fn();
    const getCurrentLocation = () => Promise.reject({ code: 1 });
    Object.assign(app, { mapsApps: { getCurrentLocation, handleGetCurrentLocationError } });
    await open();
    choose('Mine');
    await waitForRequests(2);
    answerPage(makeAccounts(1));
    choose('Near');
    // The third request already belongs to the restored filter: without a position, none is sent
    // for records nearby.
    await waitForRequests(3);
    expect([getActiveFilter(), getFilter()]).toEqual(['Mine', [{ status: 'Mine' }]]);
    answerPage(makeAccounts(1));
    expect(handleGetCurrentLocationError).toHaveBeenCalledOnce();
  });

  test('name the filter when no record matches it', async () => {
    await open([]);
    expect(screen.$('.no-records-found').text()).not.toContain('Everything');
    choose('Mine');
    await waitForRequests(2);
    answerPage([]);
    expect(screen.$('.no-records-found').text()).toContain('“Mine”');
  });

  test('keep the filter when a later load fails', async () => {
    await open();
    choose('Mine');
    await waitForRequests(2);
    answerPage(makeAccounts(1));
    press('.filter__item-sort button');
    await waitForRequests(3);
    // The filter has loaded once, so a failure after changing the order isn't blamed on it.
    lastRequest().fail(500);
    expect(getActiveFilter()).toBe('Mine');
  });

  test('wait for the position of the device when filtering by distance, unless the user selects another filter', async () => {
    // Collects the pending questions for the position, so that the test decides when they are
    // answered.
    const answers: ((position: object) => void)[] = [];
    const getCurrentLocation = () => new Promise((resolve) => answers.push(resolve));
    Object.assign(app, { mapsApps: { getCurrentLocation } });
    await open([]);
    choose('Near');
    expect(isShown('.list-loading')).toBe(true);
    choose('Mine');
    await waitForRequests(2);
    choose('Near');
    // Also answers the question from the first time the filter was chosen, which was abandoned for
    // another filter. Only one request may follow, the third.
    for (const answer of answers) answer({ coords: { latitude: 38.7, longitude: -9.1 } });
    await waitForRequests(3);
    const here = { radius: 5, latitude: 38.7, longitude: -9.1 };
    expect(getFilter()).toEqual([{ $distance: { $in_radius_from_coords: [here] } }]);
  });

  test('look for records nearby again on each visit, but not when the user comes back from one', async () => {
    const step: { initiator: object } = { initiator: NavigationInitiator.BACK };
    const getCurrentLocation = async () => ({ coords: { latitude: 38.7, longitude: -9.1 } });
    Object.assign(app, { mapsApps: { getCurrentLocation } });
    await open([]);
    choose('Near');
    await waitForRequests(2);
    answerPage(makeAccounts(1));
    // Returns the same object each time, so changing its initiator below turns the return into a
    // new visit.
    Object.assign(app.navigation.history, { getCurrentStep: () => step });
    screen.onAfterShow();
    expect(screen.context.isDataFetched()).toBe(true);
    step.initiator = NavigationInitiator.GENERIC;
    screen.onAfterShow();
    expect(screen.context.isDataFetched()).toBe(false);
  });
});

describe('selecting several records', () => {
  const run = vi.fn();
  const getTitle = () => screen.$('.view__multiselect-panel--visible .multiselect-panel__title').text();
  const tap = (index: number) => screen.$('.list-item__multi-select').eq(index).trigger('click');

  // The actions must exist before the list opens, because the screen decides on selection mode
  // when it is initialized.
  beforeEach(async () => {
    run.mockReset();
    const getMultiSelectActions = () => [{ name: 'delete', label: 'Delete', handler: run }];
    Object.assign(app, { multiSelectActions: { getMultiSelectActions } });
    await open();
    screen.$('.list-item').eq(1).trigger('longTap');
  });

  test('shows their number and the available actions', () => {
    expect(getTitle()).toBe('1 selected');
    tap(2);
    expect(getTitle()).toBe('2 selected');
    press('.multiselect-panel__btn--actions');
    const [labels, options] = vi.mocked(app.dialogs.showActionSheet).mock.lastCall ?? [];
    expect(labels).toEqual(['Delete']);
    options?.onSelectCb?.(0);
    // The long tap selected a1 and the tap on row 2 added a2. The action gets both as a
    // collection.
    expect(run.mock.lastCall?.[1].pluck('id')).toEqual(['a1', 'a2']);
  });

  test('lets go of records that a colleague takes out of the list, also out of the part that was unloaded', async () => {
    Object.assign(app, { areas: { loadForUser: () => import('../many-records') } });
    Object.assign(app.config, { massUpdate: { fetchAllLimit: 1000 } });
    // Reloading ends the selection made by the hook, so the long tap below starts a new one with
    // accounts 1 to 4.
    screen.reloadData();
    await waitForRequests(2);
    answerPage(makeAccounts(20), 20);
    const list = screen.getCurrentList();
    screen.$('.list-item').eq(1).trigger('longTap');
    for (const index of [2, 3, 4]) tap(index);
    list?.paginateBottom();
    answerPage(makeAccounts(20, 20), 40);
    // The page didn't follow the list, which is loaded again without account 1.
    answerPage([...makeAccounts(1), ...makeAccounts(38, 2)], 40);
    expect(getTitle()).toBe('3 selected');
    // Accounts 2, 3 and 4 were left. Taking out 2 leaves 3 and 4.
    list?.collection.removeOutdated(list.collection.get('a2') ?? app.data.createBean('Accounts'));
    expect(getTitle()).toBe('2 selected');

    // The pages bring accounts 39 to 59 and 59 to 79, so each begins with the last account of the
    // one before.
    for (const first of [39, 59]) {
      list?.paginateBottom();
      answerPage(makeAccounts(21, first), first + 21);
    }
    // Accounts 3 and 4 are no longer among the loaded records, which now begin at 20, but they
    // stay selected.
    expect([getNames()[0], getTitle()]).toEqual(['Account 20', '2 selected']);
    press('.multiselect-panel__btn--actions');
    await expect.poll(() => lastRequest().params).toMatchObject({ fields: 'id', max_num: 1000 });
    // The server lists account 0 and accounts 4 to 83. Account 3 is missing, so only 4 stays
    // selected and the actions are offered for it.
    answerPage([...makeAccounts(1), ...makeAccounts(80, 4)]);
    await expect.poll(() => vi.mocked(app.dialogs.showActionSheet).mock.calls.length).toBe(1);
    expect(getTitle()).toBe('1 selected');

    const { length } = requests;
    press('.multiselect-panel__btn--actions');
    await waitForRequests(length + 1);
    // Now the list starts at account 5, so the last selected one is gone too. The selection ends
    // with a message instead of actions.
    answerPage(makeAccounts(80, 5));
    await expect.poll(getTitle).toBe('');
    expect(app.alert.show).toHaveBeenLastCalledWith('selection_gone', expect.anything());
  });

  // Back counts as handled only while records are selected: it returns true in its own row, and
  // false once the selection has ended.
  test.each<[what: string, end: () => unknown]>([
    ['the last one is deselected', () => tap(1)],
    ['it is cancelled', () => press('.multiselect-panel__btn--cancel')],
    ['Back is pressed', () => expect(screen.handleBackButtonAction()).toBe(true)],
    ['the list reloads', () => screen.reloadData()],
    ['the screen is left', () => screen.onDetachFromDom()],
  ])('ends when %s', (_what, end) => {
    end();
    expect([getTitle(), screen.$('.multi-select--enabled').length]).toEqual(['', 0]);
    expect(screen.handleBackButtonAction()).toBe(false);
  });
});

test.each<[what: string, module: string, parts: string[], FilteredListOptions?]>([
  ['a module', 'Accounts', ['search', 'filter', 'list']],
  ['related records', 'Accounts', ['filter', 'list'], { subType: 'relationships' }],
  [
    'a caller with its own options',
    'Accounts',
    ['search', 'tags', 'list'],
    { isFilterEnabled: () => false, isTagsFilterEnabled: true },
  ],
  ['a read-only module', 'Manufacturers', ['search', 'list']],
  ['waiting changes', 'TxLog', ['list']],
])('the list of %s', (_what, module, parts, options) => {
  // A module without a list definition gets no filter bar, so even an empty definition is needed
  // here.
  Object.assign(app.metadata, { getView: () => ({}) });
  screen = app.view.createView({ ...options, name: FilteredListView, module });
  // The parts are in their order from top to bottom. The selection panel is missing because these
  // tests have no actions.
  expect(screen._viewDefs.map(({ viewId }) => viewId)).toEqual(parts);
});
