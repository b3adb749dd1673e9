import { range } from 'lodash-es';
import { beforeEach, expect, test, vi } from 'vitest';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { deleteRecords } from './delete-records';

let network: FakeNetwork;
beforeEach(() => {
  network = startApp();
});

const DONE = { status: 'done', failed: 0 };

/** Begins to delete so many deals, those at the given places being won already. */
function start(count: number, won: number[] = []) {
  const deals = range(count).map((index) =>
    app.data.createBean('Opportunities', {
      id: `o${index}`,
      sales_stage: won.includes(index) ? 'Closed Won' : 'Proposal',
    }),
  );
  const onProgress = vi.fn();
  return { onProgress, result: deleteRecords(deals, 'Opportunities', onProgress) };
}

test('deletes part by part what may go, and counts what the server has refused', async () => {
  const { onProgress, result } = start(45, [0, ...range(20, 40)]);
  await network.answer('MassUpdate', DONE);
  const { method, body } = await network.next('MassUpdate');
  expect([method, JSON.parse(String(body)).massupdate_params.uid]).toEqual([
    'DELETE',
    ['o40', 'o41', 'o42', 'o43', 'o44'],
  ]);
  // Of the two, one had been deleted before.
  await network.answer('MassUpdate', { status: 'done', failed: 2 });
  await network.answer('Opportunities?', { records: [{ id: 'o41' }] });
  const { deleted, kept, leftOut, error } = await result;
  expect([deleted.length, kept.map(({ id }) => id), leftOut.length, error]).toEqual([
    23,
    ['o41'],
    21,
    undefined,
  ]);
  expect(onProgress.mock.calls).toEqual([[20], [40], [45]]);
});

test('tries three times more in all, then says what came through', async () => {
  const { result } = start(45);
  await network.answer('MassUpdate', {}, 500);
  await network.answer('MassUpdate', DONE);
  for (const _ of range(3)) await network.answer('MassUpdate', {}, 500);
  expect(await result).toMatchObject({ deleted: { length: 20 }, error: { status: 500 } });
  expect(network.sent.filter(({ url }) => url.includes('MassUpdate'))).toEqual([]);
});
