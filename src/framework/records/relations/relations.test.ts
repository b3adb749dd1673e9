import { beforeEach, expect, test } from 'vitest';
import { app } from '../../app';
import type { Subpanel } from '../../metadata/metadata-types';
import { setUpApp } from '../test-app';
import { createLinkedModel, getRelationshipLink } from './relationships';
import { getSubpanel, getSubpanels, hasCreatableSubpanels, initSubpanels } from './subpanels';

beforeEach(setUpApp);

function setSubpanels(...components: Subpanel[]): void {
  Object.assign(app.metadata.getModules().Accounts ?? {}, {
    layouts: { subpanels: { meta: { components } } },
  });
}

test('sets the possible actions of subpanels, and removes those whose records the user can’t see', () => {
  Object.assign(app.metadata.getModule('Accounts', 'fields') ?? {}, {
    secrets: { name: 'secrets', type: 'link', module: 'Secrets' },
    users: { name: 'users', type: 'link', module: 'Users' },
  });
  setSubpanels(
    { context: { link: 'contacts' } },
    { context: { link: 'calls' }, canCreate: false, unlinkable: false },
    { context: { link: 'users' } },
    { context: { link: 'secrets' } },
    { context: { link: 'unknown' } },
  );
  initSubpanels();
  initSubpanels();
  expect(getSubpanels('Accounts')).toMatchObject([
    { module: 'Contacts', creatable: true, linkable: true, unlinkable: true },
    { module: 'Calls', creatable: false, linkable: true, unlinkable: false },
    { module: 'Users', creatable: false, linkable: false, unlinkable: true },
  ]);
  expect(getSubpanel('Accounts', 'secrets')).toEqual({});
  app.acl.hasAccess = (action) => action !== 'create';
  expect(hasCreatableSubpanels(getSubpanels('Accounts'))).toBe(false);
});

test('shows the subpanels of hidden modules too, and each user those that they can see', () => {
  app.metadata.getModuleNames = () => ['Contacts'];
  setSubpanels({ context: { link: 'contacts' } }, { context: { link: 'calls' } });
  initSubpanels();
  expect(getSubpanels('Accounts').map(({ module }) => module)).toEqual(['Contacts']);
  app.metadata.getModuleNames = () => ['Calls', 'Contacts'];
  initSubpanels();
  expect(getSubpanels('Accounts').map(({ module }) => module)).toEqual(['Contacts', 'Calls']);
});

test('a new related record gets the values that it shares with its parent', () => {
  const contacts = app.metadata.getField({ module: 'Accounts', name: 'contacts' });
  Object.assign(contacts ?? {}, { populate_list: { status: 'phase', rating: 'assigned_user_id' } });
  const account = app.data.createBean('Accounts', { id: 'a1', name: 'Lime', status: 'Old', rating: 4 });
  const contact = createLinkedModel(account, 'contacts');
  expect(contact.attributes).toMatchObject({ phase: 'Old', account_name: 'Lime', account_id: 'a1' });
  expect(contact.relatedAttributes).toEqual({ phase: 'Old', account_name: 'Lime', account_id: 'a1' });
  expect(contact.link).toMatchObject({ name: 'contacts', bean: account, isNew: true });

  const unlinked = createLinkedModel(app.data.createBean('Accounts'), 'contacts');
  expect([unlinked.module, unlinked.link]).toEqual(['Contacts', undefined]);
  expect(getRelationshipLink('Calls', 'Accounts')).toBe('accounts');
  expect(getRelationshipLink('Calls', 'Contacts')).toBeNull();
});

test('a call created from a contact belongs to the account of the contact', () => {
  const modules = app.metadata.getModules();
  Object.assign(modules.Contacts?.fields ?? {}, {
    calls: { name: 'calls', type: 'link', relationship: 'contact_calls' },
  });
  Object.assign(modules.Calls?.fields ?? {}, {
    contacts: { name: 'contacts', type: 'link', relationship: 'contact_calls' },
    contact_name: {
      name: 'contact_name',
      type: 'relate',
      link: 'contacts',
      rname: 'name',
      id_name: 'contact_id',
    },
    parent_name: {
      name: 'parent_name',
      type: 'parent',
      options: 'parents',
      type_name: 'parent_type',
      id_name: 'parent_id',
    },
  });
  const sides = { name: 'contact_calls', lhs_module: 'Contacts', rhs_module: 'Calls' };
  app.metadata.getRelationship = () => sides;
  app.lang.getAppListStrings = () => ({ Contacts: 'Contact' });
  Object.assign(app, {
    tarvo: { utils: { getRecordName: () => 'Mia' } },
    user: { getPreference: () => 'f l' },
  });
  app.data.declareModels();
  const values = { id: 'c1', first_name: 'Mia', last_name: 'Lang', account_id: 'a1', account_name: 'Lime' };
  const call = createLinkedModel(app.data.createBean('Contacts', values), 'calls');
  expect(call.attributes).toMatchObject({
    contact_id: 'c1',
    contact_name: 'Mia Lang',
    parent_type: 'Accounts',
    parent_id: 'a1',
    parent_name: 'Lime',
  });
  expect(call.relatedAttributes).toEqual({ contact_name: undefined, contact_id: 'c1' });
});
