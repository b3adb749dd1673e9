/*
 * Runs the data manager against requests that are held back until a test answers or fails them. A
 * test creates records through app.data, starts a load, save or deletion, and takes the request
 * that was just sent from lastRequest. It then checks the path, body or parameters, or answers the
 * request and checks what became of the records, events and callbacks. Since lastRequest gives the
 * newest request, a test with several in progress must keep each one before it starts the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { TarvoBean } from './tarvo-bean';
import { lastRequest, setUpApp } from './test-app';

beforeEach(setUpApp);

test('replaces the classes of all modules when the base class changes', () => {
  const present = app.data.createBean('Accounts');
  class StoredBean extends TarvoBean {}
  app.data.beanModel = StoredBean;
  // Declaring alone isn't enough, because declareModels only updates the field definitions of a
  // module that already has a class. The reset empties both maps, so that the new classes extend
  // StoredBean.
  app.data.reset();
  app.data.declareModels();
  expect(app.data.createBean('Accounts')).toBeInstanceOf(StoredBean);
  // A collection class keeps the record class it was declared with, so this also shows that
  // collections were declared again.
  expect(app.data.createBeanCollection('Accounts', [{ id: 'a1' }]).at(0)).toBeInstanceOf(StoredBean);
  expect(present).not.toBeInstanceOf(StoredBean);
});

test('new metadata updates the existing classes', () => {
  const fields = { name: { name: 'name', default: 'Unnamed' } };
  const BeanClass = app.data.getBeanClass('Accounts');
  // Accounts already has a class, so this only replaces moduleFields on its prototype. The class
  // stays the same object, and the default of the new definition fills in the name.
  app.data.declareModels({ Accounts: { fields } });
  expect(app.data.getBeanClass('Accounts')).toBe(BeanClass);
  expect(app.data.createBean('Accounts').attributes).toEqual({ name: 'Unnamed' });
});

test('finds the modules that a link connects, and how many records each end can have', () => {
  const { data } = app;
  expect(data.getRelatedModule('Accounts', 'contacts')).toBe('Contacts');
  expect(data.getRelatedModule('Calls', 'accounts')).toBe('Accounts');
  expect(data.getRelatedModule('Accounts', 'unknown')).toBe(false);
  expect([data.canHaveMany('Accounts', 'calls'), data.canHaveMany('Calls', 'accounts')]).toEqual([
    true,
    false,
  ]);
  expect(data.getOppositeLink('Accounts', 'contacts')).toBe('accounts');
  // Both ends of this relationship are in Accounts, so the module can't tell them apart. The
  // opposite of "branches" has to be the other link with the same relationship, not the link
  // itself.
  for (const name of ['branches', 'head_office']) {
    const link = { name, type: 'link', module: 'Accounts', relationship: 'account_branches' };
    Object.assign(app.metadata.getModules().Accounts?.fields ?? {}, { [name]: link });
  }
  expect(data.getOppositeLink('Accounts', 'branches')).toBe('head_office');
  expect(data.getRelateFields('Accounts', 'contacts').map((field) => field.name)).toEqual(['account_name']);
  expect(data.getRelationFields('Contacts', 'accounts')).toEqual(['role']);
});

test("finds the fields for a relationship's own values, such as a contact's role", () => {
  const { Accounts, Contacts } = app.metadata.getModules();
  // The link lists contact_role, and role_info on the contact's side maps it to the field
  // account_role, which is the expected name. The mapped id isn't listed in rel_fields, and
  // account_role_id is missing from the result.
  Object.assign(Accounts?.fields?.contacts ?? {}, { rel_fields: { contact_role: { type: 'enum' } } });
  Object.assign(Contacts?.fields ?? {}, {
    role_info: {
      name: 'role_info',
      link: 'accounts',
      link_type: 'relationship_info',
      relationship_fields: { id: 'account_role_id', contact_role: 'account_role' },
    },
  });
  expect(app.data.getRelationshipFields('Accounts', 'contacts')).toEqual(['account_role']);
});

test('a related record is saved and unlinked through its link, and the answer also updates the parent', () => {
  const account = app.data.createBean('Accounts', { id: 'a1', name: 'Lime', status: 'Old' });
  // Leaves an unsaved change on the parent, which the answers to the contact's requests must not
  // overwrite.
  account.set({ name: 'Lemon' });
  const contact = app.data.createRelatedBean(account, null, 'contacts', { name: 'Mia' });
  contact.save(null, { fields: ['name'], relate: true });
  expect(lastRequest()).toMatchObject({ line: 'create Accounts/a1/link/contacts', body: { name: 'Mia' } });
  lastRequest().answer({
    record: { id: 'a1', name: 'Lime', status: 'Customer' },
    related_record: { id: 'c1', name: 'Mia' },
  });
  expect(contact.id).toBe('c1');
  // The answer says "Lime", but the unsaved "Lemon" stays. The status has no unsaved change, so it
  // goes from "Old" to "Customer".
  expect(account.attributes).toMatchObject({ name: 'Lemon', status: 'Customer' });

  contact.destroy({ relate: true, wait: true });
  expect(lastRequest().line).toBe('delete Accounts/a1/link/contacts/c1');
  lastRequest().answer({ record: { id: 'a1' }, related_record: { id: 'c1', name: 'Mia B.' } });
  expect([contact.get('name'), contact.link]).toEqual(['Mia B.', undefined]);
  // The server's values are kept apart from the unsaved name, so this is "Lime". The second answer
  // held only the parent's id, and the values it left out remain.
  expect(account.getSynced()).toEqual({ id: 'a1', name: 'Lime', status: 'Customer' });

  const stored = app.data.createRelatedBean(account, 'c2', 'contacts');
  // The record has an id, but createRelatedBean marks its link as new. Saving therefore creates
  // the link, with the id at the end of the path, instead of updating the contact.
  stored.save(null, { relate: true });
  expect(lastRequest().line).toBe('create Accounts/a1/link/contacts/c2');
});

test.each(['', null, ['']])('sends %j as each type of field expects it', (value) => {
  const types = ['bool', 'multienum', 'enum', 'text', 'int', 'date'];
  const fields = Object.fromEntries(types.map((type) => [type, { name: type, type }]));
  // The values are completed by field definition, and getEditableFields sends a value unchanged if
  // its field has none. Each field is named after its type, so the expected body reads as a table
  // from type to value.
  app.data.declareModels({ Cases: { fields } });
  const values = Object.fromEntries(types.map((type) => [type, value]));
  app.data.createBean('Cases', { id: 'c1', ...values }).save(null, { fields: types });
  const unset = { enum: '', text: '', int: '', date: '' };
  expect(lastRequest().body).toEqual({ id: 'c1', bool: false, multienum: [], ...unset });
});

test('calls back as complete when a request can’t be sent', () => {
  const complete = vi.fn();
  // The parent has no id, so there is no path to its contacts. The second collection lacks a
  // module instead.
  const orphan = app.data.createRelatedCollection(app.data.createBean('Accounts'), 'contacts');
  expect(orphan.fetch({ complete })).toBe(false);
  expect(app.data.createBeanCollection().fetch({ complete })).toBe(false);
  // Without a request there is no answer to trigger the callback, so sync calls it itself before
  // it returns false. A caller that waits for completion would otherwise wait forever.
  expect(complete).toHaveBeenCalledTimes(2);
  expect(app.logger.error).toHaveBeenCalledWith('Unable to sync model with no module');
});

test('some modules request additional or different data', () => {
  app.data.declareModels({ Emails: { fields: {} } });
  const call = app.data.createBean('Calls', { id: 'c1' });
  call.fetch({ fields: ['name'] });
  expect(lastRequest().params?.fields).toMatch(/^name,repeat_type,.*,repeat_until$/);
  const email = app.data.createBean('Emails', { state: 'Archived' });
  email.save();
  expect(lastRequest().params).toEqual({ view: 'create', erased_fields: 1 });
  // The first save is still unanswered, so the email has no id yet. The state passed to this save
  // already counts when its parameters are derived, which changes the view.
  email.save({ state: 'Draft' });
  expect(lastRequest().params?.view).toBe('compose-email');
});

test('fires events for each stage of a request, and reports a failure before calling the caller back', () => {
  const heard: string[] = [];
  // Listens on the app's hub instead of the data manager, so the test also depends on the events
  // being forwarded.
  app.events.on('data:sync:start', (method, target) => heard.push(`${method} ${target}`));
  app.events.on('data:sync:error', () => heard.push('error'));
  app.events.on('data:sync:complete', () => heard.push('complete'));
  vi.mocked(app.error.handleHttpError).mockImplementation(() => heard.push('reported'));
  app.data.createBean('Calls', { id: 'c1' }).fetch({ error: () => heard.push('told') });
  lastRequest().fail(500);
  expect(heard).toEqual(['read bean:Calls/c1', 'reported', 'error', 'told', 'complete']);
});

test('a listener that fails keeps no record from being loaded', () => {
  // Errors from listeners on records and collections are thrown again from a timer. Fake timers
  // hold them back until the end of the test, where they are expected.
  vi.useFakeTimers();
  const fail = () => {
    throw new Error('faulty');
  };
  const events = ['data:sync:start', 'data:sync:success', 'data:sync:complete'];
  for (const name of events) app.data.on(name, fail);
  const account = app.data.createBean('Accounts', { id: 'a1' });
  const accounts = app.data.createBeanCollection('Accounts', [account]);
  for (const source of [account, accounts]) source.once('data:sync:start change:name', fail);
  const heard: unknown[] = [];
  accounts.on('change:name change:phone', (_account, value) => heard.push(value));
  account.fetch({ complete: () => heard.push('complete') });
  lastRequest().answer({ id: 'a1', name: 'Quay', phone: '12' });
  account.set({ name: 'Pier' });
  // The collection hears both changes although listeners for the name failed, and "Pier" shows
  // that changes made after the failures still trigger events.
  expect(heard).toEqual(['Quay', '12', 'complete', 'Pier']);
  // Only the three listeners on the data manager are logged. Those on the record and the
  // collection take the way through the timer.
  expect(app.logger.error).toHaveBeenCalledTimes(events.length);
  // The app's own screens listen to records, too, so these errors are reported like any other.
  expect(() => vi.runAllTimers()).toThrow('faulty');
  vi.useRealTimers();
});

test('a record triggers several events at once, also for those who listen to its list', () => {
  const account = app.data.createBean('Accounts', { id: 'a1' });
  const accounts = app.data.createBeanCollection('Accounts', [account]);
  const heard: string[] = [];
  account.on('change:name', () => heard.push('name'));
  accounts.on('change:phone', () => heard.push('phone'));
  // One string names both events, separated by a space. The collection's listener hears only the
  // second, so each name must be passed on separately.
  account.trigger('change:name change:phone', account);
  expect(heard).toEqual(['name', 'phone']);
});

test('extensions can replace what a successful request does', async () => {
  const success = vi.fn();
  // Taken out before it's replaced, because the new function calls it and would otherwise call
  // itself.
  const { getSyncSuccessCallback } = app.data;
  app.data.getSyncSuccessCallback = (method, target, options) => {
    const update = getSyncSuccessCallback(method, target, options);
    return (_answer, request) => update({ id: 'a1', name: 'Quay' }, request);
  };
  const account = app.data.createBean('Accounts', { id: 'a1' });
  account.fetch({ success });
  await lastRequest().answer({ id: 'a1', name: 'Bakery' });
  expect(account.get('name')).toBe('Quay');
  expect(success).toHaveBeenCalledOnce();
});

test('reads that started before a change don’t restore old data, but later changes of other users are applied', () => {
  const [shown, saved] = [1, 2].map(() => app.data.createBean('Accounts', { id: 'a1', name: 'Lime' }));
  const list = app.data.createBeanCollection('Accounts');
  const later = app.data.createBean('Accounts', { id: 'a1' });
  // Returns the request that the call has just sent, so that the answers can arrive in a different
  // order than the requests started.
  const start = (read: () => unknown) => {
    read();
    return lastRequest();
  };
  // These two reads and the next one start before the save and the deletion, but are answered
  // after them.
  const reads = [shown, list].map((target) => start(() => target?.fetch()));
  const laterRead = start(() => later.fetch());
  start(() => saved?.save({ name: 'Lemon' }, { fields: ['name'] })).answer({
    id: 'a1',
    name: 'Lemon',
    status: 'New',
    date_modified: '2026-01-02',
  });
  start(() => app.data.createBean('Accounts', { id: 'a3' }).destroy()).answer({ id: 'a3' });
  const old = { id: 'a1', name: 'Lime', date_modified: '2026-01-01' };
  reads[0]?.answer(old);
  reads[1]?.answer({ records: [old, { id: 'a2', name: 'Fig' }, { id: 'a3' }], next_offset: -1 });
  // This read is just as old as the others, but its answer is dated January 3, after the save on
  // January 2. It holds a newer change, so "Melon" is applied.
  laterRead.answer({ id: 'a1', name: 'Melon', date_modified: '2026-01-03' });
  // The shown record takes the saved name and date instead of those in its older answer. The
  // save's status isn't added, as the read's answer has no such field. The list also leaves out
  // a3, which was deleted in the meantime.
  expect([shown?.attributes, list.pluck('name'), later.get('name')]).toEqual([
    { id: 'a1', name: 'Lemon', date_modified: '2026-01-02', _is_whole: 1 },
    ['Lemon', 'Fig'],
    'Melon',
  ]);
  // A read that starts after the save is applied as it is, even with an older date. Saved values
  // only take precedence over reads that were in progress at the time.
  shown?.fetch();
  lastRequest().answer(old);
  expect(shown?.get('name')).toBe('Lime');
});

test('a record that was deleted during a read is missing from the fields of the answer', () => {
  const account = app.data.createBean('Accounts', { id: 'a1' });
  account.fetch();
  // Kept now, because the deletion below sends a newer request, which is answered first.
  const read = lastRequest();
  app.data.createBean('Contacts', { id: 'c1' }).destroy();
  lastRequest().answer({ id: 'c1' });
  const records = ['c1', 'c2'].map((id) => ({ id, _module: 'Contacts', _link: 'contacts' }));
  read.answer({ id: 'a1', people: { records } });
  expect(account.getRecords('people')?.pluck('id')).toEqual(['c2']);
});
