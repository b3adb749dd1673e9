import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { EnumOptionsManager } from '../../framework/records/enum-options';
import { lastRequest, requests, type SentRequest } from '../../framework/records/test-app';
import { read } from '../../ui/layout/test-screens';
import type { EditView } from './edit-view';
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

const endSession = () => app.controller.clean({ disposeAll: true });

test('locks a field while its value is loading, and leaves known values editable', () => {
  const getOpenFields = () => FIELDS.filter(({ name = '' }) => !getInput(name)?.closest('[inert]'));
  app.controller.navigate('Accounts/a1/edit', { data: { defaultFieldsValues: { name: 'Bakery' } } });
  expect(getOpenFields()).toEqual([{ name: 'name', type: 'text' }]);
  type('name', 'Mill');
  lastRequest().answer(STORED);
  expect(getOpenFields()).toEqual(FIELDS);
  expect(getInput('name')?.value).toBe('Mill');
});

test('locks a list until its end is known, also after a field has asked for its records', () => {
  setFields([{ name: 'people', type: 'text' }]);
  app.controller.navigate('Accounts/a1/edit');
  const form = getForm();
  expect(form.model?.getRecords('people')?.length).toBe(0);
  form.render();
  expect(form.getField('people')?.el.inert).toBe(true);
  lastRequest().answer({ ...STORED, people: { records: [], next_offset: { contacts: -1 } } });
  expect(form.getField('people')?.el.inert).toBe(false);
});

test.each([
  ['stays at the old version, so that its save is a conflict,', { name: 'Forge' }, STORED.date_modified],
  ['takes over the new version', { status: 'Gone' }, '2026-01-02T00:00:00+00:00'],
])('%s if a colleague has changed %o before the first load', (_what, values, version) => {
  app.controller.navigate('Accounts/a1/edit', { data: { defaultFieldsValues: STORED } });
  type('name', 'Mill');
  lastRequest().answer({ ...STORED, ...values, date_modified: '2026-01-02T00:00:00+00:00' });
  const view = getForm();
  view.endTyping();
  expect([getInput('name')?.value, view.getFieldsToSave()]).toEqual(['Mill', ['name']]);
  expect(view.model?.get('date_modified')).toBe(version);
});

test('does not count values that the app fills in late as changes by the user', async () => {
  setFields([{ name: 'email', type: 'enum' }]);
  Object.assign(app, { enumOptionsManager: new EnumOptionsManager() });
  app.controller.navigate('Accounts/create');
  const view = getForm();
  view.$el.trigger('pointerdown');
  lastRequest().answer({ a: 'ann@example.com' });
  await expect.poll(() => view.model?.get('email')).toBe('a');
  expect(view.hasUnsavedChanges()).toBe(false);
});

test('does not count late values from the parent as changes either, and waits for them before saving', async () => {
  app.lang.getModString = () => 'For Bakery';
  app.controller.navigate('Accounts/a1/link/contacts/create');
  const view = getForm();
  const parent = lastRequest();
  view.$el.trigger('pointerdown');
  view.save();
  await nextTurn();
  parent.answer(STORED);
  await expect.poll(() => view.model?.get('name')).toBe('For Bakery');
  expect(view.hasUnsavedChanges()).toBe(false);
  await expect.poll(() => lastRequest().body).toMatchObject({ name: 'For Bakery' });
});

test('keeps what the user has entered or is typing when the record is updated', async () => {
  const view = openStored();
  type('name', 'Mill');
  view.endTyping();
  type('status', 'Old');
  const receiveSyncData = vi.fn();
  app.syncableViewsManager.registerView({ cid: 'record', receiveSyncData });
  const news = { name: 'Forge', status: 'Gone', employees: 7 };
  view.loadData({ forceFetch: true });
  lastRequest().answer({ ...STORED, ...news });
  expect(['name', 'status', 'employees'].map((name) => getInput(name)?.value)).toEqual(['Mill', 'Old', '7']);
  // The user may still discard it.
  expect(receiveSyncData.mock.lastCall?.[0]).toMatchObject(news);
  view.save();
  await expect.poll(() => lastRequest().body).toEqual({ id: 'a1', name: 'Mill', status: 'Old' });
});

test('keeps what the user has added to a list, however often the record is updated', () => {
  setFields([{ name: 'people', type: 'text' }]);
  const view = openStored();
  view.$el.trigger('pointerdown');
  view.model?.getRecords('people')?.add({ _module: 'Contacts', _link: 'contacts', id: 'c1' });
  for (const employees of [7, 8]) {
    view.loadData({ forceFetch: true });
    lastRequest().answer({ ...STORED, employees, people: { records: [], next_offset: { contacts: -1 } } });
  }
  expect(view.model?.getRecords('people')?.map(({ id }) => id)).toEqual(['c1']);
  expect(view.getFieldsToSave()).toEqual(['people']);
});

test.each<[what: string, modified: string, answer: boolean | undefined, name: string]>([
  ['more of the same version', '2026-01-01T00:00:00Z', undefined, 'Mill'],
  ['another version, and the user keeps their own changes', '2026-01-02', true, 'Mill'],
  ['another version, and the user discards their changes', '2026-01-02', false, 'Forge'],
])('updates the form when the device stores %s', async (_what, date_modified, answer, name) => {
  const view = openStored();
  type('name', 'Mill');
  if (answer !== undefined) showConfirm.mockResolvedValueOnce(answer);
  requests.length = 0;
  const change = { module: 'Accounts', id: 'a1', action: 'update', date_modified } as const;
  app.events.trigger('offline:data:updated', change);
  await expect.poll(() => lastRequest().params).toMatchObject({ skipServerSync: true });
  lastRequest().answer({ ...STORED, name: 'Forge', employees: 7 });
  await expect.poll(() => ['name', 'employees'].map((each) => getInput(each)?.value)).toEqual([name, '7']);
  expect(view.getFieldsToSave()).toEqual(name === 'Mill' ? ['name'] : []);
});

test('keeps what was entered when the user closes the question about another version', async () => {
  const view = openStored();
  type('name', 'Mill');
  showConfirm.mockImplementationOnce(async (_question, { callback }) => callback(0));
  const change = { module: 'Accounts', id: 'a1', action: 'update', date_modified: '2026-01-02' } as const;
  app.events.trigger('offline:data:updated', change);
  await expect.poll(() => lastRequest().params).toMatchObject({ skipServerSync: true });
  lastRequest().answer({ ...STORED, name: 'Forge' });
  await expect.poll(() => showConfirm.mock.calls.length).toBe(1);
  view.endTyping();
  expect([getInput('name')?.value, view.getFieldsToSave()]).toEqual(['Mill', ['name']]);
});

test('asks once about another version that several screens have loaded, and shows what is being typed', async () => {
  openStored();
  type('name', 'Mill');
  let answer = (_isMerged: boolean): void => {};
  showConfirm.mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  requests.length = 0;
  const change = { module: 'Accounts', id: 'a1', action: 'update', date_modified: '2026-01-02' } as const;
  const answerAll = () => {
    for (const request of requests.splice(0))
      request.answer({ ...STORED, name: 'Forge', date_modified: '2026-01-02' });
  };
  app.events.trigger('offline:data:updated', change);
  app.events.trigger('offline:data:updated', change);
  await expect.poll(() => requests.length).toBeGreaterThan(0);
  answerAll();
  await expect.poll(() => showConfirm.mock.calls.length).toBe(1);
  expect(showConfirm.mock.lastCall?.[0]).toMatch(/Forge.*Mill/s);
  answer(true);
  await expect.poll(() => requests.length).toBe(1);
  answerAll();
  await nextTurn();
  expect(showConfirm).toHaveBeenCalledOnce();
  expect(getInput('name')?.value).toBe('Mill');
});

test.each([
  ['keeps editing', () => {}],
  [
    'closes the question with Back',
    () => {
      app.activeComponents.add({ onClose: () => {} });
      app.controller.handleBackButton();
    },
  ],
])('returns the focus to the field when the user %s', async (_answer, close) => {
  openStored();
  // The focus begins at the title of a new screen.
  await expect.poll(() => document.activeElement?.tagName).toBe('H1');
  type('name', 'Mill');
  showConfirm.mockImplementationOnce(async () => {
    await nextTurn();
    close();
    return false;
  });
  app.controller.goUp();
  expect(document.activeElement).toBe(document.body);
  await expect.poll(() => document.activeElement).toBe(getInput('name'));
});

test('asks nothing about another version that arrives after the form has closed', async () => {
  openStored();
  type('name', 'Mill');
  const change = { module: 'Accounts', id: 'a1', action: 'update', date_modified: '2026-01-02' } as const;
  app.events.trigger('offline:data:updated', change);
  await expect.poll(() => lastRequest().params).toMatchObject({ skipServerSync: true });
  endSession();
  lastRequest().answer({ ...STORED, name: 'Forge' });
  await nextTurn();
  expect(showConfirm).not.toHaveBeenCalled();
});

test('stays in its first load when the device stores a part of the record meanwhile', () => {
  app.controller.navigate('Accounts/a1/edit');
  const reading = lastRequest();
  app.events.trigger('offline:data:updated', { module: 'Accounts', id: 'a1', action: 'update' });
  expect(lastRequest()).toBe(reading);
  reading.answer(STORED);
  expect(getInput('name')?.value).toBe('Bakery');
});

test('updates a form behind another one when the device stores changes', () => {
  const view = openStored();
  openFormOnTop();
  app.events.trigger('offline:data:updated', { module: 'Accounts', id: 'a1', action: 'update' });
  lastRequest().answer({ ...STORED, employees: 7 });
  expect(view.model?.get('employees')).toBe(7);
});

test('sets a proposed value after each load, until the user changes it', async () => {
  app.controller.navigate('Accounts/a1/edit', { data: { updateFields: { status: 'Proposed' } } });
  lastRequest().answer(STORED);
  const view = getForm();
  expect(getInput('status')?.value).toBe('Proposed');
  type('status', 'Own');
  const saving = view.save();
  await expect.poll(() => lastRequest().body).toEqual({ id: 'a1', status: 'Own' });
  lastRequest().fail(500);
  expect(await saving).toMatchObject({ result: 'error', error: { status: 500 } });
  view.loadData({ forceFetch: true });
  lastRequest().answer(STORED);
  expect(getInput('status')?.value).toBe('Own');
});

test("a customer that was chosen again is no change, even if the device doesn't keep all that is said of them", () => {
  app.controller.navigate('Accounts/a1/edit');
  lastRequest().answer({ ...STORED, owner_id: 'o1' });
  const view = getForm();
  view.$el.trigger('pointerdown');
  const choose = (id: string) => {
    view.model?.set({ owner_id: id, owner: { id, name: 'Mill' } });
    return [view.hasUnsavedChanges(), view.getFieldsToSave()];
  };
  expect(choose('o2')).toEqual([true, ['owner_id', 'owner']]);
  expect(choose('o1')).toEqual([false, []]);
});

test('discards what was entered only when the user says so', async () => {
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
])('blocks leaving and typing until a %s has ended', async (_what, line, begin) => {
  app.controller.navigate('Accounts');
  const view = openStored();
  type('name', 'Mill');
  begin(view);
  await expect.poll(() => lastRequest().line).toBe(line);
  app.controller.handleBackButton();
  getInput('name')?.focus();
  expect([showConfirm.mock.calls.length, document.activeElement]).toEqual([0, document.body]);
  lastRequest().answer(STORED);
  await expect.poll(() => read()).toContain('list');
  expect(showConfirm).not.toHaveBeenCalled();
});

test.each<[how: string, end: (request: SentRequest) => unknown, questions: number]>([
  ['', (request) => request.answer(STORED), 0],
  ['failed ', (request) => request.fail(500), 1],
])('a link that arrives during a %ssave opens after it', async (_how, end, questions) => {
  app.controller.navigate('Accounts');
  const view = openStored();
  type('name', 'Mill');
  showConfirm.mockResolvedValue(true);
  view.save();
  await expect.poll(() => lastRequest().line).toBe('update Accounts/a1');
  app.controller.openFromOutside('Contacts');
  await nextTurn();
  expect(getForm()).toBe(view);
  end(lastRequest());
  await expect.poll(() => read()).toContain('list Contacts');
  expect(showConfirm).toHaveBeenCalledTimes(questions);
  app.controller.goBack();
  expect(read()).toContain('Accounts');
});

test('counts choices made with a screen reader, which sends no pointer events, as entered', () => {
  const view = openStored();
  view.el.dispatchEvent(new MouseEvent('mousedown'));
  view.model?.set('status', 'Old');
  expect(view.hasUnsavedChanges()).toBe(true);
});

test('restores what was entered for the same user after the session ended', async () => {
  openStored();
  type('name', 'Mill');
  endSession();
  const changed = { name: 'Forge', employees: 6, date_modified: '2026-01-02' };
  openStored(changed);
  expect([getInput('name')?.value, getInput('employees')?.value]).toEqual(['Mill', '6']);
  getForm().endTyping();
  expect(getForm().getFieldsToSave()).toEqual(['name']);

  // Changes by a colleague are detected as if the session had continued.
  const saving = getForm().save();
  await expect.poll(() => lastRequest().line).toBe('update Accounts/a1');
  expect(lastRequest().options?.headers).toEqual({ 'X-TIMESTAMP': STORED.date_modified });
  showConfirm.mockResolvedValueOnce(true);
  lastRequest().fail(409, { record: { ...STORED, ...changed } });
  await saving;
  expect(showConfirm).toHaveBeenCalledOnce();

  endSession();
  app.user.get = () => 'u2';
  openStored();
  expect(getInput('name')?.value).toBe('Bakery');
});

test('restores the values of two stacked forms separately after the session ended', () => {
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

test('asks about stacked forms one after the other, and shows each of them', async () => {
  app.controller.navigate('Accounts/a1');
  for (const name of ['Bakery', 'Mill']) {
    openFormOnTop();
    type('name', name);
  }
  const asked: unknown[] = [];
  showConfirm.mockImplementation(async () => asked.push(getInput('name')?.value) === 1);
  app.controller.navigate('Accounts');
  await expect.poll(() => asked).toEqual(['Mill', 'Bakery']);
  await nextTurn();
  expect([asked.length, getInput('name')?.value]).toEqual([2, 'Bakery']);
});

test('drops the question about unsaved data when the session ends, and keeps the data', async () => {
  openStored();
  type('name', 'Mill');
  let discard = () => {};
  showConfirm.mockImplementation(
    () =>
      new Promise((resolve) => {
        discard = () => resolve(true);
      }),
  );
  app.controller.navigate('Accounts');
  await expect.poll(() => showConfirm).toHaveBeenCalledOnce();
  endSession();
  expect(showConfirm.mock.lastCall?.[1].signal.aborted).toBe(true);
  // The phone's own dialog is still open.
  discard();
  await nextTurn();
  openStored();
  expect(getInput('name')?.value).toBe('Mill');
});

test('the sign-in does not wait for the question about unsaved data, which comes again afterwards', async () => {
  const signIn = vi.fn(endSession);
  showConfirm.mockImplementation((_text, { signal }) => {
    const closed = new Promise((resolve) => {
      signal.addEventListener('abort', () => resolve(false));
    });
    return closed.finally(app.interruptions.hold());
  });
  for (const round of [1, 2]) {
    openStored();
    if (round === 1) type('name', 'Mill');
    app.controller.navigate('Accounts');
    await expect.poll(() => showConfirm).toHaveBeenCalledTimes(round);
    app.interruptions.insist(signIn);
    await expect.poll(() => signIn).toHaveBeenCalledTimes(round);
  }
  openStored();
  expect(getInput('name')?.value).toBe('Mill');
});
