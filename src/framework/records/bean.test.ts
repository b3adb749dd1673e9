/*
 * Exercises the record class against a stubbed server: a test starts a request, inspects the
 * latest one, then answers or fails it by hand, so the record's state can be checked before and
 * after the answer. Most tests build an "Accounts" record and follow how its current values, its
 * last synced values and the pending link changes of its "people" field move apart and come
 * together again. The request list is shared, so the checks on its length rely on the setup that
 * runs before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { MixedBeanCollection } from './mixed-bean-collection';
import { lastRequest, requests, setUpApp } from './test-app';

beforeEach(setUpApp);

/**
 * The id matters: a record that has one isn't new, so creating it from these values fills in no
 * defaults.
 */
const stored = { id: 'a1', name: 'Lime', status: 'Old', date_modified: 'monday' };

function getPeople(record = app.data.createBean('Accounts', stored)): MixedBeanCollection {
  const people = record.get('people');
  if (!(people instanceof MixedBeanCollection)) throw new Error('The field holds no collection.');
  return people;
}

test('a new record keeps the values that it is created with, and other fields get their default', () => {
  const record = app.data.createBean('Accounts', { name: 'Lime', employees: 5 });
  expect(record.attributes).toEqual({ name: 'Lime', employees: 5, status: 'New' });
  // The synced values lack "status" because they are recorded before the defaults are filled in.
  // If that order changed, a default would look like a value that the server already has.
  expect(record.getSynced()).toEqual({ name: 'Lime', employees: 5 });
  expect(record.syncLabels).toBeNull();
  expect(app.data.createBean('Accounts', { id: 'a1' }).attributes).toEqual({ id: 'a1' });
});

test('a screen can change the field definitions of a single record', () => {
  // On the prototype, "fields" returns the module's shared definitions without copying them.
  expect(app.data.getBeanClass('Accounts').prototype.fields.name?.required).toBe(true);
  const [record, other] = [app.data.createBean('Accounts'), app.data.createBean('Accounts')];
  // Reading "fields" on a record makes its own deep copy, which later lookups prefer. The other
  // record has no copy yet and still reads the module's definitions, so its "name" stays required.
  Object.assign(record.fields.name ?? {}, { required: false });
  expect(record.getFieldDefinition('name')?.required).toBe(false);
  expect(other.getFieldDefinition('name')?.required).toBe(true);
});

// The stored value is both the record's starting value and the reference that it is compared with.
// For example, NaN against null is no change in "rating", which counts as calculated, but is one
// in "employees". In the last row the reference is undefined, so even an empty text differs.
test.each<[what: string, field: string, stored: unknown, chosen: unknown, isChanged: boolean]>([
  ['a number that returns as text', 'employees', 588000, '588000.000000', false],
  ['a number that was converted there and back', 'employees', 3520, '3520.000001', false],
  ['another number', 'employees', 5, '5.01', true],
  ['an emptied number', 'employees', 0, '', true],
  ['a text instead of a number', 'employees', null, Number.NaN, true],
  ['a total that only the server can calculate', 'rating', null, Number.NaN, false],
  ['a text that only looks like the same number', 'name', '007', '7', true],
  ['an emptied text that was empty', 'name', null, '', false],
  [
    'an address that was removed and added again',
    'email',
    [{ id: 'e1', email_address: 'a@x' }, { email_address: 'b@x' }],
    [{ email_address: 'b@x' }, { email_address: 'a@x' }],
    false,
  ],
  [
    'another primary address',
    'email',
    [{ email_address: 'a@x' }],
    [{ email_address: 'a@x', opt_out: true }],
    true,
  ],
  [
    'a tag from the control, which adds members',
    'tag',
    [{ id: 't1', name: 'VIP' }],
    [{ id: 't1', name: 'VIP', tags__name_lower: 'vip' }],
    false,
  ],
  ['a value that the server has not sent', 'name', undefined, '', true],
])('a value that the user has chosen back is no change: %s', (_what, field, before, chosen, isChanged) => {
  const record = app.data.createBean('Accounts', { id: 'a1', [field]: before }).set(field, chosen);
  // The diff holds the reference's values, not the new ones, so only its keys tell what changed.
  // The id is equal on both sides and drops out.
  expect(Object.keys(record.getChangeDiff({ id: 'a1', [field]: before }))).toEqual(isChanged ? [field] : []);
});

test('a box that the user clears without knowing how it was is a change', () => {
  const inPart = { id: 'a1', date_modified: 'monday', _is_whole: 0, on_hold: null };
  const record = app.data.createBean('Accounts', inPart);
  // Untouched, the box is null on both sides and so is equal. Only a real false against an unknown
  // value counts as a change.
  expect(record.getChangeDiff(inPart)).toEqual({});
  record.set('on_hold', true).set('on_hold', false);
  expect(record.getChangeDiff(inPart)).toEqual({ on_hold: null });
});

test('creating sends the named fields that the user may change, and updating sends the changed ones', () => {
  const record = app.data.createBean('Accounts', { name: 'Lime', assigned_user_id: 'u1', rating: 3 });
  const success = vi.fn();
  record.save(null, { fields: ['name', 'assigned_user_id', 'rating'], success });
  expect(lastRequest()).toMatchObject({ line: 'create Accounts', body: { name: 'Lime' } });
  lastRequest().answer(stored);
  expect(success).toHaveBeenCalledWith(record, expect.objectContaining(stored), expect.anything());
  // The id from the answer makes the record an existing one, which is why the next save is an
  // update instead of a create.
  expect(record.id).toBe('a1');

  const baseline = record.getSnapshot();
  record.set({ name: 'Lemon', date_modified: 'today' });
  // Gives the old name, "Lime", since a diff returns what the baseline had. The date differs as
  // well, but is skipped by name.
  expect(record.getChangeDiff(baseline, ['date_modified'])).toEqual({ name: 'Lime' });
  record.save(null, { fields: ['name'] });
  expect(lastRequest()).toMatchObject({
    line: 'update Accounts/a1',
    body: { id: 'a1', name: 'Lemon' },
    options: { headers: { 'X-TIMESTAMP': 'today' } },
  });
});

test('does not send fields that the server computes', async () => {
  const record = app.data.createBean('Accounts', stored);
  // Filtering leaves no field to send, so the save reports success at once, without an answer, and
  // returns no request.
  expect(await record.saveAsync(null, { fields: ['rating'] })).toBeUndefined();
  expect(requests).toHaveLength(0);
});

test('what is sent depends on the values to save, not on those that the record had', async () => {
  const score = { name: 'score', type: 'int', calculated: true };
  Object.assign(app.metadata.getModule('Accounts', 'fields') ?? {}, { score });
  const record = app.data.createBean('Accounts', stored);
  // Without "wait", the new value is set before the fields are filtered, so 77 is already in the
  // record when the save decides whether "score" is sent.
  record.save({ score: 77 }, { fields: ['score'] });
  expect(lastRequest()).toMatchObject({ line: 'update Accounts/a1', body: { id: 'a1', score: 77 } });
  const options = { fields: ['name'], fieldsToValidate: ['name'] };
  // The empty name is set first and then fails the required rule, so nothing is sent and the count
  // stays at the one request from the score.
  await expect(record.saveAsync({ name: '' }, options)).rejects.toMatchObject({ name: 'AbortError' });
  expect(requests).toHaveLength(1);
});

test('when another user has changed the record, the caller gets the server’s version and the record keeps its own', async () => {
  const record = app.data.createBean('Accounts', stored);
  const saved = record.saveAsync({ name: 'Lemon' }, { fields: ['name'] });
  const payload = { record: { ...stored, name: 'Lime Ltd', date_modified: 'tuesday' } };
  lastRequest().fail(409, payload);
  await expect(saved).rejects.toMatchObject({ status: 409, payload });
  expect(record.get('name')).toBe('Lemon');

  // The failed save left the synced values alone, so they still hold "Lime" to go back to.
  record.revertAttributes();
  expect(record.get('name')).toBe('Lime');
});

test('a new load aborts the running one, whose late answer is ignored', async () => {
  const record = app.data.createBean('Accounts', { id: 'a1' });
  const first = record.fetchAsync({ view: 'detail', fields: ['name'] });
  expect(lastRequest()).toMatchObject({
    line: 'read Accounts/a1',
    params: { view: 'detail', fields: 'name' },
  });
  const second = record.fetchAsync();
  await expect(first).rejects.toMatchObject({ name: 'AbortError' });
  // Answers the first request after it was aborted. Its name must not reach the record.
  requests[0]?.answer({ name: 'Late' });
  lastRequest().answer(stored);
  expect(await second).toMatchObject(stored);
  expect(record.get('name')).toBe('Lime');
  expect(app.error.handleHttpError).not.toHaveBeenCalled();
});

test('added and removed links are sent in one save, and are then no longer pending', () => {
  const record = app.data.createBean('Accounts');
  const people = getPeople(record);
  const onChange = vi.fn();
  record.on('change:people', onChange);
  record.fetch();
  lastRequest().answer({
    ...stored,
    people: { records: [{ id: 'c1', _module: 'Contacts', _link: 'contacts' }], next_offset: { contacts: 1 } },
  });
  expect(people.pluck('id')).toEqual(['c1']);
  expect(people.offset).toEqual({ contacts: 1 });
  // For a collection field this asks for unsaved link changes, so records that were just loaded
  // don't count.
  expect(record.hasChanged('people')).toBe(false);

  people.remove('c1');
  people.add([
    { id: 'c2', _module: 'Contacts', _link: 'contacts', role: 'Buyer' },
    { name: 'Ask', _module: 'Calls', _link: 'calls' },
  ]);
  const undone = people.add({ id: 'c3', _module: 'Contacts', _link: 'contacts' });
  // Removing a record whose link was still unsaved cancels the addition: "c3" appears under
  // neither "add" nor "delete" below.
  people.remove(undone);
  expect(onChange).toHaveBeenCalled();
  expect(record.changedAttributes(record.getSynced())).toHaveProperty('people');

  record.save(null, { fields: ['people'] });
  // The field itself is not sent; its changes are grouped by link. "c2" has an id and is added
  // with its extra "role" value, the call without an id is created, and "c1" is deleted.
  expect(lastRequest().body).toEqual({
    id: 'a1',
    contacts: { create: [], add: [{ id: 'c2', role: 'Buyer' }], delete: ['c1'] },
    calls: { create: [expect.objectContaining({ name: 'Ask' })], add: [], delete: [] },
  });
  // An uploaded file doesn't affect the pending link changes.
  record.trigger('sync', record, {}, { fileFieldName: 'logo' });
  expect(people.hasDelta()).toBe(true);
  lastRequest().answer(stored);
  // This answer belongs to a save, so its sync event carries a method other than "read", and that
  // clears the pending changes.
  expect(people.hasDelta()).toBe(false);
});

test('reverting restores the related records too, and leaves no changes to save', () => {
  const record = app.data.createBean('Accounts');
  record.fetch();
  lastRequest().answer({
    ...stored,
    people: { records: [{ id: 'c1', _module: 'Contacts', _link: 'contacts' }] },
  });
  record.set({ name: 'Lemon', note: 'mine' });
  getPeople(record).remove('c1');
  record.revertAttributes();
  expect(getPeople(record).pluck('id')).toEqual(['c1']);
  expect(record.changedAttributes(record.getSynced())).toBe(false);
  // Reverting walks the synced values only. "note" was set after the load and isn't among them, so
  // it stays.
  expect(record.get('note')).toBe('mine');
});

test('reports which access rights of the record an answer has changed', () => {
  const record = app.data.createBean('Accounts', { ...stored, _acl: { fields: { name: { write: 'no' } } } });
  const events: unknown[] = [];
  record.on('all', (name: string, detail) => name.startsWith('acl:') && events.push([name, detail]));
  record.fetch();
  lastRequest().answer({ _acl: { fields: { status: { read: 'no' }, name: { write: 'no' } } } });
  // "name" had the same restriction before, so only "status" is reported: first its own event
  // without details, then the summary.
  expect(events).toEqual([
    ['acl:change:status', undefined],
    ['acl:change', { status: true }],
  ]);
  record.fetch();
  lastRequest().answer(stored);
  // An answer without access rights leaves the known ones in place, so old and new are equal and
  // no event follows.
  expect(events).toHaveLength(2);
});

test('marking a favorite uses its own request', () => {
  const record = app.data.createBean('Accounts', stored);
  record.favorite(true);
  expect(lastRequest().line).toBe('favorite Accounts/a1');
  expect(record.isFavorite()).toBe(true);
  // Without an argument the flag is false, so this call stops following.
  record.follow();
  expect(lastRequest().line).toBe('unfollow Accounts/a1');
});

test.each([true, '0a1b-2c3d'])('the answer %j to a mark adds no value to the record', (answer) => {
  const record = app.data.createBean('Accounts', stored);
  record.follow(true);
  lastRequest().answer(answer);
  // The mark is set before the request is answered. An answer that isn't an object of values must
  // leave the record as it is.
  expect(record.attributes).toEqual({ ...stored, following: true });
});

test('a deleted record is removed from all lists', () => {
  const list = app.data.createBeanCollection('Accounts', [stored]);
  const record = list.at(0);
  record?.destroy({ wait: true });
  expect(lastRequest().line).toBe('delete Accounts/a1');
  // With "wait", the record stays in the list until the server confirms the deletion.
  expect(list.length).toBe(1);
  lastRequest().answer({ id: 'a1' });
  expect(list.length).toBe(0);
});
