import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import { registerTemplates } from '../../ui/template-inventory';
import { setUpApp } from '../../ui/test-app';
import { installTouchBehaviours } from '../../ui/touch/install-touch-behaviours';
import { SearchBoxView } from './search-box-view';
import '../../styles';

const DELAY = 40;
const onText = vi.fn();
const onToggle = vi.fn();
let box: SearchBoxView;

beforeEach(() => {
  setUpApp();
  registerTemplates(app.template);
  app.config.ui.searchDelay = DELAY;
  document.body.className = '';
  document.body.innerHTML = '<div id="content"></div><button>Elsewhere</button>';
  box = app.view.createView({ name: SearchBoxView });
  document.querySelector('#content')?.append(box.el);
  box.render();
  box.on({ 'search:text': onText.mockReset(), 'search:toggle': onToggle.mockReset() });
  getOpener()?.focus();
  box.showSearch();
});
afterEach(() => box.dispose());

/** Enters the text at once. With single keys, a busy machine could exceed the delay of the search box. */
const type = (text: string) => document.execCommand('insertText', false, text);
const waitForSearch = () => new Promise((resolve) => setTimeout(resolve, DELAY * 2));
const getTexts = () => onText.mock.calls.flat();
const getOpener = () => document.querySelector<HTMLElement>('body > button');
const isFocused = () => document.activeElement === box.$('input').get(0);

test('reports typed text once, and never the same text twice in a row', async () => {
  type('\u2068Har\u2069');
  expect(getTexts()).toEqual([]);
  await expect.poll(getTexts).toEqual(['Har']);
  expect(box.el.className).toContain('in-progress');
  await userEvent.keyboard(' ');
  await waitForSearch();
  expect(getTexts()).toEqual(['Har']);
  expect(box.getPreparedState()).toEqual({ searchQuery: 'Har' });
});

test('shows all records when the text is cleared and stays open; Enter shows the results', async () => {
  await userEvent.keyboard('H');
  await expect.poll(getTexts).toEqual(['H']);
  await userEvent.keyboard('{Backspace}');
  await expect.poll(getTexts).toEqual(['H', '']);
  expect([isFocused(), box.getPreparedState()]).toEqual([true, {}]);
  await userEvent.keyboard('Q{Enter}');
  expect(isFocused()).toBe(false);
  await expect.poll(getTexts).toEqual(['H', '', 'Q']);
});

test('closes the box, ends the search and gives the focus back on Cancel', async () => {
  type('Har');
  await expect.poll(getTexts).toEqual(['Har']);
  await userEvent.click(box.$('.search__cancel-btn').get(0) ?? box.el);
  expect(onToggle.mock.calls).toEqual([[true], [false]]);
  await expect.poll(getTexts).toEqual(['Har', '']);
  expect(document.activeElement).toBe(getOpener());
});

test('hides the keyboard on a touch outside the box', () => {
  expect(document.body.className).toBe('body--search-onfocus');
  box.el.dispatchEvent(new Event('touchstart', { bubbles: true }));
  expect(isFocused()).toBe(true);
  getOpener()?.dispatchEvent(new Event('touchstart', { bubbles: true }));
  expect([isFocused(), document.body.className]).toEqual([false, '']);
});

test('on a tablet, a tap that ends the typing reaches the list, not the record that appears there', async () => {
  installTouchBehaviours();
  await page.viewport(1024, 600);
  document.body.classList.add('tablet', 'show-content-child');
  const onRow = vi.fn();
  const onRecord = vi.fn();
  const addButton = (pane: string, onclick: () => void) => {
    const button = Object.assign(document.createElement('button'), { onclick });
    button.style.cssText = 'position: absolute; inset: 100px 0 0';
    document.querySelector(pane)?.append(button);
  };
  document.body.insertAdjacentHTML('beforeend', '<div id="content-child"></div>');
  addButton('#content', onRow);
  addButton('#content-child', onRecord);
  const isWide = () => document.body.classList.contains('body--search-onfocus');
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    cdp().send('Input.dispatchTouchEvent', { type, touchPoints });

  for (const count of [1, 2]) {
    box.showSearch();
    expect(isWide()).toBe(true);
    await touch('touchStart', [{ x: 800, y: 300 }]);
    await touch('touchEnd', []);
    await expect.poll(() => onRow.mock.calls.length).toBe(count);
    await expect.poll(isWide).toBe(false);
  }
  expect(onRecord).not.toHaveBeenCalled();

  box.showSearch();
  onToggle.mockReset();
  await userEvent.click(box.$('.search__cancel-btn').get(0) ?? box.el);
  expect(onToggle.mock.calls).toEqual([[false]]);
});

test.each([
  ['the owner has cleared the box', () => box.clearSearch()],
  ['the screen has closed', () => box.dispose()],
])('reports nothing after %s', async (_reason, end) => {
  type('Har');
  end();
  await waitForSearch();
  expect([getTexts(), document.body.classList.contains('body--search-onfocus')]).toEqual([[], isFocused()]);
});
