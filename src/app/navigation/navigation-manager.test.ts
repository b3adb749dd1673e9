/*
 * Sends addresses and initiators through the navigation manager of a small app and compares the
 * screens it shows with the expected ones, in order. The small functions at the top build single
 * moves, and tables of moves run against a world from `setUpNavigation`, whose `shown` list
 * collects screens, error pages, the login and the sync. Later tests change that world between two
 * requests to play an expired session, another user, a running sync or a screen that refuses to
 * close. Many of them clear the history and then refresh, so the next screen has to come from the
 * address in the browser and from what the history has kept aside.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { LeaveQuestion } from '../screens/leave-check';
import type { ChangedRecord, NavigationTarget } from '../screens/navigation-target';
import { NavigationInitiator } from './navigation-initiator';
import { setUpNavigation, type World } from './test-app';

const { BACK, DASHBOARD, DASHLET_LIST, DELETE, LIST, SAVE, UP } = NavigationInitiator;

beforeEach(() => {
  const location = { hash: '' };
  // Keeps only the latest address, with no stack of its own, so where Back leads depends on the
  // app's history alone. The address has to be readable again, because a refresh without a current
  // step falls back to `location.hash`.
  const write = (_state: unknown, _title: string, url: string) => Object.assign(location, { hash: url });
  vi.stubGlobal('location', location);
  vi.stubGlobal('history', { pushState: write, replaceState: write });
});

/**
 * Without an initiator the manager uses GENERIC, so opening the same address twice this way is
 * never dropped as a second tap.
 */
function go(url: string, request: NavigationTarget = {}): void {
  app.navigation.manager.navigate({ url, ...request });
}

/**
 * The builders return functions because the table rows are evaluated before any test has set up
 * its app.
 */
const open = (url: string) => () => go(url);
/**
 * LIST is the one initiator for which the manager ignores an address that is already on show.
 */
const tap = (url: string) => () => go(url, { initiator: LIST });
const openFromDashlet = (url: string) => () => go(url, { initiator: DASHBOARD });
const tapInDashlet = (url: string) => () => go(url, { initiator: DASHLET_LIST });
/**
 * Without a `url`, the manager looks up a handler for the initiator instead of opening an address.
 */
const back = () => app.navigation.manager.navigate({ initiator: BACK });
const up = () => app.navigation.manager.navigate({ initiator: UP });
/**
 * With empty options the save counts as an edit and goes Up. With `isCreate`, the manager opens
 * the address of the new record instead.
 */
const save = (contextOptions: ChangedRecord) => () =>
  app.navigation.manager.navigate({ initiator: SAVE, contextOptions });
/**
 * Forbids the id first and then goes Up, so the screen of the deleted record can't be the target.
 */
const remove = (modelId: string) => () =>
  app.navigation.manager.navigate({ initiator: DELETE, contextOptions: { modelId } });
/**
 * Only marks the record as gone. The current screen stays until the next move, so this adds
 * nothing to the list of screens.
 */
const lose = (modelId: string) => () => app.navigation.manager.forbidStep({ modelId });

/**
 * Names no parent, so the manager takes it from the screen context unless a row adds one.
 */
const created = { module: 'Contacts', modelId: '9', isCreate: true };

// Each row holds a name, the moves and all screens shown, in order. A move without effect adds no
// entry, as in the last row with three moves and two screens. Deleted ids match whole parts of an
// address: after `lose('1')`, "/Contacts/12/" doesn't contain "/1/" and can still be shown, while
// "/Contacts/1/" can't.
test.each([
  [
    'a save returns to the screen where the edit started',
    [open('Accounts'), tap('Accounts/1'), open('Accounts/1/edit'), save({}), back],
    ['#Accounts', '#Accounts/1', '#Accounts/1/edit', '#Accounts/1', '#Accounts'],
  ],
  [
    'Up from a saved record leads to the list',
    [open('Accounts'), tap('Accounts/1'), open('Accounts/1/edit'), save({}), up],
    ['#Accounts', '#Accounts/1', '#Accounts/1/edit', '#Accounts/1', '#Accounts'],
  ],
  [
    'Back from a new record leads to the list, not to the empty form',
    [open('Contacts'), open('Contacts/create'), save(created), back],
    ['#Contacts', '#Contacts/create', '#Contacts/9', '#Contacts'],
  ],
  [
    'Up from a record created in the search returns to the search',
    [open('Search'), open('Search/Contacts/create'), save(created), up],
    ['#Search', '#Search/Contacts/create', '#Search/Contacts/9', '#Search'],
  ],
  [
    'Up from a new related record leads to its parent',
    [
      open('Accounts'),
      tap('Accounts/1'),
      open('Accounts/1/link/contacts/create'),
      save({ ...created, parentModule: 'Accounts', parentModelId: '1' }),
      up,
    ],
    [
      '#Accounts',
      '#Accounts/1',
      '#Accounts/1/link/contacts/create',
      '#Accounts/1/link/contacts/9',
      '#Accounts/1',
    ],
  ],
  [
    'a new record that does not belong to the list where it was created has an address of its own',
    [open('Accounts/1/link/contacts/2'), save({ ...created, isApart: true })],
    ['#Accounts/1/link/contacts/2', '#Contacts/9'],
  ],
  [
    'Up from a record opened inside another one leads to the latest list',
    [open('Accounts'), tap('Accounts/1'), tap('Contacts/2'), up],
    ['#Accounts', '#Accounts/1', '#Contacts/2', '#Accounts'],
  ],
  [
    'Up from a record opened in a dashlet leads to the dashboard',
    [open('Dashboards/d1'), open('Dashboards/d1/x1'), openFromDashlet('Contacts/2'), up],
    ['#Dashboards/d1', '#Dashboards/d1/x1', '#Contacts/2', '#Dashboards/d1'],
  ],
  [
    'Up from a record in a dashlet of a linked one leads to the dashlet, and then to the linked one',
    [
      open('Accounts/1/link/contacts'),
      tap('Accounts/1/link/contacts/2'),
      openFromDashlet('Accounts/1/link/contacts/2/Dashboards/d1/x1'),
      tapInDashlet('Contacts/2/Dashboards/d1/x1/Accounts/3'),
      up,
      up,
    ],
    [
      '#Accounts/1/link/contacts',
      '#Accounts/1/link/contacts/2',
      '#Accounts/1/link/contacts/2/Dashboards/d1/x1',
      '#Contacts/2/Dashboards/d1/x1/Accounts/3',
      '#Accounts/1/link/contacts/2/Dashboards/d1/x1',
      '#Accounts/1/link/contacts/2',
    ],
  ],
  [
    'Up follows the address when there is no history',
    [open('Accounts/1/link/contacts/2'), up, up, up, up],
    ['#Accounts/1/link/contacts/2', '#Accounts/1/link/contacts', '#Accounts/1', '#Accounts', '#Accounts'],
  ],
  [
    'Up skips a deleted record and its related screens, and Back never returns there',
    [
      open('Contacts'),
      open('Accounts'),
      tap('Accounts/1'),
      open('Accounts/1/link/contacts'),
      tap('Accounts/1/link/contacts/2'),
      lose('1'),
      up,
      back,
    ],
    [
      '#Contacts',
      '#Accounts',
      '#Accounts/1',
      '#Accounts/1/link/contacts',
      '#Accounts/1/link/contacts/2',
      '#Accounts',
      '#Contacts',
    ],
  ],
  [
    'Back skips a deleted record, but not one whose id contains the deleted id',
    [open('Contacts'), tap('Contacts/12'), tap('Contacts/1'), open('Accounts'), lose('1'), back],
    ['#Contacts', '#Contacts/12', '#Contacts/1', '#Accounts', '#Contacts/12'],
  ],
  [
    'deleting a record returns to the list',
    [open('Contacts'), tap('Contacts/1'), remove('1')],
    ['#Contacts', '#Contacts/1', '#Contacts'],
  ],
  [
    'Back skips earlier steps with the current address',
    [open('Contacts'), open('Accounts'), tap('Accounts/1'), open('Accounts'), lose('1'), back],
    ['#Contacts', '#Accounts', '#Accounts/1', '#Accounts', '#Contacts'],
  ],
  [
    'a second tap has no effect',
    [open('Accounts'), tap('Accounts/1'), tap('Accounts/1')],
    ['#Accounts', '#Accounts/1'],
  ],
])('%s', (_behaviour, moves, expected) => {
  const { shown } = setUpNavigation();
  for (const move of moves) move();
  expect(shown).toEqual(expected);
});

// The last two columns are the result as the very first request and the result once Contacts is
// open. An unknown address leads home while there is no current step, and to a 404 page
// afterwards. A missing dashlet at launch goes Up and ends at Accounts; later it only raises an
// alert, so Contacts stays. Missing create access gives 403 both times, because that case doesn't
// look at the current step.
test.each<[string, Partial<World>, string, string]>([
  ['Calls', { hiddenModules: ['Calls'] }, '#Accounts', 'error 404 Calls'],
  ['Accounts/1/link/nothing', {}, '#Accounts', 'error 404 Accounts/1/link/nothing'],
  ['a/b/c/d/e/f', {}, '#Accounts', 'error 404 a/b/c/d/e/f'],
  ['%E0%A4%A', {}, '#Accounts', 'error 404 %E0%A4%A'],
  ['__proto__', {}, '#Accounts', 'error 404 __proto__'],
  ['Settings', { missingViews: ['settings'] }, '#Accounts', 'error 404 Settings'],
  ['Dashboards/d9', {}, '#Accounts', '#Accounts'],
  ['Dashboards/d1/x9', {}, '#Accounts', '#Contacts'],
  ['Offline/TxLog', {}, '#Accounts', '#Accounts'],
  ['Calls/create', { readonlyModules: ['Calls'] }, 'error 403', 'error 403'],
])('"%s" shows an error, or the start screen at launch', (address, changes, atStart, later) => {
  const { shown } = setUpNavigation(changes);
  go(address);
  expect(shown).toEqual([atStart]);
  go('Contacts');
  go(address);
  expect(shown.at(-1)).toBe(later);
});

// When the chosen screen can't be shown, Accounts takes its place, and Search if Accounts is
// hidden, too.
test.each<[string, Partial<World>, string]>([
  ['Modules:Contacts', {}, '#Contacts'],
  ['Dashboards:d1:x1', {}, '#Dashboards/d1/x1'],
  ['Dashboards:d9', {}, '#Accounts'],
  ['Activities', { modules: ['Accounts', 'Activities'] }, '#Accounts'],
  ['Modules:Calls', { hiddenModules: ['Calls'] }, '#Accounts'],
  ['Modules:Calls', { hiddenModules: ['Calls', 'Accounts'] }, '#Search'],
])('with the start screen %s, opens a screen that can be shown', (default_view, changes, expected) => {
  const world = setUpNavigation({ ...changes, settings: { default_view } });
  go('');
  expect(world.shown).toEqual([expected]);
  // The setting survives even if another screen had to open, so a hidden module or missing
  // dashboard doesn't cost the user their choice.
  expect(world.settings).toEqual({ default_view });
});

test('forgets a start screen whose module is no longer on the server', () => {
  const { shown, settings } = setUpNavigation({ settings: { default_view: 'Modules:Gone' } });
  go('');
  expect(shown).toEqual(['#Accounts']);
  expect(settings).toEqual({});
});

/**
 * Converts to Accounts/1, from its `module` and `record` parameters.
 */
const page = 'bwc/index.php?module=Accounts&action=DetailView&record=1';

test('keeps an address and its data until the user has signed in', () => {
  const world = setUpNavigation({ isSignedIn: false });
  go(page, { data: { name: 'Acme' } });
  expect(world.shown).toEqual(['login']);
  // The address is recorded without showing its screen, which is what puts it in the browser.
  expect(location.hash).toBe(`#${page}`);

  world.isSignedIn = true;
  // Without a current step, the refresh has to read the address from the browser.
  app.navigation.history.clear();
  app.router.refresh();
  // The conversion still happens now, because the check for a sign-in comes before it and leaves
  // the first start unused.
  expect(world.shown).toEqual(['login', '#Accounts/1']);
  expect(world.place.data).toEqual({ name: 'Acme' });
});

test('opens a screen as before, with what lay on top of it, if the same user signs in after the session has expired', async () => {
  const world = setUpNavigation();
  const openForm = vi.fn();
  go('Contacts/create', { data: { name: 'Ann' } });
  const signIn = async (userId: string) => {
    app.navigation.history.clear();
    world.userId = userId;
    app.router.refresh();
    // Openings run asynchronously, so they get a turn before the calls are counted.
    await Promise.resolve();
    // The count is a running total: a 1 in the later checks means that the form didn't open again.
    return [world.place.data, openForm.mock.calls.length];
  };
  app.navigation.history.keepOpenings([openForm]);
  expect(await signIn('u1')).toEqual([{ name: 'Ann' }, 1]);
  // The user has closed the form on top meanwhile.
  expect(await signIn('u1')).toEqual([{ name: 'Ann' }, 1]);
  app.navigation.history.keepOpenings([openForm]);
  // Another user gets neither the data nor the form, though the address is the same.
  expect(await signIn('u2')).toEqual([undefined, 1]);
  // A user of another server can have the same id.
  go('Contacts/create', { data: { name: 'Ann' } });
  app.navigation.history.keepOpenings([openForm]);
  app.config.siteUrl = 'https://other.example';
  expect(await signIn('u2')).toEqual([undefined, 1]);
});

test.each([
  ['after what they have left unfinished', 'u1', ['#Contacts/1/edit', 'form', '#Accounts/1']],
  ['at once for another user', 'u2', ['#Accounts/1']],
])('a link that the user has followed before signing in again opens %s', async (_when, userId, expected) => {
  const world = setUpNavigation();
  const { history } = app.navigation;
  go('Contacts/1/edit');
  // Writes into the same list as the screens, so the check covers the order of both.
  history.keepOpenings([async () => world.shown.push('form')]);
  history.noteUnfinished();
  world.isSignedIn = false;
  go('Accounts/1');
  history.clear();
  location.hash = '#Accounts/1';
  Object.assign(world, { isSignedIn: true, userId });
  // Drops the edit screen and the login, so that only what follows the sign-in is compared.
  world.shown.length = 0;
  app.router.refresh();
  await expect.poll(() => world.shown).toEqual(expected);
});

test('before Back closes the app on the login screen, the user decides about what they have left unfinished', async () => {
  setUpNavigation();
  const exit = vi.spyOn(app.navigation.manager, 'exitApp');
  // The first answer keeps the app open and the second lets it close.
  const showConfirm = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  Object.assign(app, { dialogs: { showConfirm }, lang: { get: String } });
  go('Contacts/1/edit');
  app.navigation.history.keepOpenings([]);
  app.navigation.history.noteUnfinished();
  // Leaves Back without a target, while the note about unfinished input has to outlast the
  // clearing.
  app.navigation.history.clear();
  // `times` is also the number of exits expected: one question and no exit in the first round, two
  // questions and one exit in the second.
  for (const times of [0, 1]) {
    app.navigation.manager.navigate({ initiator: BACK });
    await expect.poll(() => showConfirm.mock.calls).toHaveLength(times + 1);
    // The manager continues only after the answer has resolved, so an exit would come a moment
    // after the question.
    await Promise.resolve();
    expect(exit).toHaveBeenCalledTimes(times);
  }
});

test('opens what lay on top of a screen after the last of several syncs', async () => {
  setUpNavigation();
  const opened: string[] = [];
  const openWizard = vi.fn(async () => opened.push('wizard'));
  const openForm = () => opened.push('form');
  const { history } = app.navigation;
  go('Leads/1');
  history.keepOpenings([openWizard, openForm]);
  // The next sync starts while the wizard still loads its record, and then another one while it is the only one open.
  for (const shown of [[], [openWizard], []]) {
    app.router.refresh();
    history.keepOpenings(shown);
  }
  // The wizard starts anew after every refresh, even when the list kept before it was empty.
  await expect.poll(() => openWizard).toHaveBeenCalledTimes(3);
  opened.length = 0;
  app.router.refresh();
  await expect.poll(() => opened).toEqual(['wizard', 'form']);
});

test('opens the other screens that lay on top of one that fails', async () => {
  setUpNavigation();
  const openForm = vi.fn();
  go('Leads/1');
  app.navigation.history.keepOpenings([
    () => {
      // One opening throws at once and the next returns a rejected promise. Neither may stop the
      // form after them.
      throw new Error('broken');
    },
    () => Promise.reject(new Error('broken')),
    openForm,
  ]);
  app.router.refresh();
  await expect.poll(() => openForm.mock.calls).toHaveLength(1);
});

test('opens a link that arrives during a sync after the sync', () => {
  const world = setUpNavigation();
  app.isSynced = false;
  go('');
  // With a sync under way the manager only keeps the request, hence the single "sync" below. The
  // newer address replaces the empty one.
  app.tarvo._isSyncing = true;
  go('Contacts/create', { data: { name: 'Ann' } });
  expect(world.shown).toEqual(['sync']);

  app.isSynced = true;
  app.navigation.history.clear();
  app.router.refresh();
  expect(world.shown).toEqual(['sync', '#Contacts/create']);
  expect(world.place.data).toEqual({ name: 'Ann' });
});

test("opens an address of the server's web pages at the start, even after a sync", () => {
  const { shown } = setUpNavigation();
  app.isSynced = false;
  go(page);
  app.isSynced = true;
  // The request before the sync was turned away ahead of the conversion, so this one still counts
  // as the first and is converted. The third is not, and ends as an unknown address.
  go(page);
  go(page);
  expect(shown).toEqual(['sync', '#Accounts/1', `error 404 ${page}`]);
});

test('a tap in a list on top of a record opens the same record again', () => {
  const world = setUpNavigation();
  go('Accounts/1');
  // Anything open on top means that the record isn't really on show, so the tap isn't taken for a
  // repeated one.
  world.openings = [() => undefined];
  tap('Accounts/1')();
  expect(world.shown).toEqual(['#Accounts/1', '#Accounts/1']);
});

test('keeps the screen and the history when a screen refuses to close', () => {
  const world = setUpNavigation();
  for (const address of ['Contacts', 'Contacts/1', 'Accounts']) go(address);
  // Back from Accounts now has to pass over Contacts/1 and reach Contacts.
  app.navigation.manager.forbidStep({ modelId: '1' });
  const answers: ((answer?: { cancel: boolean }) => void)[] = [];
  const layout = () => ({ onBeforeLeave: ({ callback }: LeaveQuestion) => answers.push(callback) });
  world.layouts = [layout(), layout()];
  const callback = vi.fn();
  app.navigation.manager.navigate({ initiator: BACK, callback });
  // One layout agrees, but the request stays undecided until the other has answered.
  answers[0]?.();
  expect(callback).not.toHaveBeenCalled();
  answers[1]?.({ cancel: true });
  expect(callback.mock.calls).toEqual([[{ cancel: true }]]);
  // The forbidden step is still listed: Back skips it when choosing a target, and a refused move
  // removes nothing.
  expect(app.navigation.history.getSteps().map(({ url }) => url)).toEqual(['#Contacts', '#Contacts/1']);

  world.layouts = [];
  const exit = vi.spyOn(app.navigation.manager, 'exitApp');
  back();
  expect(world.shown.at(-1)).toBe('#Contacts');
  expect(exit).not.toHaveBeenCalled();
  // No earlier step is left and nothing is unfinished, so the app closes without a question and
  // within the same call.
  back();
  expect(exit).toHaveBeenCalled();
});

test('tells extensions the addresses of the current screen and the one before', () => {
  setUpNavigation();
  go('Accounts');
  app.router.redirect('Accounts/1');
  expect([app.router.getFragment(), app.router.getPreviousFragment()]).toEqual(['Accounts/1', 'Accounts']);
});
