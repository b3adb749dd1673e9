/*
 * Checks that the requests a form sends besides its own record survive a broken connection and
 * take effect once. Each test resets the server, gives the app a client whose requests pass
 * through a `FaultyNetwork`, and repeats the same upload, two saves and deletion until they
 * succeed. One `SaveProgress` lives through all attempts, since it remembers what is done. The
 * results are read by a second client with its own connection.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../../../server/test-client.ts';
import { RestClient } from '../../framework/api/rest-client';
import { type Fault, FaultyNetwork } from '../../framework/api/test-faulty-network';
import { createMemoryStore } from '../../framework/api/tokens';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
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
  });
  showConfirm.mockReset();
});

const readItems = async () => {
  const { body } = await colleague.send('GET Opportunities/deal/link/revenuelineitems');
  return body.records;
};

const faults: Fault[] = ['cut off', 'refused', 'answer lost', 'answer spoilt'];

test.each(faults)('continues after each write %s when saving again, and repeats nothing', async (fault) => {
  const deal = app.data.createBean('Opportunities', { id: 'deal' });
  const items: Attributes[] = await readItems();
  const records = items.map((values) => app.data.createBean('RevenueLineItems', values));
  const [kept, gone] = ['kept', 'gone'].map((id) => records.find((item) => item.id === id));
  if (!kept || !gone) throw new Error('The line items are missing');
  kept.set({ quantity: 3 });
  const values = { name: 'Chair', likely_case: 7, date_closed: '2027-01-01' };
  const added = app.data.createRelatedBean(deal, null, 'revenuelineitems', values);
  const progress = new SaveProgress({ syncAlert() {} });
  const upload = vi.fn(async () => {});
  // A failed step rejects the whole attempt, so the steps after it wait for a later one. The next
  // attempt starts from the top and relies on `progress` to skip what is done.
  const save = async () => {
    await progress.once('file', upload);
    await progress.save(kept);
    await progress.save(added);
    await progress.delete(gone);
  };

  network.failEachOnce(fault);
  await expect(save()).rejects.toBeDefined();
  await expect(save()).rejects.toBeDefined();
  // The user goes on editing meanwhile.
  added.set({ quantity: 2 });
  // The new quantity must arrive even if the server already has the chair from an attempt whose
  // answer was lost.
  await vi.waitFor(save, 10_000);
  // `kept` and the chair remain. A chair created twice would make three, and so would a deletion
  // that never arrived.
  expect(await readItems()).toHaveLength(2);
  expect(await readItems()).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ id: 'kept', quantity: 3 }),
      expect.objectContaining({ id: added.id, name: 'Chair', quantity: 2 }),
    ]),
  );
  // The upload's result is stored under 'file', so later attempts skip it. No question means that
  // the user's own earlier writes weren't taken for somebody else's changes.
  expect([upload.mock.calls.length, showConfirm.mock.calls.length]).toEqual([1, 0]);
  // By now neither record has unsaved fields and the deletion is remembered, so another save sends
  // no write.
  const { length } = network.writes;
  await save();
  expect(network.writes).toHaveLength(length);
});
