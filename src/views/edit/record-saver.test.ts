/*
 * Lets two users change the same account on a test server and checks what RecordSaver makes of it.
 * The colleague writes straight to the server, while the user's side goes through a small form, an
 * UnsavedForm and a REST client whose network can lose answers. The form starts from what the
 * server returned, so a later write by the colleague makes it outdated, and the next save has to
 * notice that. The outcome shows in the stored record, the form's record and the calls of
 * showConfirm.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../../../server/test-client.ts';
import { RestClient } from '../../framework/api/rest-client';
import { type Fault, FaultyNetwork } from '../../framework/api/test-faulty-network';
import { createMemoryStore } from '../../framework/api/tokens';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { setUpApp } from '../../framework/records/test-app';
import { type RecordForm, RecordSaver } from './record-saver';
import { UnsavedForm } from './unsaved-form';

let server: TestServer;
let colleague: TestClient;
let network: FaultyNetwork;
const showConfirm = vi.fn();

beforeAll(async () => {
  server = await startServer();
  colleague = await server.signIn('teresa');
});
afterAll(() => server.close());

// The order matters: the account metadata has to be in place before declareModels builds the
// models, and the token has to be in the store that the new client gets. The colleague's session
// comes from beforeAll and is used again after the reset, while max signs in anew for every test.
beforeEach(async () => {
  setUpApp();
  await server.control.send('POST reset');
  const { body: metadata } = await colleague.send('GET metadata');
  Object.assign(app.metadata.getModules(), { Accounts: metadata.modules.Accounts });
  app.data.declareModels();
  const keyValueStore = createMemoryStore();
  keyValueStore.set('AuthAccessToken', (await server.signIn('max')).tokens.access_token);
  network = new FaultyNetwork();
  app.api = new RestClient({ http: network.http, keyValueStore, serverUrl: `${server.url}/rest/v11_20` });
  Object.assign(app, {
    dialogs: { showConfirm },
    componentRegistry: { getFieldClass: () => undefined },
    user: { getPreference: () => undefined },
  });
  showConfirm.mockReset();
});

/** A record on an edit screen, without the screen. */
class Form implements RecordForm {
  readonly record: TarvoBean;
  readonly context = new Context();
  leavesAside = () => false;
  readonly #unsaved: UnsavedForm;
  readonly #saver: RecordSaver;

  constructor(attributes?: Attributes) {
    this.record = app.data.createBean('Accounts', attributes);
    this.#unsaved = new UnsavedForm(this, this.record);
    // Without attributes, nothing is marked as stored, and the form stands for a new record.
    if (attributes) this.#unsaved.setStored();
    this.#saver = new RecordSaver(this, this.#unsaved);
  }

  getTypingFields(): string[] {
    return [];
  }

  endTyping(): void {}

  getField(): undefined {}

  awaitAgain(): void {}

  _getChangedFields(): string[] {
    return this.#unsaved.changedFields;
  }

  getModelSaveOptions(fields: string[]) {
    return { fields };
  }

  syncAlert(): void {}

  /** Returns true if the user's changes were saved. */
  async save(changes: Attributes = {}): Promise<boolean> {
    // A second call without changes sends what the form still counts as changed, for example '2'
    // after the user has insisted on it.
    this.record.set(changes);
    // The saver reports failure by rejecting. A lost answer and a closed question both give false
    // here, so the calls of showConfirm have to tell them apart.
    return this.#saver.save(this._getChangedFields()).then(
      () => true,
      () => false,
    );
  }
}

// An `answer` of undefined means that no question may come up, and `saves` has the result of each
// attempt. Insisting takes two: the account starts with '1', the colleague stores '3' and the user
// wants '2'. The first save puts '2' on top of the colleague's version but ends with false so that
// the user can see the result, and the second one sends it.
test.each<
  [
    what: string,
    theirs: Attributes,
    answer: boolean | undefined,
    saves: boolean[],
    phone: string,
    website: string,
  ]
>([
  ['another field', { website: 'new.example' }, undefined, [true], '2', 'new.example'],
  ['the same field to the same value', { phone_office: '2' }, undefined, [true], '2', 'old.example'],
  ['the same field, and the user insists', { phone_office: '3' }, true, [false, true], '2', 'old.example'],
  ['the same field, and the user gives in', { phone_office: '3' }, false, [false], '3', 'old.example'],
])('saves after a colleague has changed %s', async (_what, theirs, answer, saves, phone, website) => {
  const before = { phone_office: '1', website: 'old.example' };
  const { body } = await colleague.send('PUT Accounts/account-1', { body: before });
  const form = new Form({ ...body, _last_viewed_date: 'now' });
  await colleague.send('PUT Accounts/account-1', { body: theirs });
  showConfirm.mockResolvedValue(answer);
  const results = [await form.save({ phone_office: '2' })];
  if (saves.length > 1) results.push(await form.save());
  expect(results).toEqual(saves);
  expect(showConfirm).toHaveBeenCalledTimes(answer === undefined ? 0 : 1);
  const stored = await colleague.send('GET Accounts/account-1');
  expect(stored.body).toMatchObject({ phone_office: phone, website });
  expect(form.record.attributes).toMatchObject({ phone_office: phone, website });
  // The server leaves this field out of its responses, and no one has changed it.
  expect(form._getChangedFields()).not.toContain('_last_viewed_date');
});

test('keeps the addresses of both the user and a colleague without a question', async () => {
  const [first, own, theirs] = ['a@x.example', 'b@x.example', 'c@x.example'].map((email_address) => ({
    email_address,
  }));
  const { body } = await colleague.send('PUT Accounts/account-1', { body: { email: [first] } });
  const form = new Form(body);
  await colleague.send('PUT Accounts/account-1', { body: { email: [first, theirs] } });
  expect(await form.save({ email: [...body.email, own] })).toBe(true);
  expect(showConfirm).not.toHaveBeenCalled();
  const stored = await colleague.send('GET Accounts/account-1');
  // The match on an array also compares its length, so an address that was stored twice would fail
  // here.
  expect(stored.body.email).toMatchObject([first, own, theirs]);
});

test('keeps the changes when the question is closed without an answer, and asks again', async () => {
  const { body } = await colleague.send('GET Accounts/account-1');
  const form = new Form(body);
  await colleague.send('PUT Accounts/account-1', { body: { phone_office: '3' } });
  showConfirm.mockImplementation(async (_question, { callback }) => callback(0));
  expect(await form.save({ phone_office: '2' })).toBe(false);
  expect(form.record.get('phone_office')).toBe('2');
  // Closing the question has neither merged nor given up anything, so this save meets the same
  // conflict.
  expect(await form.save()).toBe(false);
  expect(showConfirm).toHaveBeenCalledTimes(2);
});

test.each<[what: string, isNew: boolean, later: Attributes, fault: Fault]>([
  ['change', false, {}, 'answer lost'],
  ['change that the user has edited further', false, { phone_office: '3' }, 'answer spoilt'],
  ['new record', true, {}, 'answer spoilt'],
  ['new record that the user has edited further', true, { phone_office: '3' }, 'answer lost'],
])('saves again without harm after the response to a %s was lost', async (_what, isNew, later, fault) => {
  const { body } = await colleague.send('GET Accounts/account-1');
  const form = new Form(isNew ? undefined : body);
  const changes = { name: 'Quiet Harbour', phone_office: '2' };
  network.failWrite(fault);
  expect(await form.save(changes)).toBe(false);
  expect(await form.save(later)).toBe(true);
  expect(showConfirm).not.toHaveBeenCalled();
  const query = { filter: [{ name: 'Quiet Harbour' }] };
  const { body: found } = await colleague.send('GET Accounts', { query });
  // One expected record in the list means that the repeated save of a new record may not have
  // created a second one. The later values win: in the second case '2' is sent first, and '3' has
  // to be stored in the end.
  expect(found.records).toMatchObject([{ id: form.record.id, ...changes, ...later }]);
});
