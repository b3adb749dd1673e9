/*
 * Checks how the layouts of list items are built from the server's list view, stored and updated.
 * The layout tests write the fields of Accounts with setList, which also runs the update that
 * follows a sync, and compare the result as one line of text from read. Each test starts with a
 * new settings store, so a hash such as '1' can be used again.
 */
import { beforeEach, expect, it, test } from 'vitest';
import { SettingsStore } from '../../app/stores/settings-store';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { setUpApp } from '../../framework/records/test-app';
import { configurableListFields as layouts } from './configurable-list-fields';
import type { ListLayout } from './list-layout';

/** Defines the list view of accounts. A star marks fields that are shown by default, a slash precedes the type. */
function setList(fields: string, hash: string): void {
  const toField = (text: string): ViewField => {
    const [name, type = 'text'] = text.replace('*', '').split('/');
    return { name, type, default: text.endsWith('*') };
  };
  Object.assign(app.metadata.getModules().Accounts ?? {}, {
    views: { list: { meta: { panels: [{ fields: fields ? fields.split(' ').map(toField) : [] }] } } },
  });
  // onSyncComplete returns early if the stored hash equals this one, so a test must pass a new
  // hash for its fields to reach the layouts.
  app.metadata.getHash = () => hash;
  layouts.onSyncComplete();
}

/** Formats a layout: "name city phone | date" is the main panel and the sidebar, with "," between rows. */
function read({ panels, fields }: Partial<ListLayout> = {}): string {
  const toText = (row: ViewField[]) => row.map(({ name }) => name).join(' ');
  const shown = panels?.map((panel) => panel.fields.map(toText).join(', ')).join(' | ');
  return `${shown} (${toText(fields ?? [])})`;
}

beforeEach(() => {
  setUpApp();
  app.settingsStore = new SettingsStore();
  app.acl.hasAccess = (_action, _module, options) => options?.field !== 'secret';
});

// The first main row takes one field and later ones two, while a sidebar row takes one. Twelve
// fields thus fill four rows as 1 | 2, 3 4 | 5, 6 7 | 8 and 9 10 | 11, and the twelfth is left
// out. Without a star, the first field alone is shown.
it.each([
  ['a b* c* d* e* f*', 'b, d e | c, f (b c d e f)'],
  ['name city', 'name |  (name)'],
  ['logo/image* name* secret* city*', 'name | city (name city)'],
  ['1* 2* 3* 4* 5* 6* 7* 8* 9* 10* 11* 12*', '1, 3 4, 6 7, 9 10 | 2, 5, 8, 11 (1 2 3 4 5 6 7 8 9 10 11)'],
])('arranges the list "%s" as %s', (fields, expected) => {
  setList(fields, '1');
  expect(read(layouts.getListConfig('Accounts', 'list'))).toBe(expected);
  expect(layouts.getListConfigPopulated('Accounts')?.panels[0]?.fields[0]?.[0]).toHaveProperty(
    'type',
    'text',
  );
});

test("regenerates default layouts when the metadata changes, and removes missing fields from the user's layouts", () => {
  setList('name* city*', '1');
  // The hash is still '1', so phone doesn't replace city yet.
  setList('name* phone*', '1');
  expect(read(layouts.getListConfig('Accounts', 'list'))).toBe('name | city (name city)');
  setList('name* phone*', '2');
  expect(read(layouts.getListConfig('Accounts', 'list'))).toBe('name | phone (name phone)');

  const named = (name: string) => ({ name });
  const list: ListLayout = {
    panels: [
      { name: 'panel_main', fields: [[named('phone')], [named('city'), named('name')]] },
      { name: 'panel_sidebar', fields: [[named('city')]] },
    ],
    fields: ['phone', 'city', 'name'].map(named),
    isSavedByUser: true,
  };
  layouts.saveListConfig({ module: 'Accounts', layouts: { list } });
  // City disappears from both panels, and date isn't added: an update only takes fields away from
  // the user's layout.
  setList('name* phone* date*', '3');
  expect(read(layouts.getListConfig('Accounts', 'list'))).toBe('phone, name |  (phone name)');
  // A list view without fields counts as incomplete, so the module is skipped and its layouts
  // stay.
  setList('', '4');
  expect(read(layouts.getListConfig('Accounts', 'list'))).toBe('phone, name |  (phone name)');
});

test('lets a caller define the rows of a list that the user has not arranged', () => {
  setList('name* city* status', '1');
  const rows = { panel_sidebar: [['status'], ['unknown']] };
  // The unknown field has no definition and is removed, but its row stays, hence the comma with
  // nothing after it.
  expect(read(layouts.getListConfigPopulated('Accounts', rows))).toBe('name | status,  (name city status)');
  const list = layouts.getListConfig('Accounts', 'list');
  if (list)
    layouts.saveListConfig({ module: 'Accounts', layouts: { list: { ...list, isSavedByUser: true } } });
  expect(read(layouts.getListConfigPopulated('Accounts', rows))).toBe('name | city (name city)');
  expect(layouts.getListConfigPopulated('Contacts', rows)).toBeUndefined();
});

test('limits a list without a layout to the number of fields in its options or the configuration', () => {
  expect(layouts.getDefaultListFieldNumber('Accounts')).toBe(2);
  expect(layouts.getDefaultListFieldNumber('Accounts', { type: 'dashablelist' })).toBe(2);
  // The option is the whole number; the 1 for the configured amount isn't added to it.
  expect(layouts.getDefaultListFieldNumber('Accounts', { numberOfAdditionalListFields: 4 })).toBe(4);
});
