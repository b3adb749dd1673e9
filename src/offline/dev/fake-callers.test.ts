import { expect, test } from 'vitest';
import { openMemoryDatabase } from '../../../phone/memory-database';
import { CallerIdStorage } from '../../caller-id/sync/caller-id-storage';
import { app } from '../../framework/app';
import { generateCallerIdRecords, readWantedCallers } from './fake-callers';

test('invented callers replace all others, and include the requested ones', async () => {
  const database = await openMemoryDatabase();
  const callerIdStorage = new CallerIdStorage(async () => database);
  Object.assign(app, { areas: { load: async () => ({ callerIdStorage }) } });
  await generateCallerIdRecords(5);
  await generateCallerIdRecords(3, readWantedCallers('9223372036854775807-Ann; 9223372036854775807-Bob'));
  expect(await callerIdStorage.getRecords({ phoneNumber: '9223372036854775807' })).toMatchObject([
    { name: 'Ann', module: 'Contacts', phoneNumbers: ['9223372036854775807'] },
  ]);
  const callers = await callerIdStorage.getRecords();
  expect(callers).toHaveLength(3);
  const [, second] = callers;
  expect(await callerIdStorage.getRecords({ limit: 1, offset: 1 })).toEqual([second]);
  expect(await callerIdStorage.getRecords({ idList: [String(second?.id)] })).toEqual([second]);
  database.close();
});

test.each(['49', '49-', 'x-Ann', '1-Ann;'])('rejects "%s" as a list of callers', (text) => {
  expect(readWantedCallers(text)).toBeUndefined();
});
