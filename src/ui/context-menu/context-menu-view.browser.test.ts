import '../../styles';
import $ from 'jquery';
import { beforeAll, beforeEach, expect, it, test, vi } from 'vitest';
import { ActiveComponents } from '../../app/screens/active-components';
import { untilIdle } from '../../app/utils/page';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { RecordAction } from '../record-actions/record-action';
import { registerTemplateHelpers } from '../template-helpers';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { sendGestures } from '../touch/gestures';
import { Finger } from '../touch/test-finger';
import { ContextMenuView } from './context-menu-view';

const ITEM =
  '<article class="list-item has-drag-menu"><button class="grip"></button><div class="menu-container"></div></article>';

let menu: ContextMenuView;
let record: TarvoBean;
let items: HTMLElement[];
let contextMenuActions: RecordAction[];

beforeAll(sendGestures);

beforeEach(async () => {
  // The click after a drag counts as part of the drag.
  await new Promise((resolve) => setTimeout(resolve));
  setUpApp();
  registerTemplates(app.template);
  registerTemplateHelpers();
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    config: { ...app.config, ui: { vibrateOn: {}, icons: {} } },
    dialogs: { showActionSheet: vi.fn() },
  });
  record = app.data.createBean('Accounts', { id: 'a1', name: 'Harbour Bakery' });
  contextMenuActions = ['call', 'mail'].map((name) => ({
    name,
    label: name,
    types: ['context-menu'],
    autoClose: true,
    handler: vi.fn(),
  }));
  const el = document.createElement('div');
  el.style.width = '400px';
  el.innerHTML = ITEM + ITEM;
  document.body.replaceChildren(el);
  items = [...el.querySelectorAll('article')];
  const parentView = { el, contextMenuActions, getModel: () => record };
  menu = app.view.createView({ name: ContextMenuView, parentView });
  menu.addTouchEvents();
});

function getItem(index = 0): HTMLElement {
  const item = items[index];
  if (!item) throw new Error(`There is no item ${index}`);
  return item;
}

/** How far an item has moved aside, in pixels. */
function getOffset(index?: number): number {
  return Number.parseInt(getItem(index).style.transform.replace('translate3d(', '') || '0', 10);
}

function getButtons(): HTMLButtonElement[] {
  return [...document.querySelectorAll<HTMLButtonElement>('.on .context-menu__item')];
}

it.each([
  ['opens', 'ltr', [-40], -144],
  ['opens in the opposite direction', 'rtl', [40], 144],
  ['stays closed after a short move', 'ltr', [-20], 0],
  ['stays closed when dragged the wrong way', 'ltr', [40], 0],
  ['stays open after a short move back', 'ltr', [-100, 20], -144],
  ['closes', 'ltr', [-100, 40], 0],
  ['opens no further than the width of its actions', 'ltr', [-300], -144],
] as const)('%s (%s)', (_name, direction, moves, offset) => {
  Object.assign(app.lang, { direction });
  for (const move of moves)
    new Finger(getItem())
      .move(Math.sign(move) * 6, 0)
      .move(move - Math.sign(move) * 6, 0)
      .lift();
  expect(getOffset()).toBe(offset);
  expect(menu.isOpened()).toBe(offset !== 0);
});

test('the menu is drawn while the finger rests, and opens when it moves', async () => {
  const finger = new Finger(getItem());
  const host = getItem().querySelector('.menu-container');
  await expect.poll(() => host?.contains(menu.el)).toBe(true);
  expect([menu.isOpened(), getOffset(), getButtons().length]).toEqual([false, 0, 0]);
  finger.move(-10, 0).move(-90, 0).lift();
  expect([menu.isOpened(), getOffset(), getButtons().length]).toEqual([true, -144, 2]);
});

test('shows long texts in full while the item has room for them', () => {
  Object.assign(contextMenuActions[0] ?? {}, { label: 'Fill in a template' });
  const open = (width: string) => {
    getItem().style.width = width;
    menu.hide();
    menu.show(getItem(), record);
    const text = getButtons()[0]?.querySelector('.ellipsis');
    return [getOffset() < -144, Number(text?.scrollWidth) > Number(text?.clientWidth)];
  };
  expect([open('400px'), open('144px')]).toEqual([
    [true, false],
    [false, true],
  ]);
});

test('dragging an item closes the open one; scrolling moves nothing', () => {
  new Finger(getItem()).move(-10, 0).move(-90, 0).lift();
  new Finger(getItem(1)).move(0, 10).move(-90, 0).lift();
  expect([getOffset(0), getOffset(1)]).toEqual([-144, 0]);
  new Finger(getItem(1)).move(-10, 0).move(-90, 0).lift();
  expect([getOffset(0), getOffset(1)]).toEqual([0, -144]);
  document.querySelector('div')?.classList.add('multi-select--enabled');
  new Finger(getItem()).move(-10, 0).move(-90, 0).lift();
  expect(getOffset(0)).toBe(0);
});

test('an action gets the list and the record, and closes the menu', () => {
  menu.show(getItem(), record);
  expect(menu.$('.context-menu__title').text()).toBe('Harbour Bakery');
  expect(getButtons().map((button) => button.textContent?.trim())).toEqual(['call', 'mail']);
  getButtons()[1]?.focus();
  getButtons()[1]?.click();
  expect(document.activeElement).toBe(getItem().querySelector('.grip'));
  expect(contextMenuActions[1]?.handler).toHaveBeenCalledWith(menu.options.parentView, record);
  expect(menu.isOpened()).toBe(false);
});

test('the Back button closes the menu, and so does disposing it', () => {
  menu.show(getItem(), record);
  app.activeComponents.closeRecent();
  expect(menu.isOpened()).toBe(false);
  menu.show(getItem(), record);
  menu.dispose();
  expect(app.activeComponents.hasActiveComponents()).toBe(false);
  new Finger(getItem()).move(-10, 0).move(-90, 0).lift();
  expect(getOffset()).toBe(0);
});

test('a tap that closes the list asks it for no record any more', async () => {
  const { parentView = {} } = menu.options;
  const getModel = vi.fn();
  Object.assign(parentView, { getModel });
  new Finger(getItem()).lift();
  menu.dispose();
  await untilIdle();
  expect(getModel).not.toHaveBeenCalled();
});

test('the keyboard opens the menu, moves to its first action, and leaves it again', () => {
  const grip = getItem().querySelector<HTMLElement>('.grip');
  $(grip ?? []).on('click', (event) => menu.onGripClick(event, record));
  grip?.click();
  expect(document.activeElement).toBe(getButtons()[0]);
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect(menu.isOpened()).toBe(false);
  expect(document.activeElement).toBe(grip);
});

test("actions that don't fit are offered in an action sheet", () => {
  for (const name of ['map', 'web', 'note', 'drop']) {
    contextMenuActions.push({ name, label: name, types: ['context-menu'], handler: vi.fn() });
  }
  menu.show(getItem(), record);
  expect(getButtons()).toHaveLength(5);
  getButtons()[4]?.click();
  const [labels, options] = vi.mocked(app.dialogs.showActionSheet).mock.calls[0] ?? [];
  expect(labels).toEqual(['note', 'drop']);
  // The list is loaded again before the user chooses.
  const present = app.data.createBean('Accounts', record.attributes);
  menu.options.parentView.getModel = () => present;
  options?.onSelectCb?.(1);
  const { handler = () => {} } = contextMenuActions[5] ?? {};
  expect(vi.mocked(handler).mock.lastCall?.[1]).toBe(present);
});

test('the focus stays at its action when the record changes while the menu is open', () => {
  menu.show(getItem(), record);
  getButtons()[1]?.focus();
  contextMenuActions.unshift({ name: 'edit', label: 'edit', types: ['context-menu'], handler: vi.fn() });
  record.set('name', 'Mill');
  expect(getButtons().map((button) => button === document.activeElement)).toEqual([false, false, true]);
});
