/*
 * Checks number inputs with real key presses and with events made by hand, mostly with the
 * platform flags set to a phone. Each test sets up the fields first, then changes the flags and
 * only then opens a field, so that the field finds the right platform. The text in the input and
 * the value in the model are checked separately, since they can differ.
 */
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import { openField, setUpFields } from '../test-field';

it.each([
  ['.', 'Android', 'tel', undefined],
  ['.', 'iPhone', 'text', 'numeric'],
  [',', 'iPhone', 'text', undefined],
  ['.', 'computer', 'text', undefined],
])(
  'with "%s" as the decimal separator, the %s uses an input of type "%s" and mode "%s"',
  (decimal_separator, device, type, mode) => {
    setUpFields({ decimal_separator });
    // For the computer, both flags are false.
    Object.assign(app.platform, { android: device === 'Android', ios: device === 'iPhone' });
    const $input = openField('edit', { type: 'int' }).$('input');
    expect([$input.attr('type'), $input.attr('inputmode')]).toEqual([type, mode]);
  },
);

// A comma can group digits or start the decimals: 1,234 becomes 1234, but 1,5 becomes 1.5 and
// 0,125 is rounded to 0.13. An amount is kept as a string, a float as a number.
it.each([
  ['int', '-1.2a3', '123', '123'],
  ['float', '.5.x', '0.5', 0.5],
  ['float', '1,234.5', '1,234.5', 1234.5],
  ['float', '1,5', '1,5', 1.5],
  ['float', '0,125', '0,125', 0.13],
  ['currency', ',50', ',50', '0.5'],
  ['currency', '1,234', '1,234', '1234'],
])('on an iPhone, %s turns the keys "%s" into "%s", which is %j', async (type, keys, text, value) => {
  setUpFields();
  app.platform.ios = true;
  const field = openField('edit', { type }, { name: '' });
  field.$('input').trigger('focus');
  await userEvent.keyboard(keys);
  expect(field.$('input').val()).toBe(text);
  // Leaving the input makes it pass its text on to the model.
  await userEvent.keyboard('{Tab}');
  expect(field.model.get('name')).toBe(value);
});

// Enter in the middle of a number must not end it. The last row types the decimals first and then
// puts 45 in front of them. Arabic digits and their separator are stored as 45.5 too.
it.each([
  ['.', 'ios', '45{Enter}.5'],
  ['.', 'ios', '45{Enter},5'],
  ['.', 'android', '45{Enter}.5'],
  [',', 'ios', '45{Enter},5'],
  ['.', 'ios', '٤٥{Enter}٫٥'],
  ['.', 'ios', '7{Enter}{Shift>}{ArrowLeft}{/Shift}.5{ArrowLeft}{ArrowLeft}45'],
])('with "%s" as the decimal separator on %s, the keys "%s" make 45.5', async (separator, system, keys) => {
  setUpFields({ decimal_separator: separator });
  Object.assign(app.platform, { [system]: true });
  const field = openField('edit', { type: 'currency' }, { name: '' });
  field.$('input').trigger('focus');
  await userEvent.keyboard(`${keys}{Tab}`);
  expect(field.model.get('name')).toBe('45.5');
});

it.each([
  ['int', '٣', true],
  ['int', '٫', false],
  ['float', '٫', true],
])('on an iPhone, %s fields take the key "%s": %s', (type, key, isTaken) => {
  setUpFields();
  app.platform.ios = true;
  // The event has to be cancelable, because dispatchEvent returns false only if a handler could
  // prevent the default. A refused key is recognised by that.
  const press = new KeyboardEvent('keypress', { key, bubbles: true, cancelable: true });
  expect(openField('edit', { type }).$('input').get(0)?.dispatchEvent(press)).toBe(isTaken);
});

it.each([
  ['.75', '0.75'],
  ['7.5', '7.5'],
])('on an iPhone, typing "%s" replaces a selected number', async (keys, text) => {
  setUpFields();
  app.platform.ios = true;
  const field = openField('edit', { type: 'float' }, { name: 0.5 });
  // jQuery also calls the input's own select method, so the whole number is selected and the first
  // key replaces it.
  field.$('input').trigger('focus').trigger('select');
  await userEvent.keyboard(keys);
  expect(field.$('input').val()).toBe(text);
});

it.each([
  ['five', false],
  ['$ 1,234.50', true],
  ['\u2212٥', true],
])('on an iPhone, the user can paste "%s" as an amount: %s', (text, isTaken) => {
  setUpFields();
  app.platform.ios = true;
  const clipboardData = new DataTransfer();
  clipboardData.setData('text', text);
  // A paste event made by a script inserts no text, so the test can only see whether the field
  // refused it.
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  const field = openField('edit', { type: 'currency' }, { name: 12 });
  expect(field.$('input').get(0)?.dispatchEvent(paste)).toBe(isTaken);
});

it('shows a typed number as the record has it, also if that is the same as before', () => {
  setUpFields();
  const field = openField('edit', { type: 'float' }, { name: 1 });
  // Two decimals turn 1.003 into 1, which the record already has. The input must still lose the
  // typed digits although the value stays the same.
  field.$('input').val('1.003').trigger('change');
  expect([field.model.get('name'), field.$('input').val()]).toEqual([1, '1.00']);
});

it.each([
  ['that the form leaves to the server', 5, null, 'LBL_MOBILE_NOT_CALCULATED'],
  ['that the user has removed', 5, '', ''],
  ['that nobody has entered', null, null, ''],
])('an input shows whether a result is still to come: one %s', (_what, stored, present, hint) => {
  setUpFields();
  const field = openField('edit', { type: 'float', calculated: true }, { id: 'a1', name: stored });
  // The stored value has to be marked as synced before the next line changes it. In the first row
  // the record then goes from 5 to null, which gives the hint, while an empty string means that
  // the user cleared it.
  field.model.setSyncedAttributes(field.model.attributes);
  field.model.set('name', present);
  field.render();
  expect(field.$('.placeholder').text()).toBe(hint);
});
