/*
 * Tests pickers in a browser, from the opening call to the records that the caller gets. Most
 * tests open a list of four accounts, tap items or header buttons, and then check the result or
 * the requests sent. Requests are answered by hand and counted from the start of a test, so a wait
 * for two means one more after the first page.
 */
import '../../styles';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import { lastRequest, requests } from '../../framework/records/test-app';
import { type PickOptions, pick } from '../../ui/pick';
import { answerPage, makeAccounts } from '../list/test-list';
import { SelectionListView } from './selection-list-view';
import { setUpPickers } from './test-pickers';

beforeEach(() => setUpPickers());

const DONE = '.header__btn--save';
const CANCEL = '.header__btn--cancel';

const tap = (selector: string) => userEvent.click(page.elementLocator(find(selector)));
const tapItem = (name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Also treats elements with "visibility: hidden" as not shown. These keep their space, so the
 * records need not move.
 */
const isShown = (selector: string) => find(selector).checkVisibility({ visibilityProperty: true });
const waitForRequests = (count: number) => expect.poll(() => requests.length).toBe(count);

/**
 * Looks only inside the content area and throws when nothing matches, so a missing element fails
 * with its selector in the message.
 */
function find(selector: string): Element {
  const element = document.querySelector(`#content ${selector}`);
  if (!element) throw new Error(`Nothing is "${selector}".`);
  return element;
}

/** Opens a list of four accounts, and returns the ids that the user will have chosen. */
async function open(options: Partial<PickOptions> = {}): Promise<{ ids: Promise<string[] | undefined> }> {
  const filters = [{ id: 'all', name: 'All', active: true }];
  const choice = pick({ module: 'Accounts', title: 'Choose', predefinedFilters: filters, ...options });
  await waitForRequests(1);
  answerPage(makeAccounts(4));
  // The promise is wrapped in an object because an async function that returned it directly would
  // wait for the choice, which the test has yet to make.
  return { ids: choice.then((records) => records?.map(({ id }) => id ?? '')) };
}

function getPicker(): SelectionListView {
  const view = app.controller.layoutManager.getRootLayout()?.getMainView();
  if (!(view instanceof SelectionListView)) throw new Error('There is no picker.');
  return view;
}

test('a tap chooses one record and returns to the form', async () => {
  // The click gives this button the focus, which must come back to it when the picker closes.
  const button = find('button');
  await userEvent.click(button);
  const { ids } = await open();
  const picker = getPicker();
  await tapItem('Account 2');
  expect(await ids).toEqual(['a2']);
  expect([picker.disposed, document.activeElement]).toEqual([true, button]);
});

test('chooses several records by touch and keyboard, in order', async () => {
  const { ids } = await open({ multiselect: true });
  expect(find(DONE).getAttribute('aria-disabled')).toBe('true');
  await tapItem('Account 3');
  await tapItem('Account 0');
  // The focus is on Account 0 after the tap. The first Tab and Enter select Account 1; the next
  // Tab reaches Account 2, which is selected and deselected again by two Enters.
  await userEvent.keyboard('{Tab}{Enter}{Tab}{Enter}{Enter}');
  const items = page.getByRole('button', { pressed: true }).elements();
  // Pressed items are found in the order of the page, whereas the result below follows the order
  // of selection: a3, a0, a1.
  expect(items.map((item) => item.textContent)).toEqual(['Account 0', 'Account 1', 'Account 3']);
  await tap(DONE);
  expect(await ids).toEqual(['a3', 'a0', 'a1']);
});

test('a single choice can be changed until the user taps "Done"', async () => {
  const { ids } = await open({ submitAfterSelect: false, buttonType: 'radio' });
  await tapItem('Account 1');
  // For a single choice the new selection starts from an empty one, so Account 2 replaces Account
  // 1.
  await tapItem('Account 2');
  expect(page.getByRole('button', { pressed: true }).elements()).toHaveLength(1);
  await tap(DONE);
  expect(await ids).toEqual(['a2']);
});

test('search is only available while nothing is selected, and no record moves', async () => {
  await open({ multiselect: true });
  await tap('.searchBtn');
  // Type only one letter. The browser may pause between several, which would start several searches.
  await userEvent.keyboard('a');
  await waitForRequests(2);
  expect(lastRequest().params?.filter).toEqual([{ name: { $starts: 'a' } }]);
  answerPage(makeAccounts(2));
  const look = () => ['.searchBtn', '.view__filters', '.search-query'].map(isShown);
  const getPlace = () => Math.round(find('.list-item').getBoundingClientRect().top);
  await expect.poll(look).toEqual([true, true, true]);
  // The search box is open.
  await Promise.all(
    find('.view__search')
      .getAnimations()
      .map(({ finished }) => finished),
  );
  // Measured only once the search box has finished opening, as its animation could still shift the
  // items.
  const place = getPlace();
  await tapItem('Account 1');
  expect([...look(), getPlace()]).toEqual([false, false, false, place]);
  await tapItem('Account 1');
  expect([...look(), getPlace()]).toEqual([true, true, true, place]);
});

test('a search that has yet to replace the records waits until none of them is selected', async () => {
  await open({ multiselect: true });
  const { collection } = getPicker();
  // With a delay of ten seconds, typing alone sends nothing during the test. The requests below
  // come from deselecting, which starts the waiting search at once.
  app.config.ui.searchDelay = 10_000;
  await tap('.searchBtn');
  await userEvent.keyboard('a');
  await tapItem('Account 3');
  expect(requests).toHaveLength(1);
  await tapItem('Account 3');
  await waitForRequests(2);
  // Selecting while the search is still loading aborts it and restores the state of the records on
  // show, so all four stay and the list has no search text.
  await tapItem('Account 3');
  expect([lastRequest().aborted, collection.length]).toEqual([true, 4]);
  expect(getPicker().getCurrentList()?.searchText).toBeUndefined();
  // The typed text outlasts the selection, so deselecting sends the same search a third time in
  // place of the aborted one.
  await tapItem('Account 3');
  await waitForRequests(3);
  expect(lastRequest().params?.filter).toEqual([{ name: { $starts: 'a' } }]);
  answerPage(makeAccounts(2));
  expect(collection).toHaveLength(2);
});

test('says so when the user may not list the records, also while the device has some', async () => {
  app.acl.hasAccessToModel = (action: string) => action !== 'list';
  await open();
  expect(find('.list-notice').textContent).toContain('ERR_MOBILE_NOT_AUTHORIZED');
});

test('leaving the list aborts its request and chooses nothing', async () => {
  // The request is left unanswered, so that it is still running when the user cancels.
  const choice = pick({ module: 'Accounts', title: 'Choose' });
  await waitForRequests(1);
  await tap(CANCEL);
  expect(await choice).toBeNull();
  expect(lastRequest().aborted).toBe(true);
  expect(find('button').textContent).toBe('Choose');
});

test('a choice can open a second one, and Back returns to the first', async () => {
  const choice = pick({
    title: 'Choose a kind',
    entries: ['Accounts', 'Contacts'].map((module) => ({ value: module, label: module })),
    // Receives the entry tapped in the first step and turns its value into the module of the
    // second list.
    next: (chosen) => ({ title: 'Choose', module: String(chosen.get('value')) }),
  });
  await tapItem('Accounts');
  await waitForRequests(1);
  // Going back must not settle the promise: the same choice is still open and gets its result from
  // the second attempt.
  app.controller.goBack();
  expect(find('.header-title').textContent).toBe('Choose a kind');
  await tapItem('Accounts');
  await waitForRequests(2);
  answerPage(makeAccounts(1));
  await tapItem('Account 0');
  expect((await choice)?.map(({ id }) => id)).toEqual(['a0']);
  expect(find('button').textContent).toBe('Choose');
});

// Each row gives a way to close the picker and the calls to "take" expected from it, one inner
// array per call. So [['a1']] means exactly one call with a1, and [] means none. The last row
// closes the screen without the user, where the ticked records are passed on instead of being
// dropped.
test.each<[string, () => unknown, string[][]]>([
  ['"Done" passes on what is ticked, once', () => tap(DONE), [['a1']]],
  ['"Cancel" drops what is ticked', () => tap(CANCEL), []],
  ['the end of the session keeps what is ticked', () => app.controller.clean({ disposeAll: true }), [['a1']]],
])('%s', async (_what, close, expected) => {
  const taken: string[][] = [];
  pick({
    title: 'Choose a kind',
    entries: [{ value: 'Accounts', label: 'Accounts' }],
    next: () => ({ title: 'Choose', module: 'Accounts', multiselect: true }),
    take: (records) => taken.push(records.map(({ id }) => id ?? '')),
  });
  await tapItem('Accounts');
  await waitForRequests(1);
  answerPage(makeAccounts(2));
  await tapItem('Account 1');
  // Fetched before closing, because afterwards the picker is no longer the main view.
  const picker = getPicker();
  await close();
  await expect.poll(() => picker.disposed).toBe(true);
  expect(taken).toEqual(expected);
});

test('deselects a record that is deleted, but keeps one that is further down', async () => {
  // Only a0 to a3 get loaded, so a30 stays a bare id, like a record on a later page.
  const { ids } = await open({ multiselect: true, selections: ['a30', 'a1'] });
  await tapItem('Account 2');
  // Removing a1 with a method other than "read" counts as a deletion and deselects it. The
  // selection goes from a30, a1, a2 to a30, a2.
  getPicker().getCurrentList()?.receiveSyncData({ id: 'a1' }, undefined, { method: 'delete' });
  await tap(DONE);
  expect(await ids).toEqual(['a30', 'a2']);
});
