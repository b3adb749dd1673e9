/*
 * Checks which loads may deliver a result or an error, with a first load that fails only when the
 * test says so.
 */
import { expect, test } from 'vitest';
import { LatestLoad } from './latest-load';

test('only the latest load returns its result or fails', async () => {
  const loads = new LatestLoad();
  let failFirst = () => {};
  const first = loads.run(
    () =>
      new Promise((_resolve, reject) => {
        failFirst = () => reject(new Error('late'));
      }),
  );
  const second = loads.run(() => 'new');
  // The second load has already started, so this error is swallowed and `first` resolves to
  // undefined.
  failFirst();
  expect(await Promise.all([first, second])).toEqual([undefined, 'new']);
  expect(loads.isRunning).toBe(false);

  await expect(loads.run(() => Promise.reject(new Error('no network')))).rejects.toThrow('no network');

  const dropped = loads.run(() => 'dropped');
  loads.drop();
  expect(await dropped).toBeUndefined();
});
