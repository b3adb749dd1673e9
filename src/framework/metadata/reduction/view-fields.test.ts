/*
 * Checks how `completeViews` turns the raw field lists of a view into what the app shows.
 * `complete` wraps the given fields in a module with one view and one panel, runs the completion
 * and reads the panel back, because the result is written into the module itself. The table covers
 * single rules, while the tests after it vary the features, the sign-in, the known field types,
 * the module's name and the place of the panel. They share one small set of definitions.
 */
import { expect, test } from 'vitest';
import type { FieldDefinition, FieldDefinitions, ModuleMetadata, ViewField } from '../metadata-types';
import type { Reduction } from './reduction';
import { createTestReduction } from './test-reduction';
import { completeViews } from './view-fields';

/**
 * A difference passed to `complete` gives the whole `features` object, so a test that turns off
 * one feature has to repeat the others.
 */
const ALL_FEATURES = { emails: true, leadConversion: true, fileUpload: true };

type Given = string | ViewField;

const line = (name: string): FieldDefinition => ({ name, type: 'varchar', group: 'home_address_c' });

/**
 * `site` and `page` differ in `gen`, so that an edit screen locks the first but not the second.
 * `stage_cascade` needs no type: its presence alone makes `stage` cascadable. `email_address` has
 * the same group as the two address lines, but is expected to stay a text field.
 */
const fields: FieldDefinitions = {
  name: { name: 'name', type: 'varchar', vname: 'LBL_NAME' },
  notes: { name: 'notes', type: 'text' },
  email1: { name: 'email1', type: 'varchar', required: true },
  home_address_street: line('home_address_street'),
  home_address_city: line('home_address_city'),
  email_address: line('email_address'),
  secret: { name: 'secret', type: 'password' },
  photo: { name: 'photo', type: 'image' },
  currency_symbol: { name: 'currency_symbol', type: 'varchar' },
  date_entered: { name: 'date_entered', type: 'datetime' },
  site: { name: 'site', type: 'url', gen: '1' },
  page: { name: 'page', type: 'url', gen: '0' },
  rating: { name: 'rating', type: 'Stars' },
  stage: { name: 'stage', type: 'enum-cascade', idm_mode_disabled: true },
  stage_cascade: { name: 'stage_cascade' },
  discount_select: { name: 'discount_select', type: 'bool' },
  discount_amount: { name: 'discount_amount', type: 'currency' },
  attachment_list: { name: 'attachment_list', type: 'collection', group: 'files' },
  invitees: { name: 'invitees', type: 'collection' },
};

/** Returns the fields of a view's panel as the app shows them. */
function complete(
  view: string,
  given: Given[],
  name = 'Contacts',
  differences?: Partial<Reduction>,
): Given[] {
  // The definitions are cloned so that nothing written to them in one case can reach the next.
  const module: ModuleMetadata = {
    fields: structuredClone(fields),
    views: { [view]: { meta: { panels: [{ fields: given }] } } },
  };
  const metadata = { modules: { [name]: module }, mod_strings: { Contacts: { LBL_EMAIL_ADDRESS: 'Email' } } };
  completeViews(module, name, createTestReduction(metadata, differences));
  return module.views?.[view]?.meta?.panels?.[0]?.fields ?? [];
}

// `constructor` is among the unknown names because plain objects inherit a property called that,
// which must not pass for a definition. The row with `discount_select` but no `discount_amount`
// checks that the joined field still appears, and before `name`.
test.each<[what: string, view: string, given: Given[], shown: object[]]>([
  [
    'completes names from the definitions',
    'list',
    ['name', { name: 'notes', type: 'varchar', label: '', width: 10, displayParams: { rows: 3 } }],
    [
      { name: 'name', type: 'text', label: 'LBL_NAME' },
      { name: 'notes', type: 'text', label: '', rows: 3 },
    ],
  ],
  ['drops unknown fields', 'list', ['', 'constructor', { name: 'gone' }], []],
  [
    'shows the lines of an address as one field',
    'edit',
    ['home_address_street', 'name', { name: 'home_address_city' }],
    [
      {
        name: 'home_address_c',
        type: 'address',
        label: 'LBL_HOME_ADDRESS',
        fields: [{ name: 'home_address_street' }, { name: 'home_address_city' }],
      },
      { name: 'name' },
    ],
  ],
  [
    'keeps the lines of an address separate in lists',
    'list',
    ['home_address_street'],
    [{ name: 'home_address_street', type: 'text' }],
  ],
  [
    'shows a single e-mail address as text',
    'edit',
    ['email_address'],
    [{ name: 'email_address', type: 'text' }],
  ],
  [
    'edits all e-mail addresses',
    'edit',
    ['email1'],
    [{ name: 'email', type: 'email', label: 'LBL_EMAIL_ADDRESS', required: true }],
  ],
  ['hides fields that are never shown', 'list', ['currency_symbol', 'secret'], [{ name: 'secret' }]],
  ['hides passwords where they could be changed', 'edit', ['secret', 'photo'], [{ name: 'photo' }]],
  [
    'makes fields read-only if the server sets them',
    'edit',
    ['date_entered', 'site', 'page', 'rating'],
    [
      { view: 'readonly' },
      { view: 'readonly' },
      { name: 'page', type: 'url' },
      { type: 'Stars', view: 'readonly' },
    ],
  ],
  [
    'shows the members of a group like other fields',
    'edit',
    [
      {
        name: 'status',
        type: 'fieldset',
        fields: ['stage', 'currency_symbol', 'date_entered', { name: 'discount_amount', type: 'discount' }],
      },
    ],
    [
      {
        fields: [
          { type: 'enum', cascadable: true },
          { name: 'date_entered', view: 'readonly' },
          { name: 'discount_amount', type: 'discount', label: 'discount_amount' },
        ],
      },
    ],
  ],
  ['marks fields whose value can cascade', 'edit', ['stage'], [{ type: 'enum', cascadable: true }]],
  [
    'edits a discount together with its type',
    'edit',
    ['name', 'discount_select', 'discount_amount'],
    [{ name: 'name' }, { name: 'discount', type: 'fieldset' }],
  ],
  [
    'shows a discount as one field',
    'detail',
    ['discount_select', 'name'],
    [{ name: 'discount_amount' }, { name: 'name' }],
  ],
  [
    'accepts several files',
    'edit',
    ['attachment_list'],
    [{ type: 'multi-attachments', link: 'files', modulefield: 'filename', isCollection: true }],
  ],
])('%s', (_what, view, given, shown) => {
  // `toMatchObject` accepts further properties in objects, but arrays must have the same length.
  // So `[{ name: 'secret' }]` also proves that `currency_symbol` is gone.
  expect(complete(view, given)).toMatchObject(shown);
});

test('adapts fields to the device, the sign-in and the extensions', () => {
  expect(
    complete('edit', ['photo'], 'Contacts', { features: { ...ALL_FEATURES, fileUpload: false } }),
  ).toEqual([]);
  // `stage` is defined with `idm_mode_disabled`, which this kind of sign-in turns into `readonly`,
  // even in a list.
  expect(complete('list', ['stage'], 'Contacts', { isIdmLogin: true })).toMatchObject([{ readonly: true }]);
  // The definition says `Stars`, but the extension knows `stars`. The field takes over the known
  // spelling and, as a custom type, can be edited.
  const extended = { hasFieldType: (type: string) => type === 'stars', customFieldTypes: ['stars'] };
  // `toEqual` tolerates no further values, so this also shows that neither field got `view:
  // 'readonly'`, unlike `rating` in the table.
  expect(complete('edit', ['rating', 'page'], 'Contacts', extended)).toEqual([
    { name: 'rating', type: 'stars', label: 'rating' },
    { name: 'page', type: 'url', label: 'page' },
  ]);
});

test('adds the fields that the server shows outside of its panels', () => {
  const names = (shown: Given[]) => shown.map((field) => (typeof field === 'object' ? field.name : field));
  // `fields` has no definition of `send_invites`, so the field can't depend on one. The module's
  // name and the view decide: the detail view of the same module gets nothing.
  expect(names(complete('edit', ['name'], 'Meetings'))).toEqual(['name', 'send_invites', 'invitees']);
  expect(names(complete('detail', ['name'], 'Meetings'))).toEqual(['name']);
  // `state` goes right after the first field, not to the end.
  expect(names(complete('list', ['name', 'notes'], 'Emails'))).toEqual(['name', 'state', 'notes']);
});

test('completes the form for one value of a dropdown like the usual one', () => {
  // `gone` is unknown and `currency_symbol` is hidden, so four of the six names are left: `name`,
  // `stage`, `date_entered` and the joined discount. Both runs can use this array because the
  // completion gives the panel a new list.
  const given = ['name', 'gone', 'stage', 'date_entered', 'discount_amount', 'currency_symbol'];
  const view = { meta: { panels: [{ fields: given }] } };
  // The keys are the view, the dropdown and its value. The module has no `views`, so the result
  // can only come from the dropdown's branch.
  const module: ModuleMetadata = { fields, dropdownViews: { edit: { stage: { New: view } } } };
  completeViews(module, 'Contacts', createTestReduction({}));
  expect(view.meta.panels[0]?.fields).toEqual(complete('edit', given));
});
