import { beforeEach, expect, test, vi } from 'vitest';
import { SyncAlertManager } from '../../app/errors/sync-alert-manager';
import { SyncableViewsManager } from '../../app/errors/syncable-views-manager';
import { registerFields } from '../../fields/field-registrations';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { lastRequest, requests, type SentRequest } from '../../framework/records/test-app';
import { read, setUpScreens } from '../../ui/layout/test-screens';
import { registerTemplates } from '../../ui/template-inventory';
import { duplicateRecord } from '../actions/dynamic-forms';
import { Drafts } from './drafts';
import { EditView } from './edit-view';
import { TasksEditView } from './tasks-edit-view';

const FIELDS: ViewField[] = [
  { name: 'name', type: 'text' },
  { name: 'status', type: 'text' },
  { name: 'employees', type: 'text' },
];

const showConfirm = vi.fn();

function setFields(fields: ViewField[]): void {
  const views = { edit: { meta: { panels: [{ fields }] } } };
  Object.assign(app.metadata.getModules().Accounts ?? {}, { views });
}

beforeEach(() => {
  setUpScreens();
  registerFields();
  registerTemplates(app.template);
  app.componentRegistry.registerComponent({ cmp: EditView, baseType: 'edit' });
  setFields(FIELDS);
  Object.assign(app.metadata, {
    getViewFields: () => Object.fromEntries(FIELDS.map((field) => [field.name, field])),
  });
  Object.assign(app.user, { get: () => 'u1' });
  Object.assign(app.error, { getErrorString: (rule: string) => rule });
  showConfirm.mockReset();
  Object.assign(app, {
    dialogs: { showConfirm },
    drafts: new Drafts(),
    network: { type: 'wifi' },
    syncAlertManager: new SyncAlertManager(),
    syncableViewsManager: new SyncableViewsManager(),
  });
});

function getForm(): EditView {
  const view = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (!(view instanceof EditView)) throw new Error('There is no form.');
  return view;
}

const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

const STORED = { id: 'a1', name: 'Bakery', status: 'New', employees: 5, date_modified: '2026-01-01' };

function openStored(values: Attributes = {}): EditView {
  app.controller.navigate('Accounts/a1/edit');
  lastRequest().answer({ ...STORED, ...values });
  return getForm();
}

const getInput = (name: string) => document.querySelector<HTMLInputElement>(`[name="${name}"]`);

/** Types as a user does, who hasn't left the input yet. */
function type(name: string, text: string): void {
  const input = getInput(name);
  input?.focus();
  input?.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }));
  document.execCommand('selectAll');
  document.execCommand('insertText', false, text);
}

test('a value that is on its way can be changed when it is there, a known one at once', () => {
  const getOpenFields = () => FIELDS.filter(({ name = '' }) => !getInput(name)?.closest('[inert]'));
  app.controller.navigate('Accounts/a1/edit', { data: { defaultFieldsValues: { name: 'Bakery' } } });
  expect(getOpenFields()).toEqual([{ name: 'name', type: 'text' }]);
  type('name', 'Mill');
  lastRequest().answer(STORED);
  expect(getOpenFields()).toEqual(FIELDS);
  expect(getInput('name')?.value).toBe('Mill');
});

test('news of the record leave alone what the user has entered, and what is being typed', async () => {
  const view = openStored();
  type('name', 'Mill');
  type('status', 'Old');
  view.loadData({ forceFetch: true });
  lastRequest().answer({ ...STORED, name: 'Forge', status: 'Gone', employees: 7 });
  expect(['name', 'status', 'employees'].map((name) => getInput(name)?.value)).toEqual(['Mill', 'Old', '7']);
  view.save();
  await vi.waitFor(() => expect(lastRequest().body).toEqual({ id: 'a1', name: 'Mill', status: 'Old' }));
});

test.each<[what: string, modified: string, answer: boolean | undefined, name: string]>([
  ['more of the same version', '2026-01-01T00:00:00Z', undefined, 'Mill'],
  ['another version, and the user insists', '2026-01-02', true, 'Mill'],
  ['another version, and the user gives in', '2026-01-02', false, 'Forge'],
])('the device stores %s', async (_what, date_modified, answer, name) => {
  const view = openStored();
  type('name', 'Mill');
  if (answer !== undefined) showConfirm.mockResolvedValueOnce(answer);
  requests.length = 0;
  const change = { module: 'Accounts', id: 'a1', action: 'update', date_modified } as const;
  app.events.trigger('offline:data:updated', change);
  await vi.waitFor(() => expect(lastRequest().params).toMatchObject({ skipServerSync: true }));
  lastRequest().answer({ ...STORED, name: 'Forge', employees: 7 });
  expect([getInput('name')?.value, getInput('employees')?.value]).toEqual([name, '7']);
  expect(view.getFieldsToSave()).toEqual(name === 'Mill' ? ['name'] : []);
});

test('a proposed value is set after each read, until the user decides otherwise', async () => {
  app.controller.navigate('Accounts/a1/edit', { data: { updateFields: { status: 'Proposed' } } });
  lastRequest().answer(STORED);
  const view = getForm();
  expect(getInput('status')?.value).toBe('Proposed');
  type('status', 'Own');
  const saving = view.save();
  await vi.waitFor(() => expect(lastRequest().body).toEqual({ id: 'a1', status: 'Own' }));
  lastRequest().fail(500);
  expect(await saving).toMatchObject({ result: 'error', error: { status: 500 } });
  view.loadData({ forceFetch: true });
  lastRequest().answer(STORED);
  expect(getInput('status')?.value).toBe('Own');
});

test('only the user gives up what was entered', async () => {
  app.controller.navigate('Accounts');
  openStored();
  app.controller.goUp();
  expect(read()).toContain('list');

  openStored();
  type('name', 'Mill');
  showConfirm.mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  app.controller.goUp();
  app.controller.goBack();
  await nextTurn();
  expect([showConfirm.mock.calls.length, getInput('name')?.value]).toEqual([1, 'Mill']);
  app.controller.goBack();
  await nextTurn();
  expect([showConfirm.mock.calls.length, read()]).toEqual([2, expect.stringContaining('list')]);
  openStored();
  expect(getInput('name')?.value).toBe('Bakery');
});

test.each<[what: string, line: string, begin: (view: EditView) => unknown]>([
  ['save', 'update Accounts/a1', (view) => view.save()],
  ['deletion', 'delete Accounts/a1', (view) => view.deleteRecord()],
])('nobody leaves before a %s has ended', async (_what, line, begin) => {
  app.controller.navigate('Accounts');
  const view = openStored();
  type('name', 'Mill');
  begin(view);
  await vi.waitFor(() => expect(lastRequest().line).toBe(line));
  app.controller.handleBackButton();
  expect([showConfirm.mock.calls.length, view.disposed]).toEqual([0, false]);
  lastRequest().answer(STORED);
  await vi.waitFor(() => expect(read()).toContain('list'));
  expect(showConfirm).not.toHaveBeenCalled();
});

test('what was chosen with a screen reader, which has no pointer, counts as entered', () => {
  const view = openStored();
  view.el.dispatchEvent(new MouseEvent('mousedown'));
  view.model?.set('status', 'Old');
  expect(view.hasUnsavedChanges()).toBe(true);
});

const endSession = () => app.controller.clean({ disposeAll: true });

test('what was entered when the session ended is there again for the same user', async () => {
  openStored();
  type('name', 'Mill');
  endSession();
  const changed = { name: 'Forge', employees: 6, date_modified: '2026-01-02' };
  openStored(changed);
  expect([getInput('name')?.value, getInput('employees')?.value]).toEqual(['Mill', '6']);
  expect(getForm().getFieldsToSave()).toEqual(['name']);

  // What a colleague has changed meanwhile is found as if the session had gone on.
  const saving = getForm().save();
  await vi.waitFor(() => expect(lastRequest().line).toBe('update Accounts/a1'));
  expect(lastRequest().options?.headers).toEqual({ 'X-TIMESTAMP': '2026-01-01' });
  showConfirm.mockResolvedValueOnce(true);
  lastRequest().fail(409, { record: { ...STORED, ...changed } });
  await saving;
  expect(showConfirm).toHaveBeenCalledOnce();

  endSession();
  app.user.get = () => 'u2';
  openStored();
  expect(getInput('name')?.value).toBe('Bakery');
});

test('the first wrong value is shown and ready to be corrected; nothing is sent', async () => {
  const view = openStored();
  type('name', '');
  type('employees', '-4');
  requests.length = 0;
  expect(await view.save()).toEqual({ result: 'invalid' });
  const wrong = document.querySelectorAll('.field.error');
  expect([wrong.length, wrong[0]?.contains(getInput('name')), document.activeElement]).toEqual([
    2,
    true,
    getInput('name'),
  ]);
  expect(requests).toEqual([]);
});

test('a value that the server refuses is marked at its field', async () => {
  const view = openStored();
  type('employees', '8');
  const saving = view.save();
  await vi.waitFor(() => expect(lastRequest().line).toBe('update Accounts/a1'));
  lastRequest().fail(422, { error: 'invalid_parameter', error_message: 'Invalid value for employees' });
  await saving;
  expect(document.querySelector('.field.error')?.textContent).toContain('Invalid value for employees');
  expect(document.activeElement).toBe(getInput('employees'));
});

test('a group of fields that the app does not know is shown as its fields', () => {
  setFields([{ name: 'size', type: 'fieldset', fields: ['employees'] }]);
  openStored();
  expect([getInput('size'), getInput('employees')?.value]).toEqual([null, '5']);
});

test('guests are invited with a new record only', () => {
  setFields([{ name: 'send_invites', type: 'text' }]);
  openStored();
  expect(getInput('send_invites')).toBeNull();
  app.controller.navigate('Accounts/create');
  expect(getInput('send_invites')).not.toBeNull();
});

test('nothing is sent for a record without changes, and the screen closes', async () => {
  app.controller.navigate('Accounts');
  const view = openStored();
  requests.length = 0;
  expect(await view.save(['status'])).toEqual({ result: 'unchanged' });
  expect([requests.length, read()]).toEqual([0, expect.stringContaining('list')]);
});

test('a copy of a record begins with what the server has of it, unless the user has gone on', async () => {
  const copy = () => {
    app.controller.navigate('Accounts/a1');
    duplicateRecord({}, app.data.createBean('Accounts', { id: 'a1', name: 'Old' }));
    return lastRequest();
  };
  const late = copy();
  app.controller.navigate('Accounts');
  late.answer(STORED);
  expect(read()).toContain('list');

  copy().answer(STORED);
  expect(getInput('name')?.value).toBe('Bakery');
  const { newId } = getForm();
  await answerAll(getForm().save(), [accept]);
  expect(requests[0]).toMatchObject({ line: `create Accounts/${newId}`, body: { employees: 5 } });
});

/** Opens a form for a new record over the present screen. */
function openFormOnTop(): void {
  app.controller.loadScreen({
    view: EditView,
    module: 'Accounts',
    baseType: 'edit',
    action: 'create',
    isDynamic: true,
    data: { byActionButton: true, defaultFieldsValues: { status: 'Proposed' } },
  });
}

test('each of two forms, one over the other, has its own values again after the session ended', () => {
  app.controller.navigate('Accounts/a1');
  for (const name of ['Bakery', 'Mill']) {
    openFormOnTop();
    type('name', name);
  }
  endSession();
  app.controller.navigate('Accounts/a1');
  openFormOnTop();
  expect(getInput('name')?.value).toBe('Bakery');
  openFormOnTop();
  expect(getInput('name')?.value).toBe('Mill');
});

test('a form that lies over another screen closes alone', async () => {
  app.controller.navigate('Accounts/a1');
  const below = read();
  openFormOnTop();
  app.controller.goBack();
  expect(read()).toBe(below);

  openFormOnTop();
  type('name', 'Mill');
  showConfirm.mockResolvedValue(false);
  app.controller.goBack();
  await nextTurn();
  expect(getForm().isCreate).toBe(true);
  expect(getForm()._getChangedFields()).toEqual(expect.arrayContaining(['status', 'name']));
  await answerAll(getForm().save(), [accept]);
  expect([showConfirm.mock.calls.length, read()]).toEqual([1, below]);
});

/** Answers the requests of a save, one after the other, and gives their lines. */
async function answerAll(
  save: Promise<unknown>,
  answers: ((request: SentRequest) => void)[],
): Promise<string[]> {
  requests.length = 0;
  for (const [index, answer] of answers.entries()) {
    await vi.waitFor(() => expect(requests.length).toBeGreaterThan(index));
    const request = requests[index];
    if (request) answer(request);
  }
  await save;
  const lines = requests.map(({ line }) => line);
  // The next screen comes.
  await nextTurn();
  return lines;
}

const accept = (request: SentRequest) => request.answer({ id: 'new', logo: { name: 'logo.png' } });

test.each<[what: string, failure: [status: number, payload?: object], again: string]>([
  ['was refused, the record with it,', [413, { error: 'request_too_large' }], 'create Accounts/other'],
  ['was stopped on its way', [413], 'update Accounts/new'],
  ['got lost', [0], 'update Accounts/new'],
])('a new record whose file %s is saved once', async (_what, failure, again) => {
  app.controller.navigate('Accounts/create');
  const view = getForm();
  type('name', 'Mill');
  const file = { fieldName: 'logo', fileData: { name: 'logo.png', binary: 'x' } };
  view._enqueueFileHandler('create', { name: 'logo' }, file);
  view.newId = 'first';
  const lines = await answerAll(view.save(), [accept, (upload) => upload.fail(...failure)]);
  expect(lines).toEqual(['create Accounts/first', 'create Accounts/new/file/logo']);
  if (view.newId !== 'first') view.newId = 'other';
  expect(await answerAll(view.save(), [accept, accept])).toEqual([again, 'create Accounts/new/file/logo']);
});

test('the user decides what similar records mean, and the new one is none of them', async () => {
  Object.assign(app.metadata.getModules().Accounts ?? {}, { dupCheckEnabled: true });
  app.controller.navigate('Accounts/create');
  const view = getForm();
  type('name', 'Mill');
  showConfirm.mockResolvedValue(false);
  const find = (id: string) => (request: SentRequest) => request.answer({ records: [{ id }] });
  expect(await answerAll(view.save(), [find('other')])).toEqual(['create Accounts']);
  expect(showConfirm).toHaveBeenCalledOnce();
  expect(await answerAll(view.save(), [find(view.newId), accept])).toHaveLength(2);
  expect(showConfirm).toHaveBeenCalledOnce();
});

const ACCOUNT = { parent_type: 'Accounts', parent_id: 'a1', parent_name: 'Bakery' };

test.each<[what: string, module: string, parent: Attributes, rights: string[], taken: Attributes]>([
  ['a company', 'Accounts', { id: 'a1', name: 'Bakery' }, ['parent_name'], ACCOUNT],
  [
    "a company's contact",
    'Contacts',
    { id: 'c1', full_name: 'Ada', account_id: 'a1', account_name: 'Bakery' },
    ['parent_name', 'contact_name'],
    { ...ACCOUNT, contact_id: 'c1', contact_name: 'Ada' },
  ],
  [
    'a contact alone',
    'Contacts',
    { id: 'c1', name: 'Ada' },
    ['parent_name', 'contact_name'],
    { parent_type: 'Contacts', parent_id: 'c1', parent_name: 'Ada' },
  ],
  ['a company, without the right to say so', 'Accounts', { id: 'a1', name: 'Bakery' }, [], {}],
])('a task made for %s belongs to it', (_what, module, parent, rights, taken) => {
  app.acl.hasAccessToModel = (_action, _record, field) => !field || rights.includes(field);
  const context = new Context({ module: 'Calls', create: true }).prepare();
  const view = app.view.createView({ name: TasksEditView, module: 'Calls', context });
  view._populateParentInfo(parent, module);
  expect(view.model?.attributes).toEqual(taken);
});
