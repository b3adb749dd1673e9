/*
 * Exercises the list picker in a browser page, since scrolling and positions count as much as the
 * texts. Each test gets its own picker with an empty collection, but they share one parent
 * element. The tests fill the list through a loader or with given records, show it, and then read
 * the button texts or the `item:select` calls.
 */
import $ from 'jquery';
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { enterArea } from '../../ui/areas/area-loader';
import { setUpApp } from '../../ui/test-app';
import emails from '.';
import { PopupListPickerView } from './popup-list-picker-view';

const parentEl = document.createElement('div');
const RECORDS = [
  { id: 'a1', name: 'Harbour <b>Bakery</b>', _module: 'Accounts' },
  { id: 'a2', name: 'Quince', _module: 'Accounts' },
];

let picker: PopupListPickerView;

beforeEach(() => {
  setUpApp();
  enterArea(emails);
  parentEl.innerHTML = '<input>';
  // Also brings the element back to the page after a test that has removed it together with its
  // form.
  document.body.append(parentEl);
  const context = new Context({ collection: app.data.createMixedBeanCollection() });
  picker = app.view.createView({ name: PopupListPickerView, context, parentEl });
});

const getNames = () => [...parentEl.querySelectorAll('button')].map(({ textContent }) => textContent.trim());

test('shows the results of the loader for a tap, even after the surrounding field is rendered again', async () => {
  const onSelect = vi.fn();
  picker.on('item:select', onSelect);
  picker.setLoader(async ({ query }) => RECORDS.filter(({ name }) => name.includes(String(query))));
  await picker.loadData({ query: 'Bakery' });
  picker.show(parentEl);
  // The tags must come out as text: `textContent` would lack them if the name were inserted as
  // HTML.
  expect(getNames()).toEqual(['Harbour <b>Bakery</b>']);
  // jQuery also drops the event handlers of what it removes, so the tap below only works if `show`
  // binds them again.
  $(parentEl).empty();
  await picker.loadData({ query: 'Quince' });
  picker.show(parentEl);
  expect(getNames()).toEqual(['Quince']);
  parentEl.querySelector('button')?.click();
  expect(onSelect.mock.calls).toEqual([[expect.objectContaining({ id: 'a2' })]]);
  picker.hide();
  expect(getNames()).toEqual([]);
});

test('shows the results together with the input above them, even if there is little room', async () => {
  const form = document.createElement('div');
  // The padding takes 100 of the 130 pixels, which leaves 30 for the input and the list.
  form.style.cssText = 'box-sizing: border-box; height: 130px; overflow: auto; padding-top: 100px';
  form.append(parentEl);
  document.body.append(form);
  const input = parentEl.querySelector('input') ?? parentEl;
  picker.setLoader(async () => [
    ...RECORDS,
    ...RECORDS.map(({ id, ...rest }) => ({ ...rest, id: `${id}2` })),
  ]);
  const results = picker.loadData({ query: 'a' });
  // The list opens before the results arrive, so it has to scroll when they are rendered.
  picker.show(input);
  await results;
  const { top, bottom } = form.getBoundingClientRect();
  expect(input.getBoundingClientRect().top).toBeGreaterThanOrEqual(top);
  expect(parentEl.querySelector('button')?.getBoundingClientRect().bottom).toBeLessThanOrEqual(bottom);
  form.remove();
});

test('returns the record that the user taps', () => {
  const onSelect = vi.fn();
  picker.on('item:select', onSelect);
  // Needs no `await`: given records go into the collection at once, without the loader.
  picker.loadData({ records: RECORDS });
  picker.show();
  parentEl.querySelectorAll('button')[1]?.click();
  expect(onSelect.mock.calls).toEqual([[expect.objectContaining({ id: 'a2', name: 'Quince' })]]);
});

test('a failed search rejects, and leaves the list unchanged', async () => {
  picker.loadData({ records: RECORDS });
  picker.show();
  const failure = new Error('Lost the connection');
  picker.setLoader(() => Promise.reject(failure));
  await expect(picker.loadData({ query: 'x' })).rejects.toBe(failure);
  expect(getNames()).toHaveLength(2);
});

test("a late response doesn't replace the results of a later search", async () => {
  let finishFirst = (_records: typeof RECORDS) => {};
  picker.setLoader(() => new Promise((resolve) => (finishFirst = resolve)));
  const first = picker.loadData({ query: 'Bakery' });
  picker.setLoader(async () => RECORDS.slice(1));
  await picker.loadData({ query: 'Quince' });
  // The first search ends after the second one. Its request must count as aborted by then, and its
  // promise still resolves, because an abort isn't a failure.
  finishFirst(RECORDS.slice(0, 1));
  await first;
  picker.show(parentEl);
  expect(getNames()).toEqual(['Quince']);
});
