/*
 * Checks a discount whose meaning depends on a flag in the same record: the number is either an
 * amount of money or a percentage. The tests open the number's field or the field that chooses the
 * kind, change the record or the input, and compare the text or the stored value. They also cover
 * currency changes, access rights and validation, which the field adds to the record for as long
 * as it exists.
 */
import { beforeEach, expect, it } from 'vitest';
import { app } from '../../framework/app';
import { openField, setUpFields } from '../test-field';

const discount = { name: 'discount_amount', type: 'discount' };

beforeEach(() => setUpFields());

it('shows an amount or a percentage, depending on the record', () => {
  const field = openField('detail', discount, { discount_amount: 5 });
  expect(field.$el.text()).toContain('$5.00');
  // No render call is needed, because the field listens to the flag.
  field.model.set({ discount_select: true });
  expect(field.$el.text()).toContain('5.00%');
  const { $el, model } = openField('edit', discount, { discount_amount: 5, discount_select: '1' });
  expect($el.find('input').val()).toBe('5.00');
  // A percent sign is dropped at either end, also in Arabic script. One in the middle stays, so
  // the text isn't silently read as 50.
  for (const [typed, value] of Object.entries({ '7.5 %': '7.5', '٪٨': '8', '5%0': '5%0' })) {
    $el.find('input').val(typed).trigger('change');
    expect(model.get('discount_amount')).toBe(value);
  }
});

it('keeps the decimals of a percentage for users whose amounts have none', () => {
  setUpFields({ decimal_precision: 0 });
  const { $el, model } = openField('edit', discount, { discount_amount: 5, discount_select: true });
  $el.find('input').val('12.5').trigger('change');
  expect(model.get('discount_amount')).toBe('12.5');
  const detail = openField('detail', discount, { discount_amount: 12.5, discount_select: true });
  expect(detail.$el.text()).toContain('12.50%');
  // A whole percentage follows the user's own precision, so it shows no decimals here, while 12.5
  // keeps two.
  detail.model.set({ discount_amount: 5 });
  expect(detail.$el.text()).toContain('5%');
  detail.model.set({ discount_select: false });
  expect(detail.$el.text()).toContain('$5');
});

it('switches to a percentage when the user selects it', () => {
  const field = openField('edit', { name: 'discount_select', type: 'discount-select' });
  field.$('select').val('percent').trigger('change');
  expect(field.model.get('discount_select')).toBe(true);
});

it('keeps its kind while the user may not change the discount', () => {
  const select = { name: 'discount_select', type: 'discount-select' };
  // Only an explicit "no" locks the kind. A right that isn't set leaves it open.
  for (const write of ['no', undefined]) {
    app.user.getAcls = () => ({ Accounts: { fields: { discount_amount: { write } } } });
    expect(openField('edit', select).isDisabled()).toBe(write === 'no');
  }
});

it('lets the user choose the kind as soon as the currency of the record has arrived', () => {
  const select = { name: 'discount_select', type: 'discount-select' };
  const others = [{ name: 'currency_id', type: 'currency_id' }];
  const field = openField('edit', select, { discount_select: true }, { others });
  expect(field.isDisabled()).toBe(true);
  // The field draws itself again when the currency changes, and must keep the kind that the record
  // had.
  field.model.set({ currency_id: 'eur' });
  expect(field.$('select').val()).toBe('percent');
});

it.each([
  ['an amount', false, 'discount', '2.500000'],
  ['an amount', false, 'currency', '2.500000'],
  ['a percentage', true, 'discount', 5],
  ['a percentage', true, 'currency', 5],
])('in another currency %s (%s, defined as %s) is %s', (_kind, discount_select, type, converted) => {
  // Defines the discount in the record with the type under test. The record converts a currency
  // field itself, so the discount field has to hold back: at this rate 5 becomes 2.5, and a second
  // conversion would make it 1.25.
  const others = [{ ...discount, type }];
  const { model } = openField('edit', discount, { discount_amount: 5, discount_select }, { others });
  model.changeCurrencyId('eur');
  expect(model.get('discount_amount')).toBe(converted);
});

it('has to be empty or a number as long as the field is on the form and open to the user', async () => {
  const field = openField('edit', discount, { discount_amount: 'ten' });
  const { model } = field;
  const check = () =>
    new Promise((resolve) => model.isValidAsync(undefined, (_isValid, errors) => resolve(errors)));
  expect(await check()).toEqual({ discount_amount: { number: 'ten' } });
  for (const none of ['', null]) {
    model.set('discount_amount', none);
    expect(await check()).toEqual({});
  }
  model.set('discount_amount', 'ten');
  app.user.getAcls = () => ({ Accounts: { fields: { discount_amount: { write: 'no' } } } });
  expect(await check()).toEqual({});
  // Gives the right back while the value is still "ten", so the next result can only come from
  // disposing of the field.
  app.user.getAcls = () => ({});
  field.dispose();
  expect(await check()).toEqual({});
});
