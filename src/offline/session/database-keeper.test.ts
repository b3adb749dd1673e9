import { beforeAll, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';
import { DatabaseKeeper } from './database-keeper';

beforeAll(startServices);

test('a user who signs out is only asked about changes that the server does not take', async () => {
  const server = new TestServer();
  const phone = await TestPhone.create(server);
  const { changes } = phone.layers.storage;
  for (const id of ['a1', 'a2', 'a3']) await changes.create('Accounts', { id, name: id });
  server.fault = { in: 0, fault: { status: 403 } };
  const showConfirm = vi.fn(async () => true);
  Object.assign(app, { dialogs: { showConfirm } });
  await new DatabaseKeeper(phone.layers).confirmSignOut();
  expect((await phone.readLog()).map((row) => row._tx_bean_id)).toEqual(['a1']);
  expect(showConfirm).toHaveBeenCalledOnce();
});
