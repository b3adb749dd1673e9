/*
 * Checks how rules affect fields that are already open. The helper notes a rule in the view's
 * field states and then tells the view which field changed, and the tests read the state, text or
 * model of the field afterwards. Some rules aim at another name than that of the drawn field.
 */
import '../styles';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type FieldNotes, FieldStates } from '../framework/components/field-states';
import type { TarvoField } from './base/tarvo-field';
import { openField, setUpFields } from './test-field';

beforeEach(() => setUpFields());

/** Applies a rule to a field. */
function rule({ view, model, name }: TarvoField, notes: FieldNotes, target = name): void {
  // The states are created once for each view, so that several rules in one test build on each
  // other.
  view.fieldStates ??= new FieldStates();
  view.fieldStates.note(model, target, notes);
  view.onFieldStatesChange(model, [target]);
}

test("a rule can lock, hide and require a field, but can't unlock a read-only one", () => {
  const field = openField('edit', { required: false });
  const readState = () => [field.isDisabled(), field.$el.css('display') === 'none', field.isRequired()];
  rule(field, { isLocked: true, isVisible: false });
  expect(readState()).toEqual([true, true, false]);
  rule(field, { isVisible: true, isRequired: true });
  // The field is still locked, because the second rule says nothing about locking and the earlier
  // note stays in force.
  expect(readState()).toEqual([true, false, true]);
  rule(field, { isLocked: false });
  expect(readState()).toEqual([false, false, true]);

  // The definition itself makes this field read-only, and that outweighs a rule with isLocked
  // false.
  const fixed = openField('edit', { readonly: true });
  rule(fixed, { isLocked: false, isVisible: true });
  expect(fixed.isDisabled()).toBe(true);
});

test('keeps the text that the user is typing when a rule changes the field', async () => {
  const field = openField('edit');
  const input = field.$('input').get(0);
  // Selecting the content lets the typed text replace it instead of being added to it.
  field.$('input').trigger('focus').trigger('select');
  await userEvent.keyboard('Mill ');
  rule(field, { isRequired: true });
  // The element must be the same one, since a new input would lose the focus and the text typed so
  // far.
  expect(field.$('input').get(0)).toBe(input);
  await userEvent.keyboard('House{Tab}');
  expect(field.model.get('name')).toBe('Mill House');
  expect(field.$('.field--required')).toHaveLength(1);
});

test.each(['enum', 'radioenum'])('a field of type %s offers only the options that a rule allows', (type) => {
  const field = openField('edit', { type, options: { a: 'Art', b: 'Books' } }, { name: 'b' });
  rule(field, { options: [['b', 'Our books']] });
  expect(field.$el.text()).toContain('Our books');
  expect(field.$el.text()).not.toContain('Art');
});

test('users can only choose the kind of a discount if a rule lets them enter the discount', () => {
  const field = openField('edit', { name: 'discount_select', type: 'discount-select' });
  const readState = () => [field.isDisabled(), field.$el.css('display') === 'none'];
  for (const [isVisible, isLocked] of [
    [true, true],
    [false, false],
    [true, false],
  ]) {
    rule(field, { isVisible, isLocked }, 'discount_amount');
    // The rule names discount_amount, yet discount_select must follow it. Visible and locked, for
    // example, gives [true, false]: disabled but not hidden.
    expect(readState()).toEqual([isLocked, !isVisible]);
  }
});

test('an address leaves out the lines that a rule hides', () => {
  const lines = { fields: ['street', 'city'], type: 'address' };
  const field = openField('detail', lines, { street: 'Quay 1', city: 'Porto' });
  // The rule aims at one line of the address, not at the address field, so the street has to
  // remain.
  rule(field, { isVisible: false }, 'city');
  expect(field.$el.text()).toContain('Quay 1');
  expect(field.$el.text()).not.toContain('Porto');
});
