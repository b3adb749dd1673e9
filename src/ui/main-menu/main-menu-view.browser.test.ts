/*
 * Runs the menu in a real browser with the app's styles and templates, because focus, scrolling
 * and dragging depend on actual layout. Before each test the page, the services and the menu are
 * built anew, and the menu is started. The mock saveOrder also serves as the settings store:
 * reading the setting returns the value of the last save. Tests act through clicks, keys, touches
 * or app events, and then check the DOM, the focus and the saved order.
 */
import '../../styles';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { icons } from '../../app/config/icons';
import { ActiveComponents } from '../../app/screens/active-components';
import type { ScreenChange } from '../../app/screens/controller';
import { app } from '../../framework/app';
import { StaticView } from '../static-view';
import { registerTemplateHelpers } from '../template-helpers';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { sendGestures } from '../touch/gestures';
import { Finger } from '../touch/test-finger';
import { MainMenuView } from './main-menu-view';

/**
 * The menu lies beside the wrapper, not in it, so the page can be hidden from assistive technology
 * while the menu stays reachable.
 */
const FRAME = `
  <div id="tarvo">
    <nav id="menu-left"></nav>
    <div id="wrapper"><button id="opener">Menu</button><main id="content"></main><div id="content-overlay"></div></div>
  </div>`;

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

/** Home dashboards. Only the first has content. */
const dashboards = {
  getDashboards: () => ['d1', 'd2'].map((id) => ({ id, get: () => 'Sales' })),
  getDashboardDashlets: (id: string) => (id === 'd1' ? [{}] : []),
};

sendGestures();

let menu: MainMenuView;
const saveOrder = vi.fn();

beforeEach(() => {
  document.body.innerHTML = FRAME;
  // This also clears lastCall, from which getSetting reads, so the order saved by one test doesn't
  // reach the next.
  saveOrder.mockClear();
  setUpApp();
  registerTemplateHelpers();
  registerTemplates(app.template);
  const { config, lang, metadata } = app;
  // The modules start with different letters, which getOrder relies on. The user's get returns p1
  // for any field, so the picture counts as present and is loaded.
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    api: { isAuthenticated: () => true, buildFileURL: () => PICTURE, getDownloadToken: () => '' },
    config: { ...config, siteUrl: 'https://crm.example/', errorEmulation: {}, ui: { ...config.ui, icons } },
    controller: { ...app.controller, getScreenContext: () => ({ module: 'Calls' }) },
    lang: { ...lang, getAppString: () => undefined, getModuleName: (module: string) => module },
    metadata: { ...metadata, getModuleNames: () => ['Accounts', 'Calls', 'Notes', 'Tasks'] },
    settingsStore: { getSetting: () => saveOrder.mock.lastCall?.[0].value, setSetting: saveOrder },
    supportedFeatures: { dashboards: true },
    user: { ...app.user, id: 'sally', attributes: { full_name: 'Sally Brandt' }, get: () => 'p1' },
  });
  Object.assign(app.tarvo, { dashboards });
  app.componentRegistry.registerComponent({ baseType: 'about', cmp: StaticView });
  app.componentRegistry.registerComponent({ baseType: 'list', cmp: StaticView });
  menu = app.view.createView({ name: MainMenuView, el: '#menu-left' });
  // Without this, the menu wouldn't react to app:view:change, which several tests trigger.
  menu.bindGlobalEvents();
  menu.start();
});

// Disposing closes the menu first, which gives the page back before the next test replaces the
// body.
afterEach(() => menu.dispose());

function find(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector}`);
  return element;
}

function openByButton(): void {
  const opener = find('#opener');
  opener.onclick = () => menu.toggleMenu();
  // A click from a script doesn't move the focus, so the button is focused first. The menu is
  // expected to return the focus to it on closing.
  opener.focus();
  opener.click();
}

const getLinks = (selector = '.menu-item__link') =>
  [...document.querySelectorAll(selector)].map((entry) => entry.getAttribute('href'));

test("links to the modules, and to the app's own screens that are available", () => {
  const modules = ['#Accounts', '#Calls', '#Notes', '#Tasks'];
  expect(getLinks()).toEqual([
    '#Dashboards/d1',
    ...modules,
    '#About',
    'https://crm.example/?mobile=0',
    '#logout',
  ]);
  class SearchView extends StaticView {}
  app.componentRegistry.registerComponent({ baseType: 'list', module: 'Search', cmp: SearchView });
  menu.render();
  expect(getLinks()[1]).toBe('#Search');
  // The view is still registered, but without access to the module its link has to go.
  app.acl.hasAccess = (_action, module) => module !== 'Search';
  menu.render();
  expect(getLinks()).not.toContain('#Search');
});

// The opener lies outside the menu and also toggles it. If a tap there closed the menu and then
// reached the toggle as well, the menu would open again.
test.each<[way: string, close: () => unknown]>([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['the Back button', () => app.activeComponents.closeRecent()],
  ['a tap outside', () => find('#content').click()],
  ['a tap on the button that opened it', () => find('#opener').click()],
  ['a swipe outside', () => new Finger(find('#content')).move(-50, 0).lift()],
  ['another screen', () => app.events.trigger('app:view:change', { module: 'Notes' })],
])('%s closes the menu and makes the page usable again', async (_way, close) => {
  openByButton();
  expect(menu.isOpened()).toBe(true);
  expect(document.activeElement).toBe(menu.el);
  await close();
  expect(menu.isOpened()).toBe(false);
  // isOpened changes at once, but the focus may return a little later, hence the polling.
  await expect.poll(() => document.activeElement).toBe(find('#opener'));
  expect(document.querySelectorAll('.show-menu-left, #wrapper[aria-hidden]')).toHaveLength(0);
  // The button must work again after closing, which fails if the page is still blocked.
  find('#opener').click();
  expect(menu.isOpened()).toBe(true);
});

test('the focus stays in the open menu', async () => {
  menu.toggleMenu(true, true);
  const links = [...document.querySelectorAll<HTMLElement>('#menu-left a')];
  links.at(-1)?.focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(menu.el);
  // Shift stays down while a script moves the focus out of the menu. This stands for tabbing
  // backwards, so the focus must land on the last link and not on the panel.
  await userEvent.keyboard('{Shift>}');
  find('#opener').focus();
  expect(document.activeElement).toBe(links.at(-1));
  await userEvent.keyboard('{/Shift}');
});

test('answering a dialog over the menu leaves the menu open', async () => {
  menu.toggleMenu(true, true);
  const question = document.createElement('dialog');
  question.innerHTML = '<button>OK</button>';
  // The dialog is outside the menu's element, so a click in it must not count as a tap outside.
  // The first Escape belongs to the dialog, and only the next one to the menu.
  find('#tarvo').append(question);
  question.showModal();
  find('dialog button').onclick = () => question.close();
  find('dialog button').click();
  expect([question.open, menu.isOpened()]).toEqual([false, true]);
  question.showModal();
  await userEvent.keyboard('{Escape}');
  expect([question.open, menu.isOpened()]).toEqual([false, true]);
  await userEvent.keyboard('{Escape}');
  expect(menu.isOpened()).toBe(false);
});

const getOrder = () => menu.menuItems.map(({ route }) => route.charAt(0)).join('');

// Tasks, at index 3, is dragged. Dropped on index 0 it lands behind Accounts, and on the title,
// index -1, it becomes the first. Index 2 is already the entry before it, so nothing changes and
// nothing is saved.
test.each<[onto: string, selector: string, expected: string]>([
  ['another entry, and moves behind it', '[data-index="0"]', 'ATCN'],
  ['the title, and becomes the first', '[data-index="-1"]', 'TACN'],
  ['the entry before it, and stays in place', '[data-index="2"]', 'ACNT'],
  ['something else, and stays in place', '#me', 'ACNT'],
])('an entry is dragged onto %s', (_onto, selector, expected) => {
  menu.toggleMenu(true, true);
  // The drag starts after the finger has rested for a while. The fake clock must be on before the
  // finger goes down, so that this wait can be skipped.
  vi.useFakeTimers();
  const entry = find('[data-index="3"] .menu-item__link');
  const start = getCentre(entry);
  const finger = new Finger(entry, start);
  vi.advanceTimersByTime(500);
  vi.useRealTimers();
  const [x, y] = getCentre(find(selector));
  // The finger moves by a distance from its start, not to a position, so the start is subtracted.
  finger.move(x - start[0], y - start[1]).lift();
  expect(getOrder()).toBe(expected);
  expect(saveOrder).toHaveBeenCalledTimes(expected === 'ACNT' ? 0 : 1);
  expect(find('.area--clone').childElementCount).toBe(0);
});

function getCentre(element: HTMLElement): [x: number, y: number] {
  const { left, top, width, height } = element.getBoundingClientRect();
  return [left + width / 2, top + height / 2];
}

test('an entry that is moved by keyboard keeps the focus', async () => {
  menu.toggleMenu(true, true);
  find('[data-index="1"] .grip').focus();
  // Calls goes from ACNT to CANT, stays there on the second ArrowUp, and then moves down through
  // ACNT to ANCT.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowDown}{ArrowDown}');
  expect(getOrder()).toBe('ANCT');
  expect(document.activeElement?.closest('li')?.textContent).toContain('Calls');
  expect(menu.isOpened()).toBe(true);
});

/**
 * The class on the parent and the attribute on the link are set separately, so the selector
 * demands both.
 */
const CURRENT = '.current > [aria-current="page"]';

// The root wins over the module, so a Notes screen within a dashboard marks the dashboard. TxLog
// maps to the Offline entry, which this menu doesn't have, so no entry is marked.
test.each<[ScreenChange, current: string[]]>([
  [{ module: 'Notes', modelId: 'n1' }, ['#Notes']],
  [{ module: 'Tasks', parentModule: 'Accounts' }, ['#Tasks']],
  [{ root: 'About', module: 'About' }, ['#About']],
  [{ root: 'Dashboards', dashboardId: 'd1', module: 'Notes' }, ['#Dashboards/d1']],
  [{ module: 'TxLog' }, []],
])('the entry for the screen %j is marked as current', (screen, expected) => {
  expect(getLinks(CURRENT)).toEqual(['#Calls']);
  app.events.trigger('app:view:change', screen);
  expect(getLinks(CURRENT)).toEqual(expected);
  // A dynamic change names no module. If it weren't ignored, no link would match and the mark
  // would vanish.
  app.events.trigger('app:view:change', { isDynamic: true });
  expect(getLinks(CURRENT)).toEqual(expected);
});

test('the menu is scrolled to the top for the next user', () => {
  // The menu must be lower than its content, or it couldn't scroll and the check for 0 would prove
  // nothing.
  find('#menu-left').style.height = '200px';
  const getTop = () => find('.menu__inner').scrollTop;
  find('.menu__inner').scrollTop = 100;
  expect(getTop()).toBe(100);
  menu.start();
  expect(getTop()).toBe(0);
});

test('an entry of an extension can run a handler', () => {
  const handler = vi.fn();
  app.customizationApi.registerMainMenuItem({ label: 'Scan', handler });
  menu.render();
  menu.toggleMenu(true, true);
  // The entry has no rank, so it follows the four modules at index 4.
  find('[data-index="4"] .menu-item__link').click();
  expect(handler).toHaveBeenCalledTimes(1);
  expect(app.controller.navigate).not.toHaveBeenCalled();
  expect(menu.isOpened()).toBe(false);
});

test('shows the picture only to its own user, otherwise the initials', async () => {
  const getIcon = () => find('.menu-user__icon');
  await expect.poll(() => getIcon().className).toContain('withPicture');
  // Rendering replaces the icon's element, so the image that was loaded has to be put back without
  // another download.
  menu.render();
  expect(getIcon().querySelector('img')?.src).toBe(PICTURE);
  // The empty picture value prevents a new download, and the image kept from before belongs to
  // sally, so the initials remain.
  Object.assign(app.user, { id: 'max', attributes: { full_name: 'Max Weller' }, get: () => '' });
  menu.start();
  expect(getIcon().textContent).toBe('MW');
});
