import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { lastRequest, requests, type SentRequest } from '../../framework/records/test-app';
import { read } from '../../ui/layout/test-screens';
import { duplicateRecord } from '../actions/duplicate-record';
import { TasksEditView } from './tasks-edit-view';
import {
  FIELDS,
  getForm,
  getInput,
  nextTurn,
  openFormOnTop,
  openStored,
  STORED,
  setFields,
  setUpForms,
  showConfirm,
  type,
} from './test-form';

beforeEach(setUpForms);

test('scrolls to the first invalid value and focuses it, and sends nothing', async () => {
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
  expect([requests, app.alert.get('validation_error')?.level]).toEqual([[], 'error']);
  app.controller.clean({ disposeAll: true });
  expect(app.alert.get('validation_error')).toBeUndefined();
});

test('marks a value that the server rejects at its field', async () => {
  const view = openStored();
  type('employees', '8');
  const saving = view.save();
  await expect.poll(() => lastRequest().line).toBe('update Accounts/a1');
  lastRequest().fail(422, { error: 'invalid_parameter', error_message: 'Invalid value for employees' });
  await saving;
  expect(document.querySelector('.field.error')?.textContent).toContain('Invalid value for employees');
  expect([...app.alert.getAll().keys()]).toEqual(['validation_error']);
  expect(document.activeElement).toBe(getInput('employees'));
});

test('shows the fields of a group that the app does not know', () => {
  setFields([{ name: 'size', type: 'fieldset', fields: ['employees'] }]);
  openStored();
  expect([getInput('size'), getInput('employees')?.value]).toEqual([null, '5']);
});

test('keeps what was entered when a dropdown changes the form, and says why the form has changed', () => {
  const meta = { panels: [{ fields: FIELDS.slice(0, 2) }] };
  Object.assign(app.metadata, { getDropdownViews: () => ({ status: { Old: { meta } } }) });
  openStored();
  type('name', 'Mill');
  expect([getInput('employees')?.value, app.alert.get('drop_down_change')]).toEqual(['5', undefined]);
  type('status', 'Old');
  getInput('status')?.blur();
  expect([getInput('employees'), getInput('name')?.value]).toEqual([null, 'Mill']);
  expect(app.alert.get('drop_down_change')).toBeDefined();
});

test('deletes an existing record if the user may, and says when parts are locked', () => {
  const getButton = () => document.querySelector('.delete')?.classList.contains('hide');
  app.controller.navigate('Accounts/create');
  expect(getButton()).toBeUndefined();
  app.controller.navigate('Accounts/a1/edit');
  expect(getButton()).toBe(true);
  lastRequest().answer({ ...STORED, locked_fields: ['name'] });
  expect([getButton(), app.alert.get('LockedFieldsWarning')?.level]).toEqual([false, 'warning']);
  getForm().render();
  expect(getButton()).toBe(false);
  openStored({ sales_stage: 'Closed Won' });
  expect(getButton()).toBe(true);
});

test('invites guests with a new record only', () => {
  setFields([{ name: 'send_invites', type: 'text' }]);
  openStored();
  expect(getInput('send_invites')).toBeNull();
  app.controller.navigate('Accounts/create');
  expect(getInput('send_invites')).not.toBeNull();
});

test("waits for the server's rules before saving, and says so", async () => {
  const view = openStored();
  type('name', 'Mill');
  let answer = () => {};
  const arrival = new Promise<void>((resolve) => {
    answer = resolve;
  });
  if (view.model) ServerAnswers.of(view.model).wait('rule', arrival, () => view.model?.set('status', 'Won'));
  requests.length = 0;
  app.syncAlertManager.onSyncStart('read');
  view.save();
  await nextTurn();
  app.syncAlertManager.onSyncSuccess('read');
  expect([requests.length, app.alert.getAll().size]).toEqual([0, 1]);
  answer();
  await expect.poll(() => requests[0]?.body).toMatchObject({ name: 'Mill', status: 'Won' });
});

test('closes the screen without a request when nothing has changed', async () => {
  app.controller.navigate('Accounts');
  const view = openStored();
  requests.length = 0;
  expect(await view.save(['status'])).toEqual({ result: 'unchanged' });
  expect([requests.length, read()]).toEqual([0, expect.stringContaining('list')]);
});

test('checks the values but sends nothing when another part of the app sends them', async () => {
  const view = openStored();
  view.serverSync = false;
  type('name', '');
  requests.length = 0;
  const check = () => view.save([], { skipResultHandling: true });
  expect(await check()).toEqual({ result: 'invalid' });
  type('name', 'Mill');
  expect(await check()).toEqual({ result: 'saved' });
  expect([requests.length, view.getFieldsToSave()]).toEqual([0, ['name']]);
});

test("starts a copy with the server's values, unless the user has already changed them", async () => {
  const copy = () => {
    const record = app.data.createBean('Accounts', { id: 'a1', name: 'Old' });
    duplicateRecord({}, record);
    const request = lastRequest();
    // The screen is notified of an update.
    record.fetch();
    return request;
  };
  app.controller.navigate('Accounts/a1');
  const late = copy();
  app.controller.navigate('Accounts');
  late.answer(STORED);
  // If a form were to open, it would take a moment.
  await new Promise((resolve) => setTimeout(resolve));
  expect(read()).toContain('list');

  // The user taps twice while the server is slow.
  app.controller.navigate('Accounts/a1');
  const [first, second] = [copy(), copy()];
  first.answer(STORED);
  await expect.poll(() => getInput('name')?.value).toBe('Bakery');
  second.answer(STORED);
  await new Promise((resolve) => setTimeout(resolve));
  expect(app.controller.layoutManager.getLayouts({ withCovered: true })).toHaveLength(2);
  const { newId } = getForm();
  await answerAll(getForm().save(), [accept]);
  expect(requests[0]).toMatchObject({ line: `create Accounts/${newId}`, body: { employees: 5 } });
});

test('closes only the form when it lies over another screen', async () => {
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

/** Answers the requests of a save one by one and returns their request lines. */
async function answerAll(
  save: Promise<unknown>,
  answers: ((request: SentRequest) => void)[],
): Promise<string[]> {
  requests.length = 0;
  for (const [index, answer] of answers.entries()) {
    await expect.poll(() => requests.length).toBeGreaterThan(index);
    const request = requests[index];
    if (request) answer(request);
  }
  await save;
  const lines = requests.map(({ line }) => line);
  // Wait for the next screen.
  await nextTurn();
  return lines;
}

const accept = (request: SentRequest) => request.answer({ id: 'new', logo: { name: 'logo.png' } });

test.each<[what: string, failure: [status: number, payload?: object], again: string[]]>([
  ['was rejected together with the record', [413, { error: 'request_too_large' }], ['create Accounts/other']],
  ['never reached the server', [413], []],
  ['was stored without a response', [0], []],
])('saves a new record whose file %s only once', async (_what, failure, again) => {
  app.controller.navigate('Accounts/create');
  const view = getForm();
  type('name', 'Mill');
  const file = { fieldName: 'logo', fileData: { name: 'logo.png', binary: 'x' } };
  view._enqueueFileHandler('create', { name: 'logo' }, file);
  if (view.unsaved) view.unsaved.newId = 'first';
  const lines = await answerAll(view.save(), [accept, (upload) => upload.fail(...failure)]);
  expect(lines).toEqual(['create Accounts/first', 'create Accounts/new/file/logo']);
  if (view.unsaved && view.newId !== 'first') view.unsaved.newId = 'other';
  const answers = [...again, 'upload'].map(() => accept);
  const repeated = await answerAll(view.save(), answers);
  expect(repeated.slice(0, answers.length)).toEqual([...again, 'create Accounts/new/file/logo']);
});

test('gives a new record the required date that its form lacks', async () => {
  const { fields } = app.metadata.getModules().Accounts ?? {};
  const since = { type: 'date', required: true, display_default: 'now' };
  Object.assign(fields ?? {}, {
    since: { ...since, name: 'since' },
    until: { ...since, name: 'until', required: false },
  });
  app.controller.navigate('Accounts/create');
  const form = getForm();
  form.unsaved?.begin();
  expect(await form.save()).toEqual({ result: 'invalid' });
  expect(form.hasUnsavedChanges()).toBe(false);
  type('name', 'Mill');
  await answerAll(form.save(), [accept]);
  const today = expect.stringMatching(/^\d{4}-\d\d-\d\d$/);
  const sent = requests.find(({ line }) => line.startsWith('create Accounts'))?.body;
  expect(sent).toMatchObject({ name: 'Mill', since: today });
  expect(sent).not.toHaveProperty('until');
});

test('continues the save of a new record after the session ended before the upload', async () => {
  app.controller.navigate('Accounts/create');
  type('name', 'Mill');
  const file = { fieldName: 'logo', fileData: { name: 'logo.png', binary: 'x' } };
  getForm()._enqueueFileHandler('create', { name: 'logo' }, file);
  await answerAll(getForm().save(), [accept, (upload) => upload.fail(0)]);
  app.controller.clean({ disposeAll: true });
  app.controller.navigate('Accounts/create');
  expect(getInput('name')?.value).toBe('Mill');
  expect(await answerAll(getForm().save(), [accept])).toEqual(['create Accounts/new/file/logo']);
});

test('uploads the files of an existing record first, and ignores a second save meanwhile', async () => {
  const view = openStored();
  type('name', 'Mill');
  const file = { fieldName: 'logo', fileData: { name: 'logo.png', binary: 'x' } };
  view._enqueueFileHandler('create', { name: 'logo' }, file);
  const saves = Promise.all([view.save(), view.save()]);
  expect(await answerAll(saves, [(request) => request.answer(STORED), accept, accept])).toEqual([
    'read Accounts/a1',
    'create Accounts/a1/file/logo',
    'update Accounts/a1',
  ]);
});

test.each([
  [413, 'without the file, which the server refuses', ['update Accounts/a1']],
  [500, 'again with the file, for which the server has failed', []],
])('in offline mode, an upload fails with %i, and the record is saved %s', async (status, _how, rest) => {
  onTestFinished(() => {
    app.offlineEnabled = undefined;
  });
  app.offlineEnabled = true;
  const view = openStored();
  type('name', 'Mill');
  const file = { fieldName: 'logo', fileData: { name: 'logo.png', binary: 'x' } };
  view._enqueueFileHandler('create', { name: 'logo' }, file);
  const read = (request: SentRequest) => request.answer(STORED);
  const refuse = (request: SentRequest) => request.fail(status, { error: 'refused' });
  const attempt = ['read Accounts/a1', 'create Accounts/a1/file/logo'];
  const lines = await answerAll(view.save(), [read, refuse, ...rest.map(() => accept)]);
  expect(lines.slice(0, 3)).toEqual([...attempt, ...rest]);
  if (rest.length) return;
  const all = [...attempt, 'update Accounts/a1'];
  expect((await answerAll(view.save(), [read, accept, accept])).slice(0, 3)).toEqual(all);
});

test('asks the user about similar records, and does not list the new record among them', async () => {
  Object.assign(app.metadata.getModules().Accounts ?? {}, { dupCheckEnabled: true });
  app.controller.navigate('Accounts/create');
  const view = getForm();
  type('name', 'Mill');
  const isSaving = () => app.alert.get('DATA_UPDATING') !== undefined;
  showConfirm.mockImplementation(() => Promise.resolve(isSaving()));
  const find = (id: string) => (request: SentRequest) => request.answer({ records: [{ id }] });
  expect(await answerAll(view.save(), [find('other')])).toEqual(['create Accounts']);
  expect(showConfirm).toHaveBeenCalledOnce();
  expect(isSaving()).toBe(false);
  expect(await answerAll(view.save(), [find(view.newId), accept])).toHaveLength(2);
  expect(showConfirm).toHaveBeenCalledOnce();
});

test('skips the duplicate check without a server, and stores the new record on the device if possible', async () => {
  onTestFinished(() => {
    app.offlineEnabled = undefined;
  });
  Object.assign(app.metadata.getModules().Accounts ?? {}, { dupCheckEnabled: true });
  app.syncAlertManager.init();
  app.controller.navigate('Accounts/create');
  type('name', 'Mill');
  const lose = (request: SentRequest) => request.fail(0);
  expect(await answerAll(getForm().save(), [lose])).toHaveLength(1);
  app.offlineEnabled = true;
  const store = (request: SentRequest) => {
    expect(app.syncAlertManager.isSaving).toBe(true);
    accept(request);
  };
  expect(await answerAll(getForm().save(), [lose, store])).toHaveLength(2);
});

const ACCOUNT = { parent_type: 'Accounts', parent_id: 'a1', parent_name: 'Bakery' };

test.each<[what: string, module: string, parent: Attributes, refused: string[], taken: Attributes]>([
  ['a company', 'Accounts', { id: 'a1', name: 'Bakery' }, ['contact_name'], ACCOUNT],
  [
    "a company's contact",
    'Contacts',
    { id: 'c1', full_name: 'Ada', account_id: 'a1', account_name: 'Bakery' },
    [],
    { ...ACCOUNT, contact_id: 'c1', contact_name: 'Ada' },
  ],
  [
    'a contact alone',
    'Contacts',
    { id: 'c1', name: 'Ada' },
    [],
    { parent_type: 'Contacts', parent_id: 'c1', parent_name: 'Ada' },
  ],
  [
    'a company, without the right to set the parent,',
    'Accounts',
    { id: 'a1', name: 'Bakery' },
    ['parent_name'],
    {},
  ],
])('links a task created for %s to it', (_what, module, parent, refused, taken) => {
  app.acl.hasAccessToModel = (_action, _record, field = '') => !refused.includes(field);
  const context = new Context({ module: 'Calls', create: true }).prepare();
  const view = app.view.createView({ name: TasksEditView, module: 'Calls', context });
  view._populateParentInfo(parent, module);
  expect(view.model?.attributes).toEqual(taken);
});
