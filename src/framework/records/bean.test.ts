import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { lastRequest, requests, setUpApp } from './test-app';

beforeEach(setUpApp);

const stored = { id: 'a1', name: 'Lime', status: 'Old', date_modified: 'monday' };

test('values given to a new record survive its making; fields without one get their default', () => {
  const record = app.data.createBean('Accounts', { name: 'Lime', employees: 5 });
  expect(record.attributes).toEqual({ name: 'Lime', employees: 5, status: 'New' });
  expect(record.getSynced()).toEqual({ name: 'Lime', employees: 5 });
  expect(record.syncLabels).toBeNull();
  expect(app.data.createBean('Accounts', { id: 'a1' }).attributes).toEqual({ id: 'a1' });
});

test('a record is stored with the fields that it names and the user may change, then knows the rest', () => {
  const record = app.data.createBean('Accounts', { name: 'Lime', assigned_user_id: 'u1', rating: 3 });
  const success = vi.fn();
  record.save(null, { fields: ['name', 'assigned_user_id', 'rating'], success });
  expect(lastRequest()).toMatchObject({ line: 'create Accounts', body: { name: 'Lime' } });
  lastRequest().answer(stored);
  expect(success).toHaveBeenCalledWith(record, stored, expect.anything());
  expect(record.id).toBe('a1');
  expect(record.getChangeDiff(record.getSynced())).toEqual({});

  record.set({ name: 'Lemon' });
  expect(record.changedAttributes(record.getSynced())).toEqual({ name: 'Lime' });
  record.save(null, { fields: Object.keys(record.getChangeDiff(record.getSynced())) });
  expect(lastRequest()).toMatchObject({
    line: 'update Accounts/a1',
    body: { id: 'a1', name: 'Lemon' },
    options: { headers: { 'X-TIMESTAMP': 'monday' } },
  });
});
