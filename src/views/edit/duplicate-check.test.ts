/*
 * Checks that confirmDuplicates gives the server less time when an earlier call has been without
 * an answer for a while.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RecordRequests } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { ServerCalls } from '../../offline/requests/server-calls';
import { startApp } from '../../test-app';
import { confirmDuplicates } from './duplicate-check';

test('a new record waits only some seconds for its duplicates if the server has been silent before', async () => {
  const network = startApp();
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  // The request stub can be aborted but never answers, so the call for the server time below stays
  // open.
  const server = new ServerCalls({} as RecordRequests, () => ({ abort() {} }) as never);
  Object.assign(app, { offline: { layers: { server } }, offlineEnabled: true });
  onTestFinished(() => void Object.assign(app, { offline: undefined, offlineEnabled: false }));
  void server.getServerTime();
  const check = async () => {
    const isConfirmed = confirmDuplicates(app.data.createBean('Accounts', { name: 'Bakery' }), 'a1');
    const request = await network.next('duplicateCheck');
    // A timeout counts as a lost connection. With offline use enabled the record is then confirmed
    // without a question.
    await request.fail('timeout');
    expect(await isConfirmed).toBe(true);
    return request.timeout;
  };
  expect(await check()).toBe(30_000);
  // Eight seconds of silence shorten the wait from 30 to 5 seconds.
  now.mockReturnValue(8000);
  expect(await check()).toBe(5000);
});
