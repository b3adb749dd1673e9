import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';

let server: TestServer;
let phone: TestPhone;

beforeAll(startServices);
afterAll(() => vi.useRealTimers());

beforeEach(async () => {
  Object.assign(app, { network: { type: 'wifi' } });
  server = new TestServer();
  phone = await TestPhone.create(server);
  for (const id of ['a1', 'a2', 'a3']) {
    await server.act('POST Accounts', { id, name: id });
    await phone.layers.storage.copies.save({ module: 'Accounts', records: [{ id, name: id }] });
  }
});

const rename = (id: string, name: string) => phone.layers.storage.changes.update('Accounts', { id, name });

/** What still waits: the record, and what is noted of it. */
const listWaiting = async () =>
  (await phone.readLog()).map(({ _tx_bean_id, _tx_error }) => [_tx_bean_id, _tx_error]);

async function sync(): Promise<void> {
  vi.setSystemTime(Date.now() + 60_000);
  await phone.layers.syncManager.sync();
  await settle();
}

test('a change that alone gets no answer holds back no other, and is sent when it can be', async () => {
  for (const id of ['a1', 'a2', 'a3']) await rename(id, 'Mill');
  server.blockedId = 'a1';
  await sync();
  // It could be the connection.
  expect(await listWaiting()).toEqual([
    ['a1', null],
    ['a2', null],
    ['a3', null],
  ]);
  await sync();
  expect(await listWaiting()).toEqual([['a1', '504']]);
  server.blockedId = undefined;
  await sync();
  expect(await listWaiting()).toEqual([]);
});

test('a record that somebody else has deleted leaves every screen, and the user learns what was lost', async () => {
  const show = vi.spyOn(app.alert, 'show');
  const onChange = vi.fn();
  app.events.on('offline:data:updated', onChange);
  await rename('a1', 'Mill');
  await server.act('DELETE Accounts/a1');
  await sync();
  expect(await listWaiting()).toEqual([]);
  expect(onChange).toHaveBeenCalledWith(expect.objectContaining({ action: 'delete', id: 'a1', status: 404 }));
  expect(show.mock.calls).toEqual([['lost_record_a1', expect.objectContaining({ level: 'warning' })]]);
});
