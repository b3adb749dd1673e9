import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../../../server/test-client.ts';
import { type Fault, FaultyNetwork } from '../../framework/api/faulty-network';
import { RestClient } from '../../framework/api/rest-client';
import { createMemoryStore } from '../../framework/api/tokens';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { startApp } from '../../test-app';
import { SaveProgress } from './save-progress';

const data = {
  records: {
    Opportunities: [{ id: 'deal', name: 'Ovens' }],
    RevenueLineItems: [
      { id: 'kept', name: 'Oven', opportunity_id: 'deal', quantity: 1, likely_case: 5 },
      { id: 'gone', name: 'Table', opportunity_id: 'deal', quantity: 1, likely_case: 5 },
    ],
  },
  links: {},
};

let server: TestServer;
let colleague: TestClient;
let network: FaultyNetwork;
const showConfirm = vi.fn();

beforeAll(async () => {
  server = await startServer({ data });
  colleague = await server.signIn('max');
});
afterAll(() => server.close());

beforeEach(async () => {
  await server.control.send('POST reset');
  startApp();
  network = new FaultyNetwork();
  const keyValueStore = createMemoryStore();
  keyValueStore.set('AuthAccessToken', (await server.signIn('max')).tokens.access_token);
  app.api = new RestClient({
    http: network.http,
    keyValueStore,
    serverUrl: `${server.url}/rest/v11_20`,
  });
  Object.assign(app, {
    dialogs: { showConfirm },
    network: { type: 'wifi' },
    controller: { layoutManager: { invalidateLayouts: vi.fn() } },
  });
  showConfirm.mockReset();
});

const readItems = async () => {
  const { body } = await colleague.send('GET Opportunities/deal/link/revenuelineitems');
  return body.records;
};

const faults: [fault: Fault, place: number][] = (['cut off', 'refused', 'answer lost'] as const).flatMap(
  (fault) => [0, 1, 2, 3].map((place): [Fault, number] => [fault, place]),
);

test.each(faults)('%s at write %i: saving again does the rest, and nothing twice', async (fault, place) => {
  const deal = app.data.createBean('Opportunities', { id: 'deal' });
  const [kept, gone]: TarvoBean[] = (await readItems())
    .toSorted((a: { id: string }, b: { id: string }) => b.id.localeCompare(a.id))
    .map((values: object) => app.data.createBean('RevenueLineItems', { ...values }));
  kept?.set({ quantity: 3 });
  const added = app.data.createRelatedBean(deal, null, 'revenuelineitems', {
    name: 'Chair',
    likely_case: 7,
    date_closed: '2027-01-01',
  });
  const progress = new SaveProgress({ syncAlert() {} });
  const call = vi.fn(async () => app.api.callAsync('create', app.api.buildURL('Accounts'), { name: 'Mill' }));
  const save = async () => {
    if (!kept || !gone) throw new Error('The line items are missing');
    await progress.once('account', call);
    await progress.save(kept);
    await progress.save(added);
    await progress.delete(gone);
  };

  network.failWrite(fault, place);
  await expect(save()).rejects.toBeDefined();
  if (place > 0) expect(call).toHaveBeenCalledTimes(1);
  added.set({ quantity: 2 });
  await save();
  expect(await readItems()).toHaveLength(2);
  expect(await readItems()).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ id: 'kept', quantity: 3 }),
      expect.objectContaining({ id: added.id, name: 'Chair', quantity: 2 }),
    ]),
  );
  expect(showConfirm).not.toHaveBeenCalled();
  const count = network.writes.length;
  await save();
  expect(network.writes).toHaveLength(count);
});
