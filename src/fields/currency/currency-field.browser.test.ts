/*
 * Draws currency fields in a real browser and checks which currency a record ends up with, when
 * the user can change it and how amounts are shown. Each test opens a field on a record with
 * openField, acts on the select, the button or the model, then reads both the model and the drawn
 * controls. Access rights, preferences and features live on the shared app object, so a test sets
 * them before it opens the field that depends on them.
 */
import { beforeEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AccessRights } from '../../framework/access/access-map';
import { app } from '../../framework/app';
import { LACK_CHANGE } from '../../ui/coming-values';
import type { ActionSheetChoice } from '../../ui/overlays/dialogs';
import { openField, setUpFields } from '../test-field';
import { CurrencyField } from './currency-field';

const amount = { name: 'amount', type: 'currency' };
/**
 * A new record whose currency equals this default counts as undecided, so the preferred currency
 * may replace it.
 */
const others = [{ name: 'currency_id', type: 'currency_id', default: '-99' }];
const currency_show_preferred = true;

beforeEach(() => setUpFields({ currency_id: 'eur', currency_show_preferred }));

// The last two columns differ for the imported record: its model keeps null, while the select
// falls back to the base currency. The copied amount of 100 is what stops the preferred eur there,
// although its currency is the default.
it.each([
  ['an imported record is in the base currency', false, { amount: 100, currency_id: null }, null, '-99'],
  ['a record keeps an inactive currency', false, { amount: 1, currency_id: 'old' }, 'old', 'old'],
  ['a new record gets the preferred currency', true, { currency_id: '-99' }, 'eur', 'eur'],
  ['a new record keeps another currency than the default', true, { currency_id: 'old' }, 'old', 'old'],
  ['a copied amount keeps its currency', true, { amount: 100, currency_id: '-99' }, '-99', '-99'],
])('%s', (_rule, isCreate, values, kept, shown) => {
  const field = openField('edit', amount, values, { isCreate, others });
  expect([field.model.get('currency_id'), field.$('select').prop('value')]).toEqual([kept, shown]);
});

it('keeps the chosen currency of a new record when the form draws its fields again', () => {
  const { model, view, def } = openField('edit', amount, { currency_id: '-99' }, { isCreate: true, others });
  // Opening the field has already switched the record to eur. Going back to the default makes it
  // look undecided again, so only the remembered decision stops the second field from applying eur
  // once more.
  model.changeCurrencyId('-99');
  app.view.createField({ view, def, viewDefs: def });
  expect(model.get('currency_id')).toBe('-99');
});

it('keeps the currency of an amount that the server adds, since the user may not enter it', () => {
  // The record has no value for the fee, so its default of 5 is what counts as an amount.
  const fee = { name: 'fee', type: 'currency', default: 5 };
  const options = { isCreate: true, others: [...others, fee] };
  expect(openField('edit', amount, { currency_id: '-99' }, options).model.get('currency_id')).toBe('-99');
});

it('converts the amount when the user chooses another currency', () => {
  const field = openField('edit', amount, { amount: 100 });
  field.$('select').val('eur').trigger('change');
  expect([field.$('input').val(), field.model.get('currency_id')]).toEqual(['50.00', 'eur']);
});

// The rights apply to the budget, not to the amount that is drawn. An empty budget counts as zero,
// which is the same in every currency, so it needs no right to edit.
it.each<[string, isOpen: boolean, rights: AccessRights, definition: object, value?: unknown]>([
  ['another amount can follow', true, {}, {}, 5],
  ['the user may not change another amount', false, { write: 'no' }, {}, 5],
  ['the user may not see another amount', false, { read: 'no' }, {}, 5],
  ['another amount is not known', false, {}, {}],
  ['another amount is empty', true, { write: 'no' }, {}, ''],
  ['the server calculates the other amount', true, { write: 'no' }, { calculated: true, enforced: true }, 5],
  ['the other amount is always in the base currency', true, { write: 'no' }, { is_base_currency: true }, 5],
])('whether the currency can be changed when %s: %s', (_when, isOpen, rights, definition, value) => {
  app.user.getAcls = () => ({ Accounts: { fields: { budget: rights } } });
  const budget = { name: 'budget', type: 'currency', ...definition };
  // An undefined budget is left out altogether, because a value that was never read blocks the
  // change and an empty one doesn't.
  const values = { amount: 100, ...(value !== undefined && { budget: value }) };
  const field = openField('edit', amount, values, { others: [budget] });
  expect(field.$('select').prop('disabled')).toBe(!isOpen);
  // The record has been read.
  app.user.getAcls = () => ({});
  field.model.set({ budget: 5 });
  // In rows where the budget already was 5, setting it changes nothing. This event makes the field
  // check again whether the select is locked.
  field.model.trigger(LACK_CHANGE);
  expect(field.$('select').prop('disabled')).toBe(false);
});

it('keeps the currency of a record if the user may not change it', () => {
  app.user.getAcls = () => ({ Accounts: { fields: { currency_id: { write: 'no', create: 'no' } } } });
  expect(openField('edit', amount, { amount: 100 }).$('select').prop('disabled')).toBe(true);
  // The record has neither a currency nor an amount, so eur would be taken if the user had the
  // right to change the currency.
  const { model } = openField('edit', amount, {}, { isCreate: true, others });
  expect(model.get('currency_id')).toBeUndefined();
});

it('lets Tab go on to the currency after a new amount was entered', async () => {
  const field = openField('edit', amount, { amount: 100 });
  // Selecting the text makes the typed 7 replace 100 instead of being added to it.
  field.$('input').trigger('focus').trigger('select');
  await userEvent.keyboard('7{Tab}');
  expect(field.model.get('amount')).toBe('7');
  expect(document.activeElement).toBe(field.$('select')[0]);
});

it('offers the currencies in an action sheet on devices without a usable dropdown', () => {
  app.supportedFeatures.enumViaActionSheet = true;
  const field = openField('edit', amount, { amount: 100 });
  // Answers at once with the position of EUR, which the field looks up in its own list of choices
  // in the same order.
  const showActionSheet = (labels: string[], { onSelectCb }: ActionSheetChoice) =>
    onSelectCb?.(labels.indexOf('EUR'));
  Object.assign(app, { dialogs: { showActionSheet } });
  field.$('button').trigger('click');
  expect([field.$('input').val(), field.$('button').text()]).toEqual(['50.00', '€']);
});

it('also shows the amount in the preferred currency, unless the record already uses it', () => {
  const field = openField('detail', amount, { amount: 100 });
  const getText = () => field.$('.field-detail__value').text().trim().split(/\s+/);
  expect(getText()).toEqual(['$100.00', '€50.00']);
  expect(CurrencyField.listText?.(100, amount, field.model)).toBe('$100.00 (€50.00)');
  expect(openField('list', amount, { amount: 100 }).$el.text()).toBe('$100.00 (€50.00)');
  // Setting the attribute directly converts nothing, so 100 stays 100. Now the record's currency
  // is the preferred one, and the second amount disappears.
  field.model.set({ currency_id: 'eur' });
  expect(getText()).toEqual(['€100.00']);
});

it('shows an amount without a symbol, and locks it, when the server no longer has its currency', () => {
  const values = { id: 'a1', amount: 100, currency_id: 'removed' };
  expect(openField('detail', amount, values).$('.field-detail__value').text().trim()).toBe('100.00');
  expect(CurrencyField.listText?.(100, amount, openField('list', amount, values).model)).toBe('100.00');
  const field = openField('edit', amount, values);
  expect([field.$el.text().trim(), field.$('input, select').length]).toEqual([
    expect.stringMatching(/100\.00$/),
    0,
  ]);
  // A known currency unlocks the field, which draws its input and select again with the
  // unconverted amount.
  field.model.set({ currency_id: 'eur' });
  expect([field.$('input').val(), field.$('select').val()]).toEqual(['100.00', 'eur']);
});

it('names no currency for an amount whose currency the user may not see', () => {
  app.user.getAcls = () => ({ Accounts: { fields: { currency_id: { read: 'no' } } } });
  // The id matters: a currency counts as hidden only on a record that has one.
  const values = { id: 'a1', amount: 100 };
  expect(openField('detail', amount, values, { others }).$el.text()).toMatch(/^[^€$]*100\.00\s*$/);
  expect(openField('edit', amount, values, { others }).$('select')).toHaveLength(0);
});
