/*
 * Opens simple field types one at a time, with a definition and stored values, and checks what
 * they display and what they write back. Taps and input go through the real elements, so the tests
 * cover the way from the event to the model. Requests and device services are replaced or
 * inspected, which lets a test decide how they end.
 */
import '../styles';
import { beforeEach, expect, it, vi } from 'vitest';
import { app } from '../framework/app';
import { lastRequest } from '../framework/records/test-app';
import type { ActionSheetChoice } from '../ui/overlays/dialogs';
import { openField, setUpFields } from './test-field';

beforeEach(() => setUpFields());

// The strings '0' and 'false' are truthy in JavaScript, so the field has to interpret them rather
// than convert them.
it.each([
  ['1', true],
  [1, true],
  ['0', false],
  ['false', false],
  [null, false],
])('%j is checked: %s; a tap changes that', (value, isChecked) => {
  const field = openField('edit', { type: 'bool' }, { name: value });
  expect(field.$('input').prop('checked')).toBe(isChecked);
  field.$('input').trigger('click');
  // A tap stores a real boolean, whatever the type before: '1' becomes false, and null becomes
  // true.
  expect(field.model.get('name')).toBe(!isChecked);
});

it.each([
  ['an empty checkbox reads "No" and is saved as unchecked', 1, 'LBL_NO', false],
  ['a checkbox that the device does not know reads neither, and stays as it is', 0, '', null],
])('%s', (_what, _is_whole, text, stored) => {
  const values = { id: 'a1', date_modified: 'monday', _is_whole, name: null };
  const field = openField('detail', { type: 'bool' }, values);
  expect([field.value, field.$('.field-detail__value').text()]).toEqual([false, text]);
  // Opening the form already writes false for the empty checkbox. With _is_whole 0 the null must
  // survive, or a value the device never received would be replaced by a guess.
  expect(openField('edit', { type: 'bool' }, values).model.get('name')).toBe(stored);
});

it.each(['text', 'textarea', 'phone', 'url', 'email', 'tag', 'currency'])(
  'an empty %s value shows the same dash as all others',
  (type) => {
    const field = openField('detail', { type, name: 'other' });
    const [value] = field.$('.field-detail__value').get();
    const places = value ? [value, ...value.children] : [];
    // The dash is drawn by the styles in a pseudo-element, so it isn't part of the text. Either
    // the value or one of its children may carry it, but exactly one sign must appear, so that no
    // dash is doubled.
    const signs = places.map((place) => getComputedStyle(place, '::before').content);
    expect([value?.textContent, signs.filter((sign) => sign !== 'none')]).toEqual(['', ['"–"']]);
  },
);

// Zero and the empty string keep the heading, while false and null hide it. A plain check for
// truthy values would fail the first two cases.
it.each([
  [0, true],
  ['', true],
  [false, false],
  [null, false],
])('shows the heading of a value when the value is %j: %s', (total, isShown) => {
  const field = openField('detail', { type: 'label', css_class: 'label_total' }, { total });
  expect(field.$el.css('display') !== 'none').toBe(isShown);
});

it.each([
  ['favorite', 'my_favorite', 'favorite Accounts/a1'],
  ['follow', 'following', 'follow Accounts/a1'],
])('a tap on a %s field sets the mark, and a failed request removes it again', (type, name, request) => {
  const field = openField('detail', { type, name }, { [name]: '0' });
  const isPressed = () => field.$('button').attr('aria-pressed');
  field.$('button').trigger('click');
  // The button is pressed while the request is still unanswered. Only the failure below sets the
  // value back to '0'.
  expect([lastRequest().line, isPressed()]).toEqual([request, 'true']);
  lastRequest().fail(500);
  expect([field.model.get(name), isPressed()]).toEqual(['0', 'false']);
});

it.each([
  [0, 'sendSms', ['+351 21']],
  [1, 'callPhone', ['+351 21', { model: expect.anything() }]],
])('choice %i after a tap on a number leads to %s', (index, service, passed) => {
  const call = vi.fn();
  // Answers the action sheet at once with the given position, so no dialog has to be drawn.
  const showActionSheet = (_labels: string[], { onSelectCb }: ActionSheetChoice) => onSelectCb?.(index);
  Object.assign(app, { deviceServices: { [service]: call }, dialogs: { showActionSheet } });
  openField('detail', { type: 'phone' }, { name: '+351 21' }).$('a').trigger('click');
  expect(call).toHaveBeenCalledWith(...passed);
});

it('removes what phones copy along with a number: spaces around it, and invisible marks for its direction', () => {
  const field = openField('edit', { type: 'phone' }, { name: '+351 21' });
  // The two escapes are the Unicode marks that start and end a left-to-right embedding. They sit
  // inside the spaces, so trimming alone wouldn't remove them.
  field.$('input').val(' \u202a+351 21\u202c ').trigger('change');
  expect([field.$('input').val(), field.model.get('name')]).toEqual(['+351 21', '+351 21']);
});

// An address without a scheme gets http. Other schemes, plain words and a scheme without a host
// get no href at all.
it.each([
  ['www.harbour.example/a?b', 'http://www.harbour.example/a?b'],
  ['https://harbour.example', 'https://harbour.example'],
  ['javascript://%0Aalert(1)', undefined],
  ['none yet', undefined],
  ['http://', undefined],
])('"%s" leads to %s', (value, address) => {
  expect(openField('detail', { type: 'url' }, { name: value }).$('a').attr('href')).toBe(address);
});

it('opens the page for this platform and version in the browser', () => {
  Object.assign(app.platform, { ios: true });
  Object.assign(app.config, { appVersion: '61.0.0' });
  const name = 'https://help.example/{{platform}}/{{version}}';
  const field = openField('detail', { type: 'url', isPlatformDependentUrl: true }, { name });
  field.$('a').trigger('click');
  const address = 'https://help.example/ios/61.0.0';
  expect(app.deviceServices.openUrl).toHaveBeenCalledWith(address, { encode: true });
});

it.each([true, false])(
  'marks the selected option; as a radio (%s) without redrawing the buttons',
  (isRadio) => {
    // Object keys are strings, so the number 0.75 in the model must match the key '0.75', and a
    // tap stores '0.5' as a string.
    const options = { 0.5: 'Half', 0.75: 'More' };
    const field = openField('edit', { type: 'radioenum', isRadio, options }, { name: 0.75 });
    const [half] = field.$('.btn').get();
    expect(field.$('[aria-pressed="true"]').text()).toBe('More');
    half?.click();
    expect([field.model.get('name'), field.$('[aria-pressed="true"]').text()]).toEqual(['0.5', 'Half']);
    // The button tapped first is still in the page only if the field wasn't redrawn.
    expect(half?.isConnected).toBe(isRadio);
  },
);
