/*
 * Opens fields on different views and checks how the base field chooses its template and mode,
 * stores input, marks errors and handles line item copies. Rights, language texts and templates
 * are replaced on the shared app object, and the tests do so before they open the field or trigger
 * the message that depends on them. After that they act through the record or the page and compare
 * both, because a change on one side has to reach the other.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { openField, setUpFields } from '../test-field';

const HOSTILE = '<img src=x onerror="a()">';

beforeEach(() => setUpFields());

function setRights(name: Record<string, string>): void {
  // An empty object denies nothing. Only the rights of the one field `name` are replaced, so cases
  // differ in nothing else.
  app.user.getAcls = () => ({ Accounts: { fields: { name } } });
}

// Without read access there is neither a template nor an action, while a lack of write access
// alone gives the disabled form. An erased value keeps the normal edit template, because the user
// can enter a new one there. The view dupecheck-list shares the erased template of lists.
test.each<
  [
    view: string,
    rights: Record<string, string>,
    erased: string[],
    template: string | undefined,
    action: string | undefined,
  ]
>([
  ['detail', {}, [], 'detail', 'detail'],
  ['edit', {}, [], 'edit', 'edit'],
  ['edit', { write: 'no' }, [], 'disabled', 'disabled'],
  ['edit', { write: 'no', read: 'no' }, [], undefined, undefined],
  ['detail', { read: 'no' }, [], undefined, undefined],
  ['detail', {}, ['name'], 'detail-erased', 'detail-erased'],
  ['dupecheck-list', {}, ['name'], 'list-erased', 'list-erased'],
  ['edit', {}, ['name'], 'edit', 'edit'],
])(
  'on "%s" with the rights %j and %j erased the field shows "%s"',
  (view, rights, erased, template, action) => {
    setRights(rights);
    const field = openField(view, {}, { _erased_fields: erased });
    expect([field.tplName, field.action]).toEqual([template, action]);
  },
);

test.each(['detail', 'edit', 'list', 'login'])(
  'on "%s" values, labels and placeholders are escaped',
  (view) => {
    app.lang.get = () => HOSTILE;
    app.error.getErrorString = () => HOSTILE;
    const field = openField(view, { required: true, css_class: HOSTILE }, { name: HOSTILE });
    field.showPlaceholder = true;
    field.handleValidationError({ required: true });
    expect(field.$('img')).toHaveLength(0);
    // The value is in the input on edit screens and in the text elsewhere, so both are searched.
    // Finding the markup as text shows that it was escaped and not just left out.
    expect(field.$el.text() + field.$('input').val()).toContain(HOSTILE);
  },
);

// A calculated value is locked only if it is also enforced, and a read-only one only if it isn't
// required, as the user could otherwise never fill it in.
test.each<[string, Partial<FieldDefinition>, boolean]>([
  ['a calculated value', { calculated: true }, false],
  ['a calculated value that users cannot override', { calculated: true, enforced: true }, true],
  ['a read-only value', { readonly: true, required: false }, true],
  ['a required read-only value', { readonly: true, required: true }, false],
  ['the part number', { name: 'mft_part_num' }, true],
])('on an edit screen %s: %j is disabled: %s', (_what, def, isDisabled) => {
  expect(openField('edit', def).isDisabled()).toBe(isDisabled);
});

test('an invalid value loses its mark when the value that it is compared with changes', () => {
  const field = openField('edit', { validation: { type: 'isafter', compareto: 'start' } });
  field.handleValidationError({ isAfter: 'Start' });
  expect(field.$('.error')).toHaveLength(1);
  // The field listens for the next change of the value named in `compareto`, so its own value can
  // stay as it is.
  field.model.set('start', '2026-03-05');
  expect(field.$('.error')).toHaveLength(0);
});

test('trims the entered text and updates every field that shows it', () => {
  const field = openField('edit');
  const other = openField('detail');
  // Passes on what the record stored, so the second field gets the trimmed text and not what was
  // typed.
  other.listenTo(field.model, 'change:name', (_model, value) => other.model.set('name', value));
  field.$('input').val('  Mill ').trigger('change');
  expect(field.model.get('name')).toBe('Mill');
  expect(other.$el.text()).toContain('Mill');
});

/**
 * Treats a single value and a list of values alike.
 */
const isIn = (value: unknown, size: string) => [value].flat().includes(size);
const drawButtons = (type: string, sizes: string[]) => (value: unknown) =>
  sizes.map(
    (size) => `<input type="${type}" name="size" value="${size}"${isIn(value, size) ? ' checked' : ''}>`,
  );
const drawList = (kind: string) => (value: unknown) => [
  `<select ${kind}>`,
  ...['S', 'M'].map(
    (size) => `<option value="${size}"${isIn(value, size) ? ' selected' : ''}>${size}</option>`,
  ),
  '</select>',
];

// Each list holds what is stored after choosing M, S and M again. Several values come in the order
// of the controls, not of the clicks: M and then S gives S, M. The single check box has no S, so
// the second step changes nothing.
test.each<[control: string, draw: (value: unknown) => string[], values: unknown[]]>([
  ['radio buttons', drawButtons('radio', ['S', 'M']), ['M', 'S', 'M']],
  ['several check boxes', drawButtons('checkbox', ['S', 'M']), [['M'], ['S', 'M'], ['S']]],
  ['a check box', (value) => drawButtons('checkbox', ['M'])(value === true && 'M'), [true, true, false]],
  ['a list', drawList(''), ['M', 'S', 'M']],
  ['a list for several values', drawList('multiple'), [['M'], ['S', 'M'], ['S']]],
])('stores the choice in %s', (_control, draw, values) => {
  app.template.add('f.size.edit', ({ value }) => draw(value).join(''));
  const field = openField('edit', { type: 'size' }, { name: '' });
  const stored = ['M', 'S', 'M'].map((size) => {
    // Looked up again for each step, since a stored change can redraw the controls.
    const $choice = field.$(`[value="${size}"]`);
    // A scripted click on an option doesn't select it, so the test switches the option itself and
    // reports the change on the list.
    if ($choice.is('option')) $choice.prop('selected', !$choice.prop('selected')).parent().trigger('change');
    else $choice.trigger('click');
    return field.model.get('name');
  });
  expect(stored).toEqual(values);
});

test('keeps the cursor in the input when Enter redraws the field', async () => {
  const field = openField('edit');
  field.$('input').trigger('focus').trigger('select');
  // The stored value loses the leading space, so the cursor must end up after "Mill" in a shorter
  // text for the "s" to follow it.
  await userEvent.keyboard(' Mill{Enter}s');
  expect(field.$('input').val()).toBe('Mills');
});

// The selection is made in "Bakery" and has to survive the change to "Bakery House". With 1 to 3
// selected, the "s" replaces "ak", which gives "Bsery House".
test.each([
  ['everything is selected', 0, 6, 's'],
  ['the middle is selected', 1, 3, 'Bsery House'],
  ['the cursor is in the middle', 2, 2, 'Baskery House'],
])('goes on typing where the user is when another value arrives: %s', async (_where, start, end, text) => {
  const field = openField('edit');
  field.$('input').trigger('focus');
  (field.$('input').get(0) as HTMLInputElement).setSelectionRange(start, end);
  field.model.set({ name: 'Bakery House' });
  await userEvent.keyboard('s');
  expect(field.$('input').val()).toBe(text);
});

test('does not redraw the field for a change that its own view made', () => {
  const field = openField('edit');
  field.$('input').val('still typing');
  field.model.set({ name: 'still' }, { disableRenderForContext: field.view });
  expect(field.$('input').val()).toBe('still typing');
});

test.each(['currency', 'int', 'text', 'bool'])(
  'says that a result of type %s has yet to be calculated',
  (type) => {
    const values = {
      id: 'a1',
      date_modified: 'monday',
      amount: null,
      _is_whole: 0,
      _awaited_fields: ['amount'],
    };
    const field = openField('detail', { name: 'amount', type, calculated: true }, values);
    expect(field.$el.text()).toContain('LBL_MOBILE_NOT_CALCULATED');
    // The server has it empty.
    field.model.set({ _is_whole: 1, _awaited_fields: undefined });
    // The amount is null before and after, so no change of its own would redraw the field.
    field.render();
    expect(field.$el.text()).not.toContain('LBL_MOBILE_NOT_CALCULATED');
  },
);

test('reports an empty required value, but accepts 0', () => {
  const field = openField('edit', { required: true }, { name: '' });
  const getHint = () => field.$('.placeholder:not(.hide)').text();
  expect(getHint()).toBe('LBL_REQUIRED');
  field.model.set({ name: 0 });
  expect(getHint()).toBe('');
  field.model.set({ name: '' });
  field.setRequired(false);
  expect(getHint()).toBe('');
});

test('a disabled field switches modes when it is enabled again, which only false does', () => {
  const field = openField('detail');
  field.setDisabled();
  // 0 is falsy but doesn't enable the field. The mode set next is kept for later and applies once
  // false is passed.
  field.setDisabled(0);
  field.setMode('edit');
  expect(field.action).toBe('disabled');
  field.setDisabled(false);
  expect(field.action).toBe('edit');
});

test('shows every broken rule until the next validation, and reads them with the input', async () => {
  const field = openField('edit', { required: true });
  const input = page.elementLocator(field.$('input')[0] ?? field.el);
  await expect.element(input).toHaveAccessibleDescription('LBL_REQUIRED');
  app.error.getErrorString = (rule) => (rule === 'required' ? 'Missing' : rule);
  field.model.trigger('error:validation:name', { required: true, own: 'Not this one' });
  const messages = () =>
    field
      .$('.field.error .field__error-message')
      .get()
      .map((each) => each.textContent);
  // For `own` the user sees the text it carries, not the name of the rule.
  expect(messages()).toEqual(['Missing', 'Not this one']);
  await expect.element(input).toHaveAccessibleDescription('LBL_REQUIRED Missing Not this one');
  field.model.trigger('validation:start');
  expect(messages()).toEqual([]);
  await expect.element(input).toHaveAccessibleDescription('LBL_REQUIRED');
});

test('copies a value to the open line items while the box is checked, and restores it when unchecked', () => {
  app.supportedFeatures.cascadeFieldEnabled = true;
  const open = () => openField('edit', { cascadable: true }, { total_revenue_line_items: 2 });
  setRights({ write: 'no' });
  expect(open().$('input')).toHaveLength(0);
  setRights({});
  const field = open();
  field.context.set('_modelBackup', { name: 'Bakery' });
  // The method marks this as a change from the server, so the copy stays empty and the box
  // unchecked.
  field.model.set({ name: "A colleague's" }, { method: 'read' });
  expect([field.model.get('name_cascade'), field.isDisabled()]).toEqual(['', true]);
  field.$('input[type="checkbox"]').trigger('click');
  field.$('input[name="name"]').val('Mill').trigger('change');
  expect(field.model.get('name_cascade')).toBe('Mill');
  field.$('input[type="checkbox"]').trigger('click');
  // The name returns to the value in `_modelBackup`, not to the colleague's, which the field held
  // before the box was checked.
  expect([field.model.get('name'), field.model.get('name_cascade'), field.isDisabled()]).toEqual([
    'Bakery',
    '',
    true,
  ]);
});

test('shows that a value restored from a draft also goes to the open line items', () => {
  app.supportedFeatures.cascadeFieldEnabled = true;
  const field = openField('edit', { cascadable: true }, { total_revenue_line_items: 2 });
  const isChecked = ({ $el }: typeof field) => $el.find('input[type="checkbox"]').prop('checked');
  field.context.set('_modelBackup', { name: 'Bakery' });
  // Without a method this counts as a change made here. It differs from the stored "Bakery", so
  // the box checks itself and unlocks the field.
  field.model.set({ name: 'Mill' }, { isDraft: true });
  expect([isChecked(field), field.isDisabled()]).toEqual([true, false]);
  // Another value can have another form, with a field of its own.
  const { view, def, viewDefs, model } = field;
  for (const [name, name_cascade, cascadeChecked] of [
    ['Silo', 'Silo', true],
    ['Bakery', '', false],
  ]) {
    // Once disposed, the old field no longer updates the copy. The new one has to compare the name
    // with `_modelBackup`: "Silo" differs and is copied, "Bakery" is the same and empties the
    // copy.
    field.dispose();
    model.set({ name });
    expect(app.view.createField({ view, def, viewDefs })).toMatchObject({ cascadeChecked });
    expect(model.get('name_cascade')).toBe(name_cascade);
  }
});
