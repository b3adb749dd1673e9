/*
 * Drives deleting and closing of records through faked server traffic. A test starts an action,
 * reads the request from the shared requests array, then answers or fails it by hand and checks
 * what the list or record shows afterwards. Checks placed between request and answer prove that
 * nothing changes too early. The counts of requests rely on an array that is empty when a test
 * starts.
 */
import '../../styles';
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { lastRequest, requests } from '../../framework/records/test-app';
import { answerPage, makeAccounts, openList } from '../list/test-list';
import { closeRecord } from './close-record';
import { deleteRecord } from './delete-record';
import { setUpActions } from './test-actions';

beforeEach(setUpActions);

const getItems = () =>
  [...document.querySelectorAll<HTMLElement>('article')].map(({ dataset }) => dataset.id);

async function press(selector: string): Promise<void> {
  // The element may not be rendered yet, for example the delete action after the grip is pressed,
  // so this polls before clicking.
  await expect.poll(() => document.querySelector(selector)).not.toBeNull();
  document.querySelector<HTMLElement>(selector)?.click();
}

test('keeps a record in the list until the server has deleted it or no longer has it', async () => {
  const list = await openList();
  answerPage(makeAccounts(3));
  const remove = async (id: string) => {
    // Without emptying the array, the poll below would pass at once on the request of an earlier
    // deletion.
    requests.length = 0;
    await press(`[data-id="${id}"] .grip`);
    await press(`[data-id="${id}"] [action="delete"]`);
    await expect.poll(() => requests.length).toBeTruthy();
    expect(lastRequest().line).toBe(`delete Accounts/${id}`);
    return lastRequest();
  };
  // A failure with 500 leaves all three records in place, while 404 means that the server has no
  // such record, so a0 goes as if it had been deleted.
  (await remove('a0')).fail(500);
  expect(getItems()).toEqual(['a0', 'a1', 'a2']);
  (await remove('a0')).fail(404, { error: 'not_found' });
  expect(getItems()).toEqual(['a1', 'a2']);
  const deletion = await remove('a1');
  expect(getItems()).toEqual(['a1', 'a2']);
  deletion.answer({ id: 'a1' });
  expect(getItems()).toEqual(['a2']);
  list.dispose();
});

test('deletes a single recurring event or the whole series', () => {
  const list = { _deleteRecord: vi.fn(), loadData: vi.fn() };
  const call = app.data.createBean('Calls', { id: 'c1', repeat_type: 'Weekly', date_modified: '2026-06-01' });
  // The callback runs before the mock returns its promise, so deleteRecord has already acted on
  // the choice when it returns. Index 0 deletes the single event, index 1 the series.
  const choose = (choice: number) =>
    vi.mocked(app.dialogs.showActionSheet).mockImplementation(async (_labels, options) => {
      options?.onSelectCb?.(choice);
      return choice;
    });
  choose(0);
  deleteRecord(list, call);
  expect(list._deleteRecord).toHaveBeenCalledWith(call);
  // A single event is left to the list's own _deleteRecord, which is a mock here, so no request
  // goes out.
  expect(requests).toEqual([]);

  choose(1);
  deleteRecord(list, call);
  expect(lastRequest()).toMatchObject({
    line: 'delete Calls/c1',
    params: { all_recurrences: true },
    options: { neverWaits: true },
  });
  // The reload has to wait for the answer, or it could fetch events that are still being deleted.
  expect(list.loadData).not.toHaveBeenCalled();
  lastRequest().answer({ id: 'c1' });
  expect(list.loadData).toHaveBeenCalledWith({ forceFetch: true });
  // The events may be gone, also if only the answer was lost.
  deleteRecord(list, call);
  lastRequest().fail(0, {});
  expect(list.loadData).toHaveBeenCalledTimes(2);
  // The server doesn't have it yet.
  call.unset('date_modified');
  // The mocked choice is still 1, so this deletes the series again. Without date_modified,
  // reachSeries sets neverWaits to false.
  deleteRecord(list, call);
  expect(lastRequest().options).toMatchObject({ neverWaits: false });
});

test.each([
  [
    'leaves a list of open calls',
    { $not_in: ['Held', 'Not Held'] },
    200,
    { ids: ['c2'], offset: 1, status: 'Held' },
  ],
  ['leaves a list of planned calls', { $in: ['Planned'] }, 200, { ids: ['c2'], offset: 1, status: 'Held' }],
  ['stays in any other list', { $not_in: [] }, 200, { ids: ['c1', 'c2'], offset: 2, status: 'Held' }],
  [
    'is open again when the server rejects the change',
    { $not_in: ['Held'] },
    500,
    { ids: ['c1', 'c2'], offset: 2, status: 'Planned' },
  ],
])('a closed call %s', async (_name, status, answer, expected) => {
  const records = ['c1', 'c2'].map((id) => ({ id, status: 'Planned' }));
  const collection = app.data.createBeanCollection('Calls', records);
  // Both records count as loaded. When one leaves the list, the offset must drop from 2 to 1.
  Object.assign(collection, { offset: 2, next_offset: 2 });
  // closeRecord prefers this filter to the collection's filterDef. Held is missing from $in
  // ['Planned'] and present in $not_in ['Held', 'Not Held'], so the call goes in both cases. An
  // empty $not_in excludes nothing, so it stays.
  const list = { collection, getCurrentState: () => ({ filter: [{ status }] }) };
  const call = collection.models[0] ?? app.data.createBean('Calls');
  const closing = closeRecord(list, call);
  expect(lastRequest()).toMatchObject({ line: 'update Calls/c1', body: { id: 'c1', status: 'Held' } });
  // A rejected save doesn't reject closeRecord, which catches the error. The status is Planned
  // again by then, so the call stays although the filter excludes Held.
  if (answer === 200) lastRequest().answer({ id: 'c1', status: 'Held' });
  else lastRequest().fail(answer);
  await closing;
  const { offset } = collection;
  expect({ ids: collection.map(({ id }) => id), offset, status: call.get('status') }).toEqual(expected);
});

test('a closed call that another user has renamed meanwhile is closed anyway', async () => {
  const call = app.data.createBean('Calls', { id: 'c1', status: 'Planned', date_modified: '1' });
  const closing = closeRecord({}, call);
  lastRequest().fail(409, { record: { id: 'c1', name: 'Renamed', status: 'Planned', date_modified: '2' } });
  // The status in the conflict is still Planned, as it was before closing, so the change is sent a
  // second time without the user. The new name comes from the record in the 409 answer.
  await expect.poll(() => requests).toHaveLength(2);
  lastRequest().answer({ id: 'c1', status: 'Held' });
  await closing;
  expect(call.attributes).toMatchObject({ name: 'Renamed', status: 'Held' });
});

test('shows the status that another user has chosen meanwhile, and closes the call at the next try', async () => {
  const call = app.data.createBean('Calls', { id: 'c1', status: 'Planned', date_modified: '1' });
  const showAlert = vi.spyOn(app.alert, 'show');
  const closing = closeRecord({}, call);
  // Here the other user changed the status itself, so theirs is kept and a warning is shown
  // instead of a second request.
  lastRequest().fail(409, { record: { id: 'c1', status: 'Not Held', date_modified: '2' } });
  await closing;
  expect(call.get('status')).toBe('Not Held');
  expect(showAlert).toHaveBeenCalledTimes(1);
  const nextTry = closeRecord({}, call);
  lastRequest().answer({ id: 'c1', status: 'Held' });
  await nextTry;
  // Two requests for two tries show that the conflict wasn't retried by itself.
  expect([requests.length, call.get('status')]).toEqual([2, 'Held']);
  expect(showAlert).toHaveBeenCalledTimes(1);
});
