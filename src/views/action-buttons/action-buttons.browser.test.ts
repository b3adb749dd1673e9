import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { generateUUID } from '../../framework/utils/uuid';
import type { OfflineStatus } from '../../offline/offline-mode';
import type { LogRow } from '../../offline/sql/log-row';
import { startScreens } from '../../test-screens';

let network: FakeNetwork;
const openUrl = vi.fn();

beforeEach(() => {
  network = startScreens();
  openUrl.mockReset();
  Object.assign(app.deviceServices, { openUrl });
  // Nobody else has left a button unfinished.
  app.user.set({ id: generateUUID() });
});

const open = (url: string) => ({ actionType: 'open-url', properties: { url } });
const compute = { actionType: 'open-url', properties: { calculated: true, formula: '$name' } };

function setButtons(buttons: object): void {
  const { next_steps, more_steps } = app.metadata.getField({ module: 'Cases' });
  Object.assign(next_steps ?? {}, { options: { buttons, settings: {} } });
  Object.assign(more_steps ?? {}, { options: {} });
}

async function openCase(): Promise<void> {
  app.controller.navigate('Cases/c1');
  await network.answer('Cases/c1', { id: 'c1', name: 'Oven' });
}

const getLabels = () =>
  Array.from(document.querySelectorAll('.action-button'), (button) => button.textContent);

test('shows the buttons whose formulas are true, and leaves out invalid ones', async () => {
  const actions = { a: open('a') };
  setButtons({
    late: { buttonId: 'late', orderNumber: 3, properties: { label: '<b>Late' }, actions },
    yes: { buttonId: 'yes', orderNumber: 2, properties: { label: 'Yes', isDependent: true }, actions },
    no: { buttonId: 'no', orderNumber: 1, properties: { label: 'No', isDependent: true }, actions },
    broken: 'x',
    idle: { buttonId: 'idle', properties: { label: 'Idle' } },
  });
  await openCase();
  await network.answer('actionButton/evaluateExpression', { yes: 1, no: 'false' });
  await expect.poll(getLabels).toEqual(['Yes', '<b>Late']);
});

test('the buttons follow each change of the record on the server', async () => {
  const properties = { label: 'Reopen', isDependent: true };
  setButtons({ go: { buttonId: 'go', properties, actions: { a: open('a') } } });
  const expectNoQuestion = async () => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(network.log.join()).not.toContain('evaluateExpression');
  };
  const evaluate = async (isShown: boolean) => {
    await network.answer('evaluateExpression', { go: isShown });
    await expect.poll(getLabels).toEqual(isShown ? ['Reopen'] : []);
  };
  const record = { id: 'c1', name: 'Oven', status: 'New', date_modified: '2026-01-01T08:00:00Z' };
  app.controller.navigate('Cases/c1');
  await network.answer('Cases/c1', record);
  await evaluate(false);
  // What a form has saved comes from another view.
  const pass = (values: object) =>
    app.syncableViewsManager.triggerViewSync(undefined, { ...record, ...values });
  pass({ status: 'Assigned', date_modified: '2026-01-02T08:00:00Z' });
  await evaluate(true);
  pass({ status: 'Assigned', date_modified: '2026-01-02T08:00:00+00:00' });
  await expectNoQuestion();
  pass({ status: 'New', date_modified: '2026-01-03T08:00:00Z' });
  await evaluate(false);

  app.network.type = 'none';
  pass({ status: 'Assigned' });
  await network.answer('evaluateExpression', {}, 500);
  app.network.type = 'wifi';
  const status = { noConnection: false, isConnecting: false, failedTransactions: 0, totalTransactions: 1 };
  const tell = (news: object) =>
    app.events.trigger('offline:status:update', { ...status, ...news } as OfflineStatus);
  tell({});
  await expectNoQuestion();
  app.events.trigger('offline:tx:success', { tx: { _tx_bean_id: 'c1' } as LogRow });
  await evaluate(true);
  tell({ totalTransactions: 0 });
  await expectNoQuestion();
});

test.each([
  ['continues after a failed step', false, [['second']]],
  ['stops at a failed step if configured', true, []],
])('a button %s', async (_name, stopOnError, opened) => {
  const actions = { b: { ...open('second'), orderNumber: 2 }, a: { ...compute, id: 'a', orderNumber: 1 } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go', stopOnError }, actions } });
  await openCase();
  await page.getByRole('button', { name: 'Go' }).click();
  await network.answer('actionButton/evaluateCalculatedUrl', {}, 500);
  await expect.element(page.getByText('Failed to resolve fields calculations')).toBeVisible();
  expect(openUrl.mock.calls).toEqual(opened);
});

test.each(['compose-email', 'document-merge'])(
  'a button stops when its step "%s" has no connection',
  async (actionType) => {
    const first = { id: 'a', orderNumber: 1, actionType, properties: { id: 'm1' } };
    const actions = { a: first, b: { ...open('second'), orderNumber: 2 } };
    setButtons({ go: { buttonId: 'go', properties: { label: 'Go', stopOnError: true }, actions } });
    await openCase();
    app.network.type = 'none';
    await page.getByRole('button', { name: 'Go' }).click();
    await expect.element(page.getByText('only available when device is online')).toBeVisible();
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(openUrl).not.toHaveBeenCalled();
  },
);

test('tells why the step of an extension has failed, and runs the next one', async () => {
  const { actionButtons } = await app.areas.load('actionButtons');
  const handler = () => Promise.reject(new Error('The robot <b>sleeps</b>.'));
  Object.assign(actionButtons.Actions, { robot: { type: 'robot', handler } });
  const actions = {
    a: { actionType: 'robot', id: 'a', orderNumber: 1 },
    b: { ...open('second'), orderNumber: 2 },
  };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  await page.getByRole('button', { name: 'Go' }).click();
  await expect.element(page.getByText('The robot <b>sleeps</b>.')).toBeVisible();
  await expect.poll(() => openUrl.mock.calls).toEqual([['second']]);
});

test('a button that gives the record away stays until its other steps are done, too', async () => {
  const { actionButtons } = await app.areas.load('actionButtons');
  const handler = vi.fn(async () => {}).mockRejectedValueOnce(new Error('The robot sleeps.'));
  Object.assign(actionButtons.Actions, { robot: { type: 'robot', handler } });
  const actions = {
    a: { actionType: 'assign-record', id: 'a', orderNumber: 1, properties: { id: 'u2', name: 'Kwame' } },
    b: { actionType: 'robot', id: 'b', orderNumber: 2 },
  };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go', stopOnError: true }, actions } });
  await openCase();
  await page.getByRole('button', { name: 'Go' }).click();
  const given = { id: 'c1', name: 'Oven', assigned_user_id: 'u2', _acl: { edit: 'no', fields: {} } };
  for (const _request of ['save', 'refresh']) await network.answer('Cases/c1', given);
  await expect.element(page.getByText('The robot sleeps.')).toBeVisible();
  await page.getByRole('button', { name: 'Go' }).click();
  await expect.poll(getLabels).toEqual([]);
  expect(handler).toHaveBeenCalledTimes(2);
});

test('a button begins again if the user may not take the step that is left', async () => {
  const { actionButtons } = await app.areas.load('actionButtons');
  const call = vi.fn(async () => {});
  Object.assign(actionButtons.Actions, { call: { type: 'call', handler: call } });
  const actions = {
    a: { actionType: 'call', id: 'a', orderNumber: 1 },
    b: { actionType: 'assign-record', id: 'b', orderNumber: 2 },
  };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  app.controller.navigate('Cases/c1');
  await network.answer('Cases/c1', { id: 'c1', name: 'Oven', _acl: { edit: 'no', fields: {} } });
  for (const count of [1, 2]) {
    await page.getByRole('button', { name: 'Go' }).click();
    await expect.poll(() => call.mock.calls).toHaveLength(count);
  }
});

test('a button ends with the session, and neither says nor opens anything over the login screen', async () => {
  const { actionButtons } = await app.areas.load('actionButtons');
  const handler = async () => {
    await app.api
      .callAsync('read', app.api.buildURL('me'))
      .catch((error) => app.error.handleHttpError(error));
    throw new Error('The storage is closed.');
  };
  Object.assign(actionButtons.Actions, { robot: { type: 'robot', handler } });
  const actions = {
    a: { actionType: 'robot', id: 'a', orderNumber: 1 },
    b: { ...open('second'), orderNumber: 2 },
  };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  const show = vi.spyOn(app.alert, 'show');
  await page.getByRole('button', { name: 'Go' }).click();
  await network.answer('/me', { error: 'need_login' }, 401);
  await expect.element(page.getByLabelText('Password')).toBeVisible();
  expect(show.mock.calls.map(([key]) => key)).toEqual(['auth_error']);
  expect(openUrl).not.toHaveBeenCalled();
});

test('runs no step of a button if only the web client supports one of them', async () => {
  const actions = { a: open('a'), b: { actionType: 'constructor' } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  await page.getByRole('button', { name: 'Go' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect
    .poll(() => openUrl.mock.calls.flat())
    .toEqual([expect.stringContaining('/?mobile=0#Cases/c1')]);
});

test.each([
  ['another field', { name: 'Stove', status: 'New' }, ['Assigned'], 'successfully updated'],
  ['the same field', { name: 'Oven', status: 'Rejected' }, [], 'Synchronization conflict'],
])('a button changes a record after a colleague has changed %s', async (_what, theirs, sent, text) => {
  const entry = { fieldName: 'status', isCalculated: false, value: { status: 'Assigned' } };
  const properties = { autoSave: true, fieldsToBeUpdated: { status: entry } };
  const actions = { a: { actionType: 'update-record', properties } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  app.controller.navigate('Cases/c1');
  await network.answer('Cases/c1', { id: 'c1', name: 'Oven', status: 'New', date_modified: '2026-01-01' });
  await page.getByRole('button', { name: 'Go' }).click();
  const record = { id: 'c1', ...theirs, date_modified: '2026-01-02' };
  await network.answer('Cases/c1', { error: 'edit_conflict', record }, 409);
  for (const status of sent) {
    expect(JSON.parse(String((await network.next('Cases/c1')).body))).toEqual({ id: 'c1', status });
    await network.answer('Cases/c1', { ...record, status });
  }
  await network.answer('Cases/c1', record);
  await expect.poll(() => document.querySelector('#alerts')?.textContent).toContain(text);
});

test('a button that changes a removed field says so, and sends nothing', async () => {
  const entry = { fieldName: 'region_c', isCalculated: false, value: { region_c: 'North' } };
  const properties = { autoSave: true, fieldsToBeUpdated: { region_c: entry } };
  const actions = { a: { actionType: 'update-record', properties } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  const sent = network.sent.length;
  await page.getByRole('button', { name: 'Go' }).click();
  await expect.poll(() => document.querySelector('#alerts')?.textContent).toContain('no longer exist');
  expect(network.sent).toHaveLength(sent);
});

test('a button has no e-mail prepared from a record whose changes still wait on the phone', async () => {
  const actions = { a: { actionType: 'compose-email', properties: { id: 'm1' } } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  const log = { findUnsent: async (ids: string[]) => new Set(ids), list: async () => [] };
  const records = { read: async () => ({ name: 'Oven' }) };
  Object.assign(app, { offline: { storage: { log, records } } });
  await page.getByRole('button', { name: 'Go' }).click();
  await expect.poll(() => document.querySelector('#alerts')?.textContent).toContain('waiting changes');
  expect(network.log.join()).not.toContain('evaluateEmailTemplate');
  Object.assign(app, { offline: undefined });
});

test.each([
  ['opens an e-mail that the server has prepared', false],
  ['opens no e-mail over the screen to which the user has gone meanwhile', true],
])('a button %s', async (_what, isGone) => {
  const sendEmail = vi.fn();
  Object.assign(app.deviceServices, { sendEmail });
  const actions = { a: { actionType: 'compose-email', properties: { id: 'm1' } } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  await page.getByRole('button', { name: 'Go' }).click();
  const request = await network.next('evaluateEmailTemplate');
  if (isGone) app.controller.navigate('Accounts');
  await request.answer({ subject: 'Oven' });
  expect(sendEmail).toHaveBeenCalledTimes(isGone ? 0 : 1);
});

test.each([
  ['compose-email', { id: 'm1' }],
  ['open-url', { url: 'https://search.example/' }],
  ['create-record', { module: 'Tasks' }],
  ['update-record', { fieldsToBeUpdated: { status: { fieldName: 'status', value: { status: 'New' } } } }],
])(
  'the step "%s" opens nothing for a user who has left during the step before, but with the next tap',
  async (...row) => {
    const [actionType, properties] = row;
    const sendEmail = vi.fn();
    Object.assign(app.deviceServices, { sendEmail });
    const assign = { actionType: 'assign-record', properties: { id: 'u2', name: 'Kwame' } };
    const actions = {
      a: { id: 'a', orderNumber: 1, ...assign },
      b: { id: 'b', orderNumber: 2, actionType, properties },
    };
    setButtons({ go: { buttonId: 'go', properties: { label: 'Go', stopOnError: true }, actions } });
    const isOpened = () =>
      sendEmail.mock.calls.length + openUrl.mock.calls.length > 0 || /create|edit/.test(location.hash);
    const answerAll = async () => {
      for (let quiet = 0; quiet < 5; quiet += 1) {
        for (const request of network.sent.splice(0)) await request.answer({ id: 'c1', name: 'Oven' });
        await new Promise((resolve) => setTimeout(resolve, 20));
      }
    };
    await openCase();
    await page.getByRole('button', { name: 'Go' }).click();
    await network.next('Cases/c1');
    app.controller.navigate('Accounts');
    await answerAll();
    expect(isOpened()).toBe(false);
    app.controller.navigate('Cases/c1');
    await answerAll();
    await page.getByRole('button', { name: 'Go' }).click();
    await answerAll();
    await expect.poll(isOpened).toBe(true);
  },
);

test('a task created through a link is about the record with the button', async () => {
  const target = { module: 'Tasks', mustLinkRecord: true, link: 'tasks', autoCreate: true };
  const parentAttributes = [{ fieldName: 'name', parentFieldName: 'name' }];
  const actions = { a: { actionType: 'create-record', properties: { ...target, parentAttributes } } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  await page.getByRole('button', { name: 'Go' }).click();
  await network.answer('Cases/c1', { id: 'c1', name: 'Oven' });
  const { body } = await network.next('Cases/c1/link/tasks');
  expect(JSON.parse(String(body))).toMatchObject({ parent_type: 'Cases', parent_id: 'c1' });
});

test('a record created from one without some of its values keeps its defaults, or has none either', async () => {
  const chosen = { last_name: 'name', do_not_call: 'is_escalated', languages: 'type' };
  const parentAttributes = Object.entries({ ...chosen, preferred_channel: 'source' }).map(
    ([fieldName, parentFieldName]) => ({ fieldName, parentFieldName }),
  );
  const properties = { module: 'Contacts', autoCreate: true, parentAttributes };
  const actions = { a: { actionType: 'create-record', properties } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  await page.getByRole('button', { name: 'Go' }).click();
  await network.answer('Cases/c1', { id: 'c1', name: 'Oven', is_escalated: '', type: '', source: '' });
  const body = JSON.parse(String((await network.next('/Contacts')).body));
  expect(body).toMatchObject({ last_name: 'Oven', do_not_call: false, languages: [] });
  expect(body).not.toHaveProperty('preferred_channel');
});

test('creates a record only once, even if the answer is lost and the user presses the button again after a sync', async () => {
  const properties = { module: 'Tasks', autoCreate: true, attributes: [] };
  const parentAttributes = [{ fieldName: 'name', parentFieldName: 'name' }];
  const create = { actionType: 'create-record', properties: { ...properties, parentAttributes } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions: { a: create } } });
  await openCase();
  const press = async () => {
    await page.getByRole('button', { name: 'Go' }).click();
    await network.answer('Cases/c1', { id: 'c1', name: 'Oven' });
    const request = await network.next('/Tasks');
    network.sent.splice(network.sent.indexOf(request), 1);
    return { request, body: JSON.parse(String(request.body)) };
  };
  const first = await press();
  await first.request.fail('error');
  // Meanwhile, the app closes all screens for a sync.
  app.controller.clean({ disposeAll: true });
  await openCase();
  const second = await press();
  expect(second.body).toEqual(first.body);
  await second.request.answer({ error: 'edit_conflict', record: second.body }, 409);
  await expect.element(page.getByText('Task created: Oven')).toBeVisible();
  expect((await press()).body.id).not.toBe(first.body.id);
});

test('creates no second record when the user tries again after a later step has failed', async () => {
  const parentAttributes = [{ fieldName: 'name', parentFieldName: 'name' }];
  const create = { module: 'Tasks', autoCreate: true, parentAttributes };
  const actions = {
    a: { id: 'a', orderNumber: 1, actionType: 'create-record', properties: create },
    b: { id: 'b', orderNumber: 2, ...compute },
  };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Go' }, actions } });
  await openCase();
  for (const [isCreated, status] of [
    [true, 500],
    [false, 200],
    [true, 200],
  ] as const) {
    await page.getByRole('button', { name: 'Go' }).click();
    if (isCreated) {
      await network.answer('Cases/c1', { id: 'c1', name: 'Oven' });
      await network.answer('/Tasks', { id: 't1', name: 'Oven' });
    }
    await network.answer('actionButton/evaluateCalculatedUrl', {}, status);
  }
});

test.each([
  { what: 'is gone', answer: { error: 'not_found' }, status: 404, warnings: 1 },
  { what: 'can not be loaded', answer: 'Busy', status: 503, warnings: 0 },
])('if a template $what, warnings that send the user to the administrator: $warnings', async (row) => {
  const warn = vi.spyOn(app.dialogs, 'showAlert').mockResolvedValue();
  const merge = { actionType: 'document-merge', properties: { id: 't1' } };
  setButtons({ go: { buttonId: 'go', properties: { label: 'Merge' }, actions: { a: merge } } });
  await openCase();
  await app.areas.load('documentMerges');
  await page.getByText('Merge').click();
  await network.answer('DocumentTemplates/t1', row.answer, row.status);
  expect(app.alert.getAll().size).toBeGreaterThan(0);
  expect(warn).toHaveBeenCalledTimes(row.warnings);
});
