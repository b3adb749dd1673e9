/*
 * Runs the dropdown field in a real browser, from rendering to the value in the model. The cases
 * cover selecting by dropdown and by action sheet, focus, text direction, defaults for new
 * records, and options that come from the server. The server is simulated: a test inspects the
 * last request and then answers it or lets it fail.
 */
import '../../styles';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { lastRequest, requests } from '../../framework/records/test-app';
import { openField, setUpFields } from '../test-field';

const SIZES: Partial<FieldDefinition> = { name: 'size', type: 'enum', options: { s: 'Small', l: 'Large' } };

beforeEach(() => setUpFields());

const getOptions = () =>
  page
    .getByRole('option')
    .elements()
    .map((option) => option.textContent);

test("saves what the user selects in the phone's dropdown", async () => {
  const { model } = openField('edit', { ...SIZES, required: true }, { size: '' });
  // The empty value isn't a key of the list, so it gets its own entry in front.
  expect(getOptions()).toEqual(['', 'Small', 'Large']);
  await expect.element(page.getByText('LBL_REQUIRED')).toBeVisible();
  await userEvent.selectOptions(page.getByRole('combobox'), 'Large');
  expect(model.get('size')).toBe('l');
  await expect.element(page.getByText('LBL_REQUIRED')).not.toBeVisible();
});

test('a dropdown closes after a touch, and keeps the focus for a keyboard', () => {
  const select = openField('edit', SIZES, { size: 's' }).$('select').get(0) as HTMLSelectElement;
  // Setting the value from a script fires no change event, so the helper sends one itself. It
  // returns whether the dropdown still has the focus afterwards.
  const choose = (value: string, by: Event) => {
    select.focus();
    select.dispatchEvent(by);
    select.value = value;
    select.dispatchEvent(new Event('change', { bubbles: true }));
    return document.activeElement === select;
  };
  const touch = () => new PointerEvent('pointerdown', { bubbles: true, pointerType: 'touch' });
  const key = () => new KeyboardEvent('keydown', { bubbles: true, key: 'ArrowDown' });
  // The middle step shows that a key press cancels the earlier touch; the last one shows that the
  // focus also stays on repeated key presses.
  expect([choose('l', touch()), choose('s', key()), choose('l', key())]).toEqual([false, true, true]);
});

test('each choice has its own direction, so that a long one is cut at its end', () => {
  openField('edit', { ...SIZES, options: { en: 'Harbour', he: 'נמל' } }, { size: 'he' });
  const options = page.getByRole('option').elements();
  expect(options.map((option) => getComputedStyle(option).direction)).toEqual(['ltr', 'rtl']);
});

test('sets a default only on new records: the value of an existing one may still be loading', () => {
  const def = { ...SIZES, default: 'l' };
  expect(openField('edit', def, {}, { isCreate: true }).model.get('size')).toBe('l');
  expect(openField('edit', def).model.has('size')).toBe(false);
  // The dropdown shows the added empty option, although the model still has no value.
  expect(page.getByRole('combobox').element()).toHaveValue('');
});

// The list isn't empty, so a field that users could change would start with its first key, 's'.
// These fields must not take it.
test.each<[what: string, def: object, value?: string]>([
  ['its default', { readonly: true, default: 'l' }, 'l'],
  ['no value without a default', { readonly: true }],
  ['no value for the calculated win probability', { name: 'ai_opp_conv_score_enum_c' }],
])('a field that users cannot change gives a new record %s', (_what, def, value) => {
  const { model, name } = openField('edit', { ...SIZES, ...def }, {}, { isCreate: true });
  expect(model.get(name)).toBe(value);
});

test('offers the same options in an action sheet on phones without a usable dropdown', () => {
  app.supportedFeatures.enumViaActionSheet = true;
  // Position 2 is 'l'. It shares its text with 'm', so the test fails if the choice is matched by
  // text instead of position.
  const showActionSheet = vi.fn((_texts, { onSelectCb }) => onSelectCb(2));
  Object.assign(app, { dialogs: { showActionSheet } });
  const options = { s: 'Small', m: 'Large', l: 'Large' };
  const field = openField('edit', { ...SIZES, options }, { size: 's' });
  field.$('.actionsheet-select').trigger('click');
  expect([field.model.get('size'), field.$('.actionsheet-select').text().trim()]).toEqual(['l', 'Large']);
});

/**
 * The definition has no options and the record has a value, which is what makes the field ask the
 * server.
 */
const open = () => openField('edit', { name: 'size', type: 'enum' }, { size: 'l' });

test.each<[when: string, happen: () => void]>([
  ['when another form has the field', open],
  ['when the connection is back', () => app.events.trigger('network:changed')],
])(
  'shows options from the server when they arrive, and after a failure retries %s',
  async (_when, happen) => {
    const isHidden = () => page.getByRole('combobox').query() === null;
    const field = open();
    expect([isHidden(), lastRequest().line]).toEqual([true, 'read Accounts/enum/size']);
    // The fields below don't move when the options arrive.
    expect(field.el.offsetHeight).toBeGreaterThan(40);
    lastRequest().fail(500);
    // A failed request leaves nothing to select, so the field gives up the place it kept free
    // while loading.
    await expect.poll(() => field.$('.field.hide')).toHaveLength(1);
    happen();
    // One request failed and one is the retry. Both triggers must lead to exactly one new request.
    expect(requests).toHaveLength(2);
    lastRequest().answer({ s: 'Small', l: 'Large' });
    await expect.element(page.getByRole('combobox')).toHaveValue('l');
  },
);
