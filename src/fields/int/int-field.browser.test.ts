import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import { openField, setUpFields } from '../test-field';

it.each([
  ['.', 'Android', 'tel'],
  ['.', 'iPhone', 'number'],
  [',', 'iPhone', 'text'],
  ['.', 'computer', 'text'],
])(
  'with "%s" as the decimal separator, the %s uses an input of type "%s"',
  (decimal_separator, device, type) => {
    setUpFields({ decimal_separator });
    Object.assign(app.platform, { android: device === 'Android', ios: device === 'iPhone' });
    expect(openField('edit', { type: 'int' }).$('input').attr('type')).toBe(type);
  },
);

it.each([
  ['int', '-1.2a3', '123'],
  ['float', '.5.x', '0.5'],
])('on an iPhone, an input for type %s turns the keys "%s" into "%s"', async (type, keys, text) => {
  setUpFields();
  app.platform.ios = true;
  const field = openField('edit', { type }, { name: '' });
  field.$('input').trigger('focus');
  await userEvent.keyboard(keys);
  expect(field.$('input').val()).toBe(text);
});

it.each([
  ['.75', '0.75'],
  ['7.5', '7.5'],
])('on an iPhone, typing "%s" replaces a selected number', async (keys, text) => {
  setUpFields();
  app.platform.ios = true;
  const field = openField('edit', { type: 'float' }, { name: 0.5 });
  field.$('input').trigger('focus').trigger('select');
  await userEvent.keyboard(keys);
  expect(field.$('input').val()).toBe(text);
});

it('on an iPhone, an input keeps its number when the user pastes other text', async () => {
  setUpFields();
  app.platform.ios = true;
  const field = openField('edit', { type: 'int' }, { name: 12 });
  // The browser removes the invalid text after the event.
  field.$('input').trigger('paste').val('');
  await expect.poll(() => field.$('input').val()).toBe('12');
});
