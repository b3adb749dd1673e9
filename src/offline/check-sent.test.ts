import { beforeAll, expect, test, vi } from 'vitest';
import { app } from '../framework/app';
import { checkSent, findUnsentDocument, findUnsentRecord } from './check-sent';
import { startServices, TestPhone } from './simulation/test-phone';
import { TestServer } from './simulation/test-server';

beforeAll(startServices);

const contact = { module: 'Contacts', id: 'c1' };

test.each<[what: string, change: () => unknown, told?: string]>([
  ['star of the account', () => app.api.favorite('Accounts', 'a1', true)],
  ['name of another account', () => app.api.records('update', 'Accounts', { id: 'a2', name: 'Forge' })],
  ['name of the account', () => app.api.records('update', 'Accounts', { id: 'a1', name: 'Mill' }), '“Mill”'],
])('a letter for a contact after the server has refused a new %s', async (_what, change, told) => {
  const server = new TestServer();
  for (const id of ['a1', 'a2']) await server.act('POST Accounts', { id, name: 'Bakery' });
  await server.act('POST Contacts', { id: 'c1', last_name: 'Li', account_id: 'a1' });
  const { layers } = await TestPhone.create(server);
  Object.assign(app, {
    offline: { layers, storage: layers.storage },
    overlayManager: { show() {}, hide() {} },
  });
  for (const path of ['Accounts/a1', 'Accounts/a2', 'Contacts/c1']) {
    const [module = '', id] = path.split('/');
    await app.data.createBean(module, { id }).fetchAsync({ view: 'detail' });
  }
  Object.assign(app, { network: { type: 'none' } });
  change();
  await expect.poll(() => layers.storage.log.list()).toHaveLength(1);
  Object.assign(app, { network: { type: 'wifi' } });
  server.fault = { in: 0, fault: { status: 403 } };
  await layers.push.syncNow().catch(() => {});
  vi.mocked(app.alert.show).mockClear();
  expect(await checkSent([contact])).toBe(!told);
  expect(await findUnsentRecord(contact)).toBeUndefined();
  const shown = vi.mocked(app.alert.show).mock.lastCall?.[1];
  expect(shown?.messages ?? '').toContain(told ?? '');
  // There, the user can correct the change or take it back.
  expect(shown?.link).toEqual(told && expect.objectContaining({ href: '#Offline/TxLog' }));
});

test('documents can still be mailed and signed when the database of the device fails', async () => {
  const findUnsent = () => Promise.reject(new Error('disk I/O error'));
  Object.assign(app, { offline: { storage: { log: { findUnsent } } } });
  expect(await findUnsentDocument(['d1'])).toBeUndefined();
});
