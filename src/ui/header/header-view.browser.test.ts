/*
 * These tests render the header and its edit variant in a real browser page and judge them by the
 * DOM and by the actions they request. The setup builds an app with stubbed services and one
 * account record, which the tests share with the header as its model. Tests register their record
 * actions first, then open a header, then play user gestures or trigger the events that a server
 * request would cause on the record. Opened headers are collected and disposed after the test,
 * because on a phone their menus share one element of the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { icons } from '../../app/config/icons';
import { DeviceOrientationManager, Orientation } from '../../app/device/orientation-manager';
import { ActiveComponents } from '../../app/screens/active-components';
import type { HeaderConfig } from '../../app/screens/header-config';
import { createRefusal } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TextDirection } from '../../framework/language/language';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { State } from '../../offline/offline-mode';
import type { RecordAction } from '../record-actions/record-action';
import { RightMenuView } from '../right-menu/right-menu-view';
import { StaticView } from '../static-view';
import { registerTemplateHelpers } from '../template-helpers';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { ActionsBarView } from './actions-bar-view';
import { HeaderEditView } from './header-edit-view';
import { HeaderView } from './header-view';
import './header.css';

/**
 * The parent view of the tested headers. Its menu type corresponds to the action type
 * "right-menu-calendar" that addAction registers.
 */
class CalendarScreen extends StaticView {
  menuType = 'calendar';
}

/**
 * A new record for each test. The header listens to it, so triggering events on it plays the part
 * of a server request.
 */
let model: TarvoBean;

// setUpApp has to come first, because the later steps extend what it puts into the app, such as
// the alerts and the configuration. The two elements are the place for the header and the place
// where a phone header puts its menu.
beforeEach(() => {
  document.body.innerHTML = '<div id="wrapper"></div><div id="right-menu"></div>';
  setUpApp();
  registerTemplateHelpers();
  registerTemplates(app.template);
  // The spreads keep the other settings of the app. With isTablet false, the header puts its menu
  // into #right-menu instead of a container of its own.
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    alert: { ...app.alert, dismissAlerts: vi.fn() },
    config: { ...app.config, ui: { ...app.config.ui, icons } },
    deviceOrientationManager: new DeviceOrientationManager(),
    Orientation,
    dialogs: { showActionSheet: vi.fn() },
    isTablet: false,
    network: { type: 'wifi' },
    offlineEnabled: false,
    supportedFeatures: {},
  });
  Object.assign(app.controller, { layoutManager: { isDynamicLayoutLoaded: () => false } });
  // The header asks the registry for the class of its menu under this name, and goes without a
  // menu if it gets none.
  app.componentRegistry.registerComponent({ baseType: 'right-menu', cmp: RightMenuView });
  model = app.data.createBean('Accounts', { id: 'a1' });
});

const opened: HeaderView[] = [];

// splice(0) returns the headers and empties the list at once, so the next test starts without
// them. Some tests dispose a header themselves, so dispose must tolerate a second call.
afterEach(() => {
  for (const header of opened.splice(0)) header.dispose();
});

/**
 * Attaches the header to the page before it renders, since an element outside the document can't
 * get the focus and document-wide queries wouldn't find it. onAfterShow then follows as on a real
 * screen.
 */
function open<View extends HeaderView>(config: HeaderConfig, viewClass: new () => View): View {
  const parentView = app.view.createView({ name: CalendarScreen, model });
  const header = app.view.createView<HeaderView>({ name: viewClass, config, model, parentView }) as View;
  document.querySelector('#wrapper')?.append(header.el);
  header.render();
  header.onAfterShow();
  opened.push(header);
  return header;
}

/** The names of the visible buttons. */
function getButtons(): string {
  // Looks in the whole document, so headers that are still attached count too. A button is hidden
  // if it or an element around it has the class "hide"; style sheets play no part here. Icon
  // buttons are named by their aria-label, the others by their text.
  const buttons = [...document.querySelectorAll<HTMLElement>('.header__inner button')];
  const visible = buttons.filter((button) => !button.closest('.hide'));
  return visible.map((button) => button.ariaLabel ?? button.textContent).join();
}

/**
 * The two types offer the same action in the right menu of the calendar screen and behind the
 * caret of the edit header. The given properties come last, so a test can replace the handler or
 * the label.
 */
function addAction(name: string, action: Partial<RecordAction> = {}): void {
  const types = ['right-menu-calendar', 'edit-menu'];
  app.customizationApi.registerRecordAction({ name, label: name, types, handler: vi.fn(), ...action });
}

// The names come in the order of the document, not of the settings: save before cancel in the
// settings still gives the cancel button first.
test.each<[HeaderConfig, buttons: string]>([
  [{}, ''],
  [{ mainMenu: true, search: true }, 'LBL_MOBILE_MAIN_MENU,LBL_MOBILE_SEARCH'],
  [{ back: true, dashboardHome: true }, 'LBL_MOBILE_BACK,LBL_MOBILE_ALL_DASHLETS'],
  [{ save: true, cancel: true }, 'LBL_CANCEL_BUTTON_LABEL,LBL_SAVE_BUTTON_LABEL'],
  [{ save: true, saveLabel: 'Send', cancel: true, cancelLabel: 'Discard' }, 'Discard,Send'],
  // No action is available.
  [{ rightMenu: true }, ''],
])('a header with the settings %j has the buttons %s', (config, buttons) => {
  const header = open(config, HeaderView);
  expect(getButtons()).toBe(buttons);
  // Without a merge the former settings are gone. Merged, the second row would keep its main menu
  // and search buttons beside the back button.
  header.setConfig({ back: true }, { isMerge: false });
  expect(getButtons()).toBe('LBL_MOBILE_BACK');
});

/** Records the names of the actions that the header requests from its screen. */
function hearActions(header: HeaderView): string[] {
  const names: string[] = [];
  header.on('component:action', ({ name }) => names.push(name));
  return names;
}

// The expected order is that of the elements in the document, which is why the title's
// "header:click" stands between the buttons.
test('every button requests its action from the screen', () => {
  const header = open(
    { back: true, mainMenu: true, search: true, dashboardHome: true, save: true },
    HeaderView,
  );
  const actions = hearActions(header);
  // trigger also reaches hidden elements. The cancel button isn't among the settings, yet it adds
  // the second "header:cancel:click"; the first comes from the back button.
  header.$('.header-title, .header__inner button').trigger('click');
  expect(actions).toEqual([
    'header:cancel:click',
    'header:menu:click',
    'header:dashboard:home:click',
    'header:cancel:click',
    'header:click',
    'header:search:click',
    'header:save:click',
  ]);
});

test('a screen can change its header, and disable the save button for a while', () => {
  const header = open({ title: 'Accounts', save: true }, HeaderView);
  const actions = hearActions(header);
  const save = header.$('.header__btn--save');
  // The tap handler is bound to a selector that excludes disabled buttons and is matched at the
  // time of the click. So the first click requests nothing, and enabling the button again needs no
  // new listener.
  header.setSaveBtnState({ enabled: false });
  save.trigger('click');
  header.setSaveBtnState({ enabled: true });
  save.trigger('click');
  expect(actions).toEqual(['header:save:click']);
  // A title is text, not markup: the tag has to appear literally.
  header.setTitle('<b>');
  header.setSubtitle('12 records');
  header.setSaveBtnLabel('Send');
  const texts = header.$('.header-title, .header-subtitle, .header__btn--save').get();
  expect(texts.map((element) => element.textContent)).toEqual(['<b>', '12 records', 'Send']);
  // This toggles classes on the rendered buttons and leaves the settings of the header as they
  // are.
  header.setButtonVisible({ save: false, back: true });
  expect(getButtons()).toBe('LBL_MOBILE_BACK');
});

/**
 * The empty string means that no menu is open.
 */
type Open = 'main menu' | 'right menu' | '';

// A swipe toward the start of the text concerns the main menu first, any other swipe the right
// menu. For example, swipeLeft in ltr closes an open main menu, does nothing if the right menu is
// open, and opens the right menu if neither is. In rtl the sides change places.
test.each<[gesture: string, direction: TextDirection, open: Open, effect: string]>([
  ['swipeRight', 'ltr', '', 'main menu'],
  ['swipeLeft', 'ltr', '', 'right menu'],
  ['swipeLeft', 'ltr', 'main menu', 'main menu'],
  ['swipeRight', 'ltr', 'main menu', ''],
  ['swipeRight', 'ltr', 'right menu', 'right menu'],
  ['swipeLeft', 'ltr', 'right menu', ''],
  ['swipeLeft', 'rtl', '', 'main menu'],
  ['swipeRight', 'rtl', '', 'right menu'],
])(
  '%s in a text that runs %s, with the open menu "%s", moves the menu "%s"',
  (gesture, direction, isOpen, effect) => {
    // Without a list of actions the header ignores swipes for the right menu. A single action that
    // isn't a quick action is enough for a list.
    addAction('edit');
    app.lang.direction = direction;
    // The header asks for this state but doesn't change it. It requests the toggle from its
    // screen, so the test recognizes a move of the main menu by the recorded action.
    Object.assign(app.tarvo, { mainMenu: { isOpened: () => isOpen === 'main menu' } });
    const header = open({ mainMenu: true, rightMenu: true }, HeaderView);
    const actions = hearActions(header);
    if (isOpen === 'right menu') header.rightMenu?.toggle(true, true);
    const wasOpen = header.isRightMenuOpened();
    // An open menu would handle the gesture on the page first. Test only the header here.
    header.$el.trigger(gesture);
    // The right menu belongs to the header, so there a change of its state counts. Entries that
    // are 0 or false drop out, which leaves an empty text when nothing moved.
    const moved = [actions.length && 'main menu', header.isRightMenuOpened() !== wasOpen && 'right menu'];
    expect(moved.filter(Boolean).join()).toBe(effect);
  },
);

// setTitle changes the text in place, while setConfig renders again and may replace the focused
// element. The two places stand for a button and the heading.
test.each(['.menuBtn', '.header-title'])('%s keeps the focus when the header changes', (place) => {
  const header = open({ mainMenu: true }, HeaderView);
  header.$(place).trigger('focus');
  header.setTitle('Cases');
  header.setConfig({ search: true });
  // Queries the place anew, because the element that had the focus before may no longer be in the
  // document.
  expect(document.activeElement).toBe(header.$(place).get(0));
  // The title survives the rendering because setTitle also stores it in the settings, and
  // setConfig merges into those.
  expect(header.$('.header-title').text()).toBe('Cases');
});

// With a lone quick action the button takes its label and runs it directly. A second action turns
// the same button into the opener of a menu.
test('a single action runs from the button, several open a menu', () => {
  const [create, share] = [vi.fn(), vi.fn()];
  addAction('create', { isQuickAction: true, handler: create });
  open({ rightMenu: true }, HeaderView).$('.create-entity').trigger('click');
  expect(getButtons()).toBe('create');
  expect(create).toHaveBeenCalledTimes(1);

  addAction('share', { handler: share });
  // The first header would otherwise still count in getButtons, and its menu would compete for
  // #right-menu.
  opened[0]?.dispose();
  const header = open({ rightMenu: true }, HeaderView);
  expect(getButtons()).toBe('LBL_MOBILE_ACTIONS');
  header.$('.create-entity').trigger('click');
  // The entries follow the order of registration here: the first is "create", the second "share".
  const [, entry] = document.querySelectorAll<HTMLElement>('#right-menu .menu-item__link');
  expect(header.isRightMenuOpened()).toBe(true);
  entry?.click();
  expect(share).toHaveBeenCalledWith(header.options.parentView, model);
  expect(header.isRightMenuOpened()).toBe(false);
});

test('an open menu adds actions when their values arrive', () => {
  addAction('share');
  // The condition reads the record when it is evaluated, so the action is missing until the record
  // has a phone number.
  addAction('call', { stateHandlers: { isVisible: () => model.has('phone') } });
  open({ rightMenu: true }, HeaderView).$('.create-entity').trigger('click');
  const getEntries = () => document.querySelector('#right-menu')?.textContent.match(/share|call/g);
  expect(getEntries()).toEqual(['share']);
  model.set('phone', '1');
  // The "sync" event tells the open menu that values have arrived, as after a response of the
  // server.
  succeed();
  expect(getEntries()).toEqual(['share', 'call']);
});

/**
 * Returns a function because the table below is built when the file loads, before beforeEach has
 * created a record. The record is looked up when the event happens.
 */
const failWith = (status: number, method: string) => () =>
  model.trigger('data:sync:error', method, {}, createRefusal(status));

const start = () => model.trigger('data:sync:start');
const succeed = () => model.trigger('sync');

test('the menu of a record that was not on the device returns once it is read', () => {
  addAction('share');
  const header = open({ rightMenu: true }, HeaderView);
  const isHidden = () => header.$('.createBtn').hasClass('hide');
  // isNotStored alone makes the header hide its actions, whatever the status says. The next "sync"
  // lifts that again.
  const error = Object.assign(createRefusal(404), { isNotStored: true });
  model.trigger('data:sync:error', 'read', {}, error);
  expect(isHidden()).toBe(true);
  succeed();
  expect(isHidden()).toBe(false);
});

// What matters is whether the record was read before. A failed read leaves just the cancel button
// at first, but after an earlier success the save button stays. Likewise a 404 takes the save
// button away on an update, where the record itself is gone, but not on a create.
test.each<[what: string, buttons: string, events: (() => unknown)[]]>([
  ['is read', 'Cancel (off)', [start]],
  ['was read', 'Cancel, Save', [start, succeed]],
  ['was not found', 'Cancel', [start, failWith(404, 'read')]],
  ['could not be read', 'Cancel', [start, failWith(503, 'read')]],
  ['could not be read again', 'Cancel, Save', [succeed, start, failWith(503, 'read')]],
  ['may not be read', 'Cancel', [start, failWith(403, 'read')]],
  ['is saved', 'Cancel (off), Save (off)', [succeed, start]],
  ['could not be saved', 'Cancel, Save', [succeed, start, failWith(422, 'update')]],
  ['refers to a deleted one', 'Cancel, Save', [succeed, start, failWith(404, 'create')]],
  ['was deleted meanwhile', 'Cancel', [succeed, start, failWith(404, 'update')]],
  ['was read again after a failure', 'Cancel, Save', [failWith(500, 'read'), succeed]],
])('a record that %s can be edited with the buttons %s', (_what, expected, events) => {
  const header = open({ save: true, cancel: true, saveLabel: 'Save', cancelLabel: 'Cancel' }, HeaderEditView);
  // The events must follow the opening, since the header hears nothing that happened before it
  // listened to the record.
  for (const happen of events) happen();
  // Rendering again with the same settings changes nothing.
  header.setConfig({ title: 'Edit' });
  const buttons = header
    .$('.header__btn')
    .get()
    .filter((button) => !button.closest('.hide'));
  // A disabled button is still shown, so "(off)" tells it apart from a button that is hidden and
  // missing from the list.
  const texts = buttons.map((button) => button.textContent + (button.matches('.disabled') ? ' (off)' : ''));
  expect(texts.join(', ')).toBe(expected);
});

// A tap while the record is being read is kept and carried out afterwards. A tap while it is being
// saved is dropped, so that it doesn't save twice.
test.each([
  ['read', 1],
  ['update', 0],
] as const)(
  'a tap on the save button during a request to %s the record counts %i times',
  async (method, times) => {
    const header = open({ save: true }, HeaderEditView);
    const onAction = vi.fn();
    header.on('component:action', onAction);
    // The save button appears once the record has been read, so this comes before the second
    // request.
    succeed();
    header.model?.trigger('data:sync:start', method, {});
    header.$('.header__btn--save').trigger('click');
    expect(onAction).not.toHaveBeenCalled();
    succeed();
    // The kept tap may be carried out after the event, so the test waits. In the other case the
    // pause gives an unwanted action time to show up.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(onAction).toHaveBeenCalledTimes(times);
  },
);

// Without other actions the caret is hidden. The first header stays in the document, so the later
// steps search within the second one.
test('the edit header offers the other actions for the record', () => {
  const handler = vi.fn();
  open({ save: true }, HeaderEditView);
  expect(document.querySelector('.header__btn--caret:not(.hide)')).toBeNull();
  // The label contains an HTML entity. The action sheet shows plain text and has to get the
  // decoded character.
  addAction('Convert &amp; close', { handler });
  const header = open({ save: true }, HeaderEditView);
  const onAction = vi.fn();
  header.on('component:action', onAction);
  header.$('.header__btn--caret').trigger('click');
  // The default lets the test fail at the comparison of the labels, not while unpacking, if no
  // sheet was opened.
  const [[labels, choice] = []] = vi.mocked(app.dialogs.showActionSheet).mock.calls;
  expect(labels).toEqual(['Convert & close']);
  // The sheet reports the choice by its index in the labels. The header passes the handler of that
  // action on to its screen.
  choice?.onSelectCb?.(0);
  expect(onAction).toHaveBeenCalledWith({ name: 'header:additional:action', options: { action: handler } });
});

// An open menu leaves traces outside the header: an active component, classes, and an aria-hidden
// wrapper. Disposing the header has to undo them too.
test('removes all listeners with the header, even while its menu is open', () => {
  addAction('edit');
  const header = open({ rightMenu: true }, HeaderView);
  header.rightMenu?.toggle(true, true);
  header.dispose();
  expect(app.activeComponents.hasActiveComponents()).toBe(false);
  expect(document.querySelectorAll('.right-menu, .show-right-menu, #wrapper[aria-hidden]')).toHaveLength(0);
  const onClick = vi.fn();
  document.body.onclick = onClick;
  // The click has to bubble up to the body once. A listener left behind by the menu could stop it
  // on the way.
  document.querySelector<HTMLElement>('#wrapper')?.click();
  expect(onClick).toHaveBeenCalledTimes(1);
});

test('updates the offline icons when a header is shown again', () => {
  // The app holds this same object, so changing it later changes what the header reads. The wider
  // type allows another state to be assigned.
  const status = { state: State.WARNING as number };
  Object.assign(app, { offline: { State, status } });
  const header = open({ offlineEnabled: true }, HeaderView);
  status.state = State.ERROR;
  // No update event was sent, so the icon can get its new color just from showing the header
  // again.
  header.onAfterShow();
  // Comparing the whole attribute also proves that the class of the former state is gone.
  expect(header.$('.offline-icon').attr('class')).toBe('offline-icon status-error');
});

// The two widths lie on either side of the point where the style sheet begins to hide the icon in
// a record's header.
test.each([
  [601, State.ERROR, true],
  [601, State.OK, false],
  // The list beside the record shows it.
  [602, State.ERROR, false],
])('on a tablet of %d pixels, a record shows the status %d: %s', async (width, state, isShown) => {
  await page.viewport(width, 900);
  document.body.className = 'tablet';
  Object.assign(app, { offline: { State, status: { state } } });
  const header = open({ offlineEnabled: true }, HeaderView);
  // The styles for a record depend on this container, which the page of these tests lacks.
  header.$el.wrap('<div id="content-child">');
  // Unlike getButtons, this takes the style sheets into account, which decide here.
  expect(header.$('.offline-icon').get(0)?.checkVisibility()).toBe(isShown);
  // beforeEach replaces the content of the body but not its class, so the class would carry over
  // into later tests.
  document.body.className = '';
});

test('an action of a bar runs its handler, then triggers its event', () => {
  const order: string[] = [];
  // The bar starts with a separator alone, so the action tapped below must come from setActions on
  // a bar that is already rendered.
  const bar = app.view.createView({ name: ActionsBarView, actions: [{ isSeparator: true }] });
  bar.render();
  bar.setActions([
    { isSeparator: true },
    { label: 'More', handler: () => order.push('handler'), triggerEvent: 'more' },
  ]);
  bar.on('more', () => order.push('event'));
  bar.$('.action').trigger('click');
  expect(order).toEqual(['handler', 'event']);
});
