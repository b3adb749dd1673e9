/*
 * Plays the server for deleteRecords and checks in which group each record ends up: deleted, kept,
 * unclear or left out. start() returns the unfinished result, so that a test can answer the
 * requests one by one before it awaits the outcome. The parts hold 20 records each.
 */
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

/** Starts deleting this many deals. Those at the given positions are already won. */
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

test('deletes the allowed records in parts, and counts the ones that the server refuses', async () => {
  // The first part sends 19 records, since o0 is won. The second has nothing to send, so the next
  // request is already that of the third.
  const { onProgress, result } = start(45, [0, ...range(20, 40)]);
  await network.answer('MassUpdate', DONE);
  const { method, body } = await network.next('MassUpdate');
  expect([method, JSON.parse(String(body)).massupdate_params.uid]).toEqual([
    'DELETE',
    ['o40', 'o41', 'o42', 'o43', 'o44'],
  ]);
  // One of the two had already been deleted.
  await network.answer('MassUpdate', { status: 'done', failed: 2 });
  await network.answer('Opportunities?', { records: [{ id: 'o41' }] });
  const { deleted, kept, leftOut, error } = await result;
  // 19 of the first part and 4 of the last are deleted. Left out are o0 and the 20 of the second
  // part.
  expect([deleted.length, kept.map(({ id }) => id), leftOut.length, error]).toEqual([
    23,
    ['o41'],
    21,
    undefined,
  ]);
  // Progress counts all records, also those left out, and a part without a request.
  expect(onProgress.mock.calls).toEqual([[20], [40], [45]]);
});

test.each([
  ['the server fails', { error: 'fatal_error' }, 500, 3],
  ['the session ends', { error: 'invalid_grant' }, 401, 1],
])('counts the records that are left when %s halfway', async (_what, answer, status, attempts) => {
  // The first failure uses up one of three retries, and the second attempt deletes o0 to o19. Two
  // retries remain for the next part, so a failing server is asked three times there, but an ended
  // session only once.
  const { result } = start(65, [64]);
  await network.answer('MassUpdate', {}, 500);
  await network.answer('MassUpdate', DONE);
  for (const _ of range(attempts)) await network.answer('MassUpdate', answer, status);
  // One of the records was deleted before the failure.
  await network.answer('Opportunities?', { records: range(21, 40).map((index) => ({ id: `o${index}` })) });
  // The check no longer finds o20, which makes 21 deleted. Of the 64 allowed records, 43 are left,
  // including the part never sent.
  expect(await result).toMatchObject({
    deleted: { length: 21 },
    kept: { length: 43 },
    leftOut: { length: 1 },
    error: { status },
  });
  expect(network.sent.filter(({ url }) => url.includes('MassUpdate'))).toEqual([]);
});

test('does not know what became of the records when the answer gets lost, and then the network', async () => {
  const { result } = start(25);
  for (const _attempt of range(4)) {
    const request = await network.next('MassUpdate');
    // Emptied before the request fails, so that the next round finds the retry and not this
    // request again.
    network.sent.length = 0;
    await request.fail('error');
  }
  await (await network.next('Opportunities?')).fail('error');
  // The 20 records sent may be gone, but the last 5 were never sent and are certainly kept.
  expect(await result).toMatchObject({ deleted: [], unclear: { length: 20 }, kept: { length: 5 } });
});
