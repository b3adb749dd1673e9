import { beforeEach, expect, test, vi } from 'vitest';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import { awaitHere } from '../../app/screens/await-here';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import { type Breadcrumb, followBreadcrumbs } from '../../framework/breadcrumbs';
import type { Emitter } from '../../framework/emitter';
import { requests } from '../../framework/records/test-app';
import { Picker, read, setUpScreens } from './test-screens';

beforeEach(() => setUpScreens());

const go = (url: string) => app.controller.navigate(url);
const openPicker = (options = {}) => app.controller.loadScreen({ view: Picker, isDynamic: true, ...options });

const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

/** Returns the addresses requested since the last call, and answers those requests. */
function takeRequests(): string[] {
  const lines = requests.map(({ line }) => line);
  for (const request of requests) request.answer({ id: request.line.split('/')[1], records: [] });
  requests.length = 0;
  return lines;
}

test('a dynamic screen covers another one until the user goes back', () => {
  go('Accounts');
  go('Accounts/a1');
  expect(read()).toBe('Accounts: detail Accounts a1');
  openPicker({ headerConfig: { title: 'Choose' } });
  expect(read()).toBe('Choose: picker');
  app.controller.goBack();
  expect(read()).toBe('Accounts: detail Accounts a1');
  app.controller.goBack();
  expect(read()).toBe('Accounts: list Accounts');
});

test("the device's Back button undoes and closes what was opened last", () => {
  go('Accounts');
  go('Accounts/a1');
  const [picker] = openPicker();
  const done: string[] = [];
  // The picker first returns to its normal state, but not while a menu covers it.
  Object.assign(picker ?? {}, { handleBackButtonAction: () => !done.includes('undo') && done.push('undo') });
  app.activeComponents.add({ onClose: () => done.push('menu') });
  const screens = [1, 2, 3, 4].map(() => {
    app.controller.handleBackButton();
    return read();
  });
  expect(done).toEqual(['menu', 'undo']);
  const [record, list] = ['Accounts: detail Accounts a1', 'Accounts: list Accounts'];
  expect(screens).toEqual([': picker', ': picker', record, list]);
});

test.each([
  ['stays', () => {}, true],
  ['opens another screen', () => go('Contacts'), false],
  ['opens a dynamic screen', () => openPicker(), false],
  ['returns until then', () => [openPicker(), app.controller.goBack()], true],
])('what waits for an answer only goes on there: the user %s', async (_way, move, goesOn) => {
  go('Accounts');
  const answer = awaitHere(nextTurn().then(() => 'answer'));
  move();
  expect(await answer).toBe(goesOn ? 'answer' : undefined);
});

test('a refused link keeps a dynamic screen open, any other link closes it', () => {
  go('Accounts');
  openPicker();
  app.controller.navigate('#Accounts', { initiator: NavigationInitiator.LIST });
  expect(read()).toBe(': picker');
  go('Contacts');
  expect(read()).toBe('Contacts: list Contacts');
  expect(app.controller.layoutManager.isDynamicLayoutLoaded()).toBe(false);
});

test('dynamic screens and the screens below them can keep the user from leaving', () => {
  go('Accounts/a1');
  const covered = app.controller.layoutManager.getRecordLayout()?.getMainView();
  const [picker] = openPicker();
  const refuse = vi.fn(({ callback }: LeaveQuestion) => callback({ cancel: true }));
  Object.assign(picker ?? {}, { onBeforeLeave: refuse });
  app.controller.goBack();
  app.controller.handleBackButton();
  expect([read(), refuse.mock.calls.length]).toEqual([': picker', 2]);
  Object.assign(picker ?? {}, { onBeforeLeave: undefined });
  Object.assign(covered ?? {}, { onBeforeLeave: refuse });
  go('Contacts');
  expect([read(), refuse.mock.calls.length]).toEqual([': picker', 3]);
  app.controller.goBack();
  expect(read()).toBe('Accounts: detail Accounts a1');
});

test('a screen can open another one as soon as it appears', () => {
  go('Accounts');
  const onAfterShow = () => {
    go('Contacts');
    return true;
  };
  app.controller.navigate('Accounts/a1', { data: { onAfterShow } });
  expect(read()).toBe('Contacts: list Contacts');
  app.controller.goBack();
  expect(read()).toBe('Accounts: detail Accounts a1');
});

test.each([
  ['a short pause', 0, [], []],
  ['a longer pause', 5000, ['read Accounts/a1'], ['read Accounts']],
  ['setting back the clock', -5000, ['read Accounts/a1'], ['read Accounts']],
])('after %s the app loads %j, and on going back %j', (_case, duration, visible, hidden) => {
  go('Accounts');
  go('Accounts/a1');
  takeRequests();
  app.controller.layoutManager.onAppPause();
  app.tarvo.timePaused = Date.now() - duration;
  app.controller.layoutManager.onAppResume();
  expect(takeRequests()).toEqual(visible);
  app.controller.goBack();
  expect(takeRequests()).toEqual(hidden);
});

test('on return a screen still has its content, scroll position and focus', async () => {
  go('Accounts');
  expect(takeRequests()).toEqual(['read Accounts']);
  const list = document.querySelector('.scroll');
  if (!list) throw new Error('There is no list.');
  list.innerHTML = '<p style="height: 900px">rows</p><button>row</button>';
  const row = list.querySelector('button');
  list.setAttribute('style', 'height: 100px; overflow: auto');
  row?.focus();
  list.scrollTop = 300;
  go('Accounts/a1');
  await expect.poll(() => document.activeElement?.tagName).toBe('H1');
  app.controller.goBack();
  await expect.poll(() => document.activeElement).toBe(row);
  expect(document.querySelector('.scroll')).toBe(list);
  expect(list.scrollTop).toBe(300);
  expect(takeRequests()).toEqual(['read Accounts/a1']);
});

test('on return the focus is in the same row, also if it has been drawn again', async () => {
  go('Accounts');
  const row = document.createElement('article');
  const draw = () => {
    row.innerHTML = '<button hidden>Select</button><button>Mill</button>';
  };
  draw();
  document.querySelector('.scroll')?.append(row);
  row.querySelector<HTMLElement>('button:not([hidden])')?.focus();
  go('Accounts/a1');
  await expect.poll(() => document.activeElement?.tagName).toBe('H1');
  draw();
  app.controller.goBack();
  await expect.poll(() => document.activeElement?.textContent).toBe('Mill');
});

test('the title takes the focus from a button that disappears when the user tries again', async () => {
  go('Accounts');
  const notice = document.createElement('div');
  notice.role = 'alert';
  notice.innerHTML = '<button>Try again</button>';
  document.querySelector('.scroll')?.append(notice);
  const button = notice.querySelector('button');
  button?.addEventListener('click', () => notice.remove());
  button?.focus();
  button?.click();
  expect(document.activeElement?.tagName).toBe('H1');
});

test.each([
  ['another screen', () => go('Accounts/a1')],
  ['a picker', () => openPicker()],
])('on the next morning, the screen below %s still has its scroll position', (_what, cover) => {
  go('Accounts');
  const list = document.querySelector('.scroll');
  if (!list) throw new Error('There is no list.');
  list.innerHTML = '<p style="height: 900px">rows</p>';
  list.setAttribute('style', 'height: 100px; overflow: auto');
  list.scrollTop = 300;
  cover();
  app.controller.layoutManager.onAppPause();
  vi.setSystemTime(Date.now() + 24 * 60 * 60 * 1000);
  app.controller.layoutManager.onAppResume();
  vi.useRealTimers();
  app.controller.goBack();
  expect(document.querySelector('.scroll')).toBe(list);
  expect(list.scrollTop).toBe(300);
});

test('a screen that was opened on another day is loaded again, also if the app was started on this one', () => {
  vi.setSystemTime(Date.now() + 24 * 60 * 60 * 1000);
  go('Accounts');
  takeRequests();
  vi.useRealTimers();
  const { layoutManager } = app.controller;
  for (const expected of [['read Accounts'], []]) {
    app.tarvo.timePaused = Date.now();
    layoutManager.onAppResume();
    expect(takeRequests()).toEqual(expected);
  }
});

test('keeps the last ten screens, and reloads what a save has changed in them', async () => {
  const { layoutCache } = app.controller.layoutManager;
  go('Accounts');
  const list = app.controller.layoutManager.getRootLayout();
  for (let id = 1; id <= 9; id++) go(`Accounts/${id}`);
  go('Accounts');
  go('Accounts/10');
  expect(layoutCache.count()).toBe(10);
  expect(
    layoutCache
      .entries()
      .map(([, { model }]) => model?.id)
      .join(),
  ).toBe('2,3,4,5,6,7,8,9,,10');
  takeRequests();

  const model = app.data.createBean('Accounts', { id: '11' });
  app.controller.onEditViewSave({ options: { model, isCreate: true, skipNavigation: true } });
  await nextTurn();
  go('Accounts');
  expect(app.controller.layoutManager.getRootLayout()).toBe(list);
  expect(takeRequests()).toEqual(['read Accounts']);
});

test('has no more listeners and elements after many rounds than after the first', () => {
  const openManyScreens = () => {
    for (const module of ['Accounts', 'Contacts', 'Calls']) {
      go(module);
      for (let id = 1; id <= 5; id++) go(`${module}/${id}`);
      go(`${module}/1/edit`);
      openPicker();
      openPicker({ fullScreen: true });
      app.controller.goBack();
      go(`${module}/create`);
      openPicker();
    }
    app.controller.layoutManager.invalidateLayouts({ list: { modules: ['Calls'], isObsolete: true } });
    go('Accounts');
    takeRequests();
    return { listeners: countListeners(app.events), elements: document.querySelectorAll('*').length };
  };
  const first = openManyScreens();
  expect([openManyScreens(), openManyScreens(), openManyScreens()]).toEqual([first, first, first]);
});

function countListeners(emitter: Emitter): number {
  const handlers: Record<string, unknown[]> = Reflect.get(emitter, '_events');
  return Object.values(handlers).flat().length;
}

test('frees hidden screens when memory is low, but keeps those below a dynamic screen', () => {
  go('Accounts');
  go('Accounts/a1');
  const kept = app.controller.layoutManager.layoutCache.entries().map(([, layout]) => layout);
  openPicker();
  app.controller.layoutManager._clean();
  expect(kept.map(({ disposed }) => disposed)).toEqual([true, false]);
  app.controller.clean({ disposeAll: true });
  expect(kept.map(({ disposed }) => disposed)).toEqual([true, true]);
  expect(read()).toBe('');
});

test('saving in a related list opens the new record, and updates its account', async () => {
  go('Accounts/a1');
  takeRequests();
  go('Accounts/a1/link/contacts/create');
  const model = app.controller.layoutManager.getRecordLayout()?.model;
  const parentModel = { module: 'Accounts', id: 'a1' };
  if (!model) throw new Error('There is no new contact.');
  model.set({ id: 'c1' });
  app.controller.onEditViewSave({ options: { model, parentModel, isCreate: true } });
  await nextTurn();
  expect(read()).toBe('LBL_RELATED_MODULE: detail Contacts c1');
  expect(takeRequests()).toEqual(['read Accounts/a1/link/contacts/c1']);
  go('Accounts');
  takeRequests();
  app.controller.goBack();
  app.controller.goBack();
  expect(read()).toBe('Accounts: detail Accounts a1');
  expect(takeRequests()).toEqual(['read Accounts/a1']);
});

test.each<[string, failing: string | undefined, string]>([
  ['then returns to the record', undefined, 'Accounts: detail Accounts a1'],
  ['keeps the list open when one of them fails', 'c2', 'LBL_ASSOC: selection-list Contacts'],
])('links chosen records one after the other, and %s', async (_case, failing, expected) => {
  go('Accounts/a1');
  go('Accounts/a1/link/contacts/associate');
  takeRequests();
  const { _header } = app.controller.layoutManager.getRootLayout() ?? {};
  const finish = () => _header?.trigger('component:action', { name: 'header:save:click' });
  finish();
  await nextTurn();
  for (const id of ['c1', 'c2', 'c3']) {
    expect(requests.map(({ line }) => line)).toEqual([`create Accounts/a1/link/contacts/${id}`]);
    const [request] = requests.splice(0);
    if (id === failing) request?.fail(500);
    else request?.answer({ record: {}, related_record: { id } });
    await nextTurn();
  }
  expect(read()).toBe(expected);
  if (!failing) return;
  // Only this one is left to do.
  takeRequests();
  await nextTurn();
  finish();
  await nextTurn();
  expect(takeRequests()).toEqual([`create Accounts/a1/link/contacts/${failing}`]);
});

test('on a tablet the focus moves from the list to the opened record, and back', async () => {
  setUpScreens({ isTablet: true });
  go('Accounts');
  const row = document.createElement('button');
  document.querySelector('#content .scroll')?.append(row);
  row.focus();
  for (const address of ['Accounts/a1', 'Accounts/create']) {
    go(address);
    await expect.poll(() => document.activeElement?.matches('#content-child h1')).toBe(true);
    go('Accounts');
    await expect.poll(() => document.activeElement).toBe(row);
  }
});

test('on a tablet a screen that covers a form can take the focus', () => {
  setUpScreens({ isTablet: true });
  go('Accounts/a1/edit');
  const onAfterShow = vi.spyOn(Picker.prototype, 'onAfterShow').mockImplementation(function (this: Picker) {
    this.$el.attr('tabindex', 0).trigger('focus');
  });
  const [picker] = openPicker({ fullScreen: true });
  expect(document.activeElement).toBe(picker?.el);
  onAfterShow.mockRestore();
});

test.each(['#content', '#content-child'])(
  'on a tablet the focus returns to the pane %s after a screen that covered both',
  async (pane) => {
    setUpScreens({ isTablet: true });
    go('Accounts');
    go('Accounts/a1');
    const opener = document.createElement('button');
    document.querySelector(`${pane} .scroll`)?.append(opener);
    opener.focus();
    openPicker({ fullScreen: true });
    app.controller.goBack();
    await expect.poll(() => document.activeElement).toBe(opener);
  },
);

test('a tablet shows list and record side by side, and covers the list while the record is edited', () => {
  setUpScreens({ isTablet: true });
  const look = () => [read(), read('#content-child'), isRecordPaneOpen(), isListCovered()];
  const list = 'Accounts: list Accounts';
  go('Accounts');
  expect(look()).toEqual([list, '', false, false]);
  go('Accounts/a1');
  expect(look()).toEqual([list, 'Accounts: detail Accounts a1', true, false]);
  go('Accounts/a1/edit');
  expect(look()).toEqual([list, 'LBL_EDIT: edit Accounts a1', true, true]);
  openPicker({ fullScreen: true });
  expect(look()).toEqual([': picker', 'LBL_EDIT: edit Accounts a1', false, false]);
  openPicker();
  expect(look()).toEqual([': picker', ': picker', true, true]);
  app.controller.goBack();
  expect(look()).toEqual([': picker', 'LBL_EDIT: edit Accounts a1', false, false]);
  app.controller.goBack();
  expect(look()).toEqual([list, 'LBL_EDIT: edit Accounts a1', true, true]);
  go('Accounts');
  expect(look()).toEqual([list, '', false, false]);
});

const isRecordPaneOpen = () => document.body.classList.contains('show-content-child');
const isListCovered = () => document.querySelector('#content[inert] .overlay') !== null;

test.each([
  ['#Configure/crm.example/sally/Leads', '#Configure'],
  ['Accounts/a1?name=Amber', 'Accounts/a1'],
])('crash reports contain no names from the address %s', (address, route) => {
  const crumbs: Breadcrumb[] = [];
  followBreadcrumbs((crumb) => crumbs.push(crumb));
  app.navigation.manager.navigate = () => {};
  go(address);
  followBreadcrumbs();
  expect(crumbs).toEqual([{ label: 'navigate', route }]);
});
