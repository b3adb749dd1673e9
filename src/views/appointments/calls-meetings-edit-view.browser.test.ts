import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { buildCallRoute } from '../../plugins/call-route';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { duplicateRecord } from '../actions/duplicate-record';
import { editSeries } from '../actions/edit-series';
import type { EditView } from '../edit/edit-view';
import appointments from '.';
import { CallsMeetingsEditView } from './calls-meetings-edit-view';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(appointments);
});

const stored = {
  id: 'm1',
  name: 'Tasting',
  repeat_parent_id: 'm0',
  date_modified: '2026-06-01T09:00:00Z',
  date_start: '2026-07-01T09:00:00Z',
  date_end: '2026-07-01T11:00:00Z',
  invitees: { records: [{ id: 'u1', _module: 'Users', _link: 'users', name: 'Ann' }], next_offset: {} },
};

function getForm(): EditView {
  const form = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (!(form instanceof CallsMeetingsEditView)) throw new Error('There is no form.');
  return form;
}

test('moves the end when the user changes the start, but not when the meeting is loaded', async () => {
  app.controller.navigate('Meetings/m1/edit');
  await network.answer('Meetings/m1', stored);
  const { model } = getForm();
  expect(model?.get('date_end')).toBe(stored.date_end);
  model?.set('date_start', '2026-07-02T09:00:00Z');
  expect(model?.get('date_end')).toBe('2026-07-02T09:30:00.000Z');
});

test('a new meeting is not saved with an end that the user has cleared', async () => {
  app.controller.navigate('Meetings/create');
  await expect.poll(getForm).toBeDefined();
  const form = getForm();
  form.model?.set({ name: 'Tasting', date_end: '' });
  network.sent.length = 0;
  expect((await form.save()).result).toBe('invalid');
  expect([form.model?.get('date_end'), network.sent]).toEqual(['', []]);
});

test('a series moves to another weekday with its first event, and back, but not with a single one', async () => {
  const [monday, tuesday] = [6, 7].map((day) => new Date(2026, 6, day, 12).toISOString());
  const weekly = { ...stored, repeat_type: 'Weekly', repeat_dow: '1', date_start: monday };
  app.controller.navigate('Meetings/m1/edit');
  await network.answer('Meetings/m1', weekly);
  const event = getForm();
  event.model?.set('date_start', tuesday);
  expect(event.model?.get('repeat_dow')).toBe('1');

  await editSeries({}, app.data.createBean('Meetings', weekly));
  await network.answer('Meetings/m0', { ...weekly, id: 'm0', repeat_parent_id: '' });
  const series = app.controller.layoutManager.getLayouts().at(-1)?.getMainView() as EditView;
  expect(series).not.toBe(event);
  // The user clears the day before choosing another one.
  for (const start of ['', tuesday]) series.model?.set('date_start', start);
  expect(series.model?.get('repeat_dow')).toBe('2');
  series.model?.set('date_start', monday);
  expect(series.model?.get('repeat_dow')).toBe('1');
});

test.each<[string, object, string[]]>([
  ['has moved, because they are gone', { date_start: '2026-07-02T09:00:00Z' }, ['#Meetings']],
  ['has not moved', { location: 'Room 2' }, ['#Meetings/m1', '#Meetings/m2']],
])(
  'Back leads to the events that were open before a series was changed, unless it %s',
  async (_what, values, addresses) => {
    const weekly = { ...stored, repeat_type: 'Weekly', repeat_dow: '3', repeat_count: 3 };
    app.controller.navigate('Meetings');
    for (const id of ['m2', 'm1']) {
      app.controller.navigate(`Meetings/${id}`);
      await network.answer(`Meetings/${id}`, { ...weekly, id });
    }
    await editSeries({}, app.data.createBean('Meetings', weekly));
    const first = { ...weekly, id: 'm0', repeat_parent_id: '' };
    await network.answer('Meetings/m0', first);
    const form = app.controller.layoutManager.getLayouts().at(-1)?.getMainView() as EditView;
    form.model?.set(values);
    const save = form.save();
    await network.answer('Meetings/m0', { ...first, ...values });
    expect((await save).result).toBe('saved');
    await expect.poll(() => location.hash).toBe('#Meetings/m0');
    for (const address of addresses) {
      app.controller.goBack();
      await expect.poll(() => location.hash).toBe(address);
    }
  },
);

test('a form about a series that the server does not have yet stays about all events when it is sent', async () => {
  const [monday, tuesday] = [6, 7].map((day) => new Date(2026, 6, day, 12).toISOString());
  const { date_modified, ...unsent } = { ...stored, repeat_parent_id: '', repeat_type: 'Weekly' };
  app.controller.navigate('Meetings/m1/edit');
  await network.answer('Meetings/m1', { ...unsent, repeat_dow: '1', date_start: monday });
  const { model } = getForm();
  model?.set({ date_modified });
  model?.set('date_start', tuesday);
  expect(model?.get('repeat_dow')).toBe('2');
  model?.set('date_start', monday);
  model?.set('location', 'Room 2');
  getForm().save();
  const { url, body } = await network.next('Meetings/m1');
  expect([url, Object.keys(JSON.parse(String(body)))]).toEqual([
    expect.stringContaining('all_recurrences=true'),
    expect.not.arrayContaining(['repeat_dow']),
  ]);
});

test.each([
  ['that the server has needs a connection', stored.date_modified, 'offline'],
  ['that waits to be sent does not', undefined, 'saved'],
])('changing a whole series %s', async (_which, date_modified, result) => {
  const series = { ...stored, repeat_parent_id: '', repeat_type: 'Weekly', date_modified };
  await editSeries({}, app.data.createBean('Meetings', series));
  await network.answer('Meetings/m1', series);
  const form = app.controller.layoutManager.getLayouts().at(-1)?.getMainView() as EditView;
  form.model?.set('location', 'Room 2');
  // The connection can also go while the form is being saved.
  const apiOptions = { neverWaits: result === 'offline' };
  expect(form.getModelSaveOptions([])).toMatchObject({ apiOptions });
  Object.assign(app, { network: { type: 'none' } });
  const save = form.save([], { skipResultHandling: true });
  if (result === 'saved') await network.answer('Meetings/m1', series);
  expect(await save).toEqual({ result });
  const destroy = vi.spyOn(form.model as TarvoBean, 'destroy').mockReturnValue(undefined);
  (form as CallsMeetingsEditView).deleteAllOccurrences();
  expect(destroy).toHaveBeenCalledWith(expect.objectContaining({ apiOptions }));
});

test('a restored draft of a logged call keeps what the user had entered', async () => {
  const start = '2026-07-01T09:00:00.000Z';
  const startedOn = Date.parse(start);
  const call = { phone: '1', direction: 'Outbound', startedOn, endedOn: startedOn + 300_000 };
  app.controller.navigate(buildCallRoute(call));
  await expect.poll(getForm).toBeDefined();
  const { model, unsaved } = getForm();
  expect(model?.attributes).toMatchObject({ date_start: start, date_end: '2026-07-01T09:05:00.000Z' });
  unsaved?.begin();
  model?.set({ name: 'About the ovens', date_end: '2026-07-01T09:20:00.000Z' });
  // The session expires.
  app.controller.clean({ disposeAll: true });
  app.navigation.manager.refresh();
  expect(getForm().model?.attributes).toMatchObject({
    name: 'About the ovens',
    date_start: start,
    date_end: '2026-07-01T09:20:00.000Z',
    status: 'Held',
  });
  expect(getForm().unsaved?.enteredFields.slice().sort()).toEqual(['date_end', 'name']);
});

test.each([
  ['Held', ['Planned', 'Held']],
  ['', ['Planned', 'Done']],
])('logs a call with the status "%s" in a company with %j', async (status, statuses) => {
  vi.spyOn(app.lang, 'getAppListKeys').mockReturnValue(statuses);
  app.controller.navigate(buildCallRoute({ phone: '1', direction: 'Outbound' }));
  await expect.poll(getForm).toBeDefined();
  expect(getForm().model?.get('status')).toBe(status);
});

test.each([
  [
    { repeat_type: 'Weekly', repeat_dow: '1' },
    { repeat_dow: '1', repeat_selector: 'None' },
  ],
  [{ repeat_type: 'Monthly' }, { repeat_selector: 'None' }],
])('invites the guests of a meeting with %j to its copy, which gets %j', async (rule, copied) => {
  app.controller.navigate('Meetings/m1');
  const record = app.data.createBean('Meetings', { id: 'm1' });
  duplicateRecord({}, record);
  const series = { repeat_interval: 1, repeat_selector: '', repeat_count: 3 };
  await network.answer('Meetings/m1', { ...stored, ...series, ...rule, send_invites: true });
  await expect
    .poll(() => getForm().model?.toJSON({ fields: ['invitees'] }))
    .toMatchObject({ users: { add: [{ id: 'u1' }] } });
  expect(getForm().model?.has('repeat_parent_id')).toBe(false);
  expect(getForm().model?.get('send_invites')).toBe(false);

  getForm().model?.set('send_invites', true);
  getForm().save();
  const { body } = await network.next('/Meetings?');
  expect(JSON.parse(String(body))).toMatchObject(copied);
  // The server only sends invitations once it has the guests.
  expect(Object.keys(JSON.parse(String(body)))).toEqual(expect.not.arrayContaining(['send_invites']));
});

test('shows the person from whose record a meeting is created as a guest', async () => {
  app.controller.navigate('Contacts/c1/link/meetings/create');
  const ann = { id: 'c1', full_name: 'Ann Lee', account_id: 'a1', account_name: 'Harbour Bakery' };
  await network.answer('Contacts/c1', ann);
  await expect
    .poll(() =>
      getForm()
        .model?.getRecords('invitees')
        ?.map(({ id }) => id),
    )
    .toEqual(['c1']);
  expect(getForm().model?.get('parent_name')).toBe('Harbour Bakery');
  expect(getForm().hasUnsavedChanges()).toBe(false);
});

test.each([
  ['', async () => {}],
  [
    ' before the connection is back',
    async (ann: object) => {
      app.events.trigger('network:changed');
      await network.answer('Contacts/c1', ann);
    },
  ],
  [
    ' before the session ends',
    async (ann: object) => {
      app.controller.clean({ disposeAll: true });
      app.navigation.manager.refresh();
      await network.answer('Contacts/c1', ann);
    },
  ],
])(
  'a meeting is not linked to the person whom the user has removed from its guests%s',
  async (_when, goOn) => {
    const ann = { id: 'c1', full_name: 'Ann Lee', account_id: 'a1', account_name: 'Harbour Bakery' };
    Object.assign(app, { network: { type: 'none' } });
    app.controller.navigate('Contacts/c1/link/meetings/create');
    await network.answer('Contacts/c1', { ...ann, date_modified: 'monday', _is_whole: 0 });
    const getGuests = () => getForm().model?.getRecords('invitees');
    await expect.poll(() => getGuests()?.length).toBe(1);
    Object.assign(app, { network: { type: 'wifi' } });
    getForm().unsaved?.begin();
    getForm().model?.set('name', 'Tasting');
    getGuests()?.remove('c1');
    await goOn(ann);
    await expect.poll(() => getForm().model?.get('parent_name')).toBe('Harbour Bakery');
    expect(getGuests()).toHaveLength(0);
    getForm().save();
    expect((await network.next('Meetings?')).url).not.toContain('link');
  },
);

test('a meeting is not linked to a removed person who was loaded after the user had added a guest', async () => {
  app.controller.navigate('Contacts/c1/link/meetings/create');
  await network.next('Contacts/c1');
  const getGuests = () => getForm().model?.getRecords('invitees');
  getForm().unsaved?.begin();
  getForm().model?.set('name', 'Tasting');
  getGuests()?.add({ id: 'u2', name: 'Max', _module: 'Users', _link: 'users' });
  await network.answer('Contacts/c1', { id: 'c1', full_name: 'Ann Lee' });
  await expect.poll(() => getGuests()?.length).toBe(2);
  getGuests()?.remove('c1');
  getForm().save();
  expect((await network.next('Meetings?')).url).not.toContain('link');
});

test.each([
  ['', 0],
  [' before it was loaded', 1],
  [' before it was loaded, and saved at once', 2],
])('a call is not linked to the account that the user has replaced%s', async (_when, stepsBefore) => {
  app.controller.navigate('Accounts/a1/link/calls/create');
  await network.next('Accounts/a1');
  const replace = () => {
    getForm().unsaved?.begin();
    getForm().model?.set({ name: 'Ovens', parent_type: 'Accounts', parent_id: 'a2', parent_name: 'Mill' });
  };
  const save = () => {
    getForm().save();
  };
  const load = async () => {
    await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  };
  const steps = [replace, save];
  for (const step of [...steps.slice(0, stepsBefore), load, ...steps.slice(stepsBefore)]) await step();
  const { url, body } = await network.next('Calls?');
  expect([url.includes('link'), JSON.parse(String(body)).parent_id]).toEqual([false, 'a2']);
});

test('a subject that the user is typing is not replaced when the person arrives', async () => {
  app.controller.navigate('Contacts/c1/link/calls/create');
  await network.next('Contacts/c1');
  const subject = page.getByLabelText('Subject');
  await userEvent.type(subject, 'Tast');
  await network.answer('Contacts/c1', { id: 'c1', full_name: 'Ann Lee' });
  await expect.poll(() => getForm().model?.get('invitees')).toHaveLength(1);
  await userEvent.type(subject, 'ing');
  await expect.element(subject).toHaveValue('Tasting');
});

test('applies later changes to the whole series when only the invitations failed', async () => {
  app.controller.navigate('Meetings/create');
  await expect.poll(getForm).toBeDefined();
  const form = getForm();
  form.model?.set({ name: 'Round', repeat_type: 'Weekly', repeat_count: 3, send_invites: true });
  const save = form.save();
  await network.answer('Meetings', { id: 'm2', name: 'Round', repeat_type: 'Weekly' });
  await network.answer('Meetings/m2', {}, 500);
  await save;
  form.model?.set('location', 'Room 2');
  form.save();
  expect((await network.next('Meetings/m2')).url).toContain('all_recurrences=true');
});

test('invites the guests once, even if the phone repeats the request by itself', async () => {
  app.controller.navigate('Meetings/create');
  await expect.poll(getForm).toBeDefined();
  const form = getForm();
  form.model?.set({ name: 'Round', send_invites: true });
  form.save();
  const created = { id: 'm2', name: 'Round', date_modified: '2026-07-01T09:00:00Z' };
  await network.answer('Meetings', created);
  const invited = { ...created, date_modified: '2026-07-01T09:00:01Z', send_invites: true };
  await network.answer('Meetings/m2', { error: 'edit_conflict', record: invited }, 409);
  // The form closes, and the meeting opens.
  expect((await network.next('Meetings/m2')).method).toBe('GET');
});

test('requires a day for a monthly recurrence', async () => {
  app.controller.navigate('Meetings/create');
  await page.getByRole('button', { name: 'Repeats' }).click();
  await page.getByLabelText('Repeats').selectOptions('Monthly');
  await page.getByLabelText('On which day').selectOptions('A weekday');
  await page.getByLabelText('Times').fill('3');
  await page.getByText('Done').click();
  await page.getByLabelText('Which one').selectOptions('Last');
  await page.getByLabelText('Day', { exact: true }).selectOptions('Friday');
  await page.getByText('Done').click();
  await expect.element(page.getByRole('button', { name: 'Repeats' })).toHaveTextContent('Monthly');
  expect(getForm().model?.attributes).toMatchObject({ repeat_ordinal: 'last', repeat_unit: 'Fri' });
});
