/*
 * Checks how the fields of a module are sorted into roles for its list, its detail view and its
 * full set of definitions. The setup puts a made-up Notes module into the metadata and starts a
 * new manager for every test. The tests then read the cached groups or calculate them again, and
 * compare the field names.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../app';
import type { FieldDefinition, ViewField } from '../metadata/metadata-types';
import { ContextMetaManager } from './context-meta';
import { setUpApp } from './test-app';

const fields: Record<string, FieldDefinition> = {
  name: { name: 'name', type: 'name' },
  phone: { name: 'phone', type: 'phone' },
  mail: { name: 'mail', type: 'email' },
  email_address: { name: 'email_address', type: 'varchar' },
  home_address_city: { name: 'home_address_city', type: 'varchar', group: 'home_address' },
  plan: { name: 'plan', type: 'file' },
  attachment_list: { name: 'attachment_list', type: 'collection', links: ['notes'] },
  one: { name: 'one', type: 'int' },
  two: { name: 'two', type: 'int' },
  three: { name: 'three', type: 'int' },
};

function toView(panel: (string | ViewField)[]) {
  return { meta: { panels: [{ fields: panel }] } };
}

beforeEach(() => {
  setUpApp();
  const list = toView(['name', 'phone', 'one', 'two', 'three']);
  const detail = toView([
    'one',
    'two',
    'three',
    { name: 'reach', type: 'fieldset', fields: ['phone', 'mail'] },
    { name: 'sizes', type: 'fieldset', fields: ['one', 'two'] },
    { name: 'home_address', type: 'address', fields: ['home_address_city'] },
  ]);
  // The module has to be in the metadata before the manager is initialized, because initializing
  // defines one cached getter per known module and kind.
  app.metadata.getModules().Notes = { fields, views: { list, detail } };
  app.data.declareModels();
  app.contextMetaManager = new ContextMetaManager();
  app.contextMetaManager.initializeContextMeta();
});

function getNames(list: FieldDefinition[] = []): string[] {
  return list.map((field) => field.name);
}

test('a list has a title, the fields below it, and two fields without a role', () => {
  const meta = app.contextMetaManager.getContextMeta('list', 'Notes');
  expect(meta?.listItemTitleField).toEqual(fields.name);
  expect(getNames(meta?.additionalListFields)).toEqual(['phone']);
  app.config = { ...app.config, ui: { ...app.config.ui, numberOfAdditionalListFields: 2 } };
  // Calculated directly because the cached result was built with the earlier amount and doesn't
  // follow the config. With 2 fields below the title, the slice after name gives phone and one.
  const wider = app.contextMetaManager.calculateContextMeta('Notes', 'list');
  expect(getNames(wider?.additionalListFields)).toEqual(['phone', 'one']);
  // The fields one, two and three have no role, but a list keeps two of them at most.
  expect(getNames(meta?.otherFields)).toEqual(['one', 'two']);
  // These come from all definitions of the module, although the list view shows neither. The
  // multi-attachment fields below are limited to the view's own fields, hence empty.
  expect(Object.keys(meta?.docFields ?? {})).toEqual(['plan', 'attachment_list']);
  expect(meta?.multiAttachmentFields).toEqual([]);
  expect(meta?.actions).toEqual({ phone: true, message: true, doc: true });
  expect(app.contextMetaManager.getContextMeta('list', 'Calls')).toBeUndefined();
});

test('a fieldset has the roles of its members, and an address is recognized by its parts', () => {
  const meta = app.contextMetaManager.getContextMeta('detail', 'Notes');
  expect(getNames(meta?.phoneFields)).toEqual(['reach']);
  expect(getNames(meta?.emailFields)).toEqual(['reach']);
  // No limit applies to a detail view, so three stays. The sizes fieldset lands here because
  // neither of its members has a role.
  expect(getNames(meta?.otherFields)).toEqual(['one', 'two', 'three', 'sizes']);
  expect(meta?.addressFieldsGroups).toEqual({ home_address: [fields.home_address_city] });
});

test('fields with several files are found with their link', () => {
  const meta = app.contextMetaManager.getContextMeta('all', 'Notes');
  expect(getNames(meta?.addressFields)).toEqual(['home_address_city']);
  expect(meta?.multiAttachmentFields).toMatchObject([
    { name: 'attachment_list', link: 'notes', isCollection: true },
  ]);
  // A title is taken from the first field of a view, and this kind has no view.
  expect(meta?.listItemTitleField).toBeUndefined();
});
