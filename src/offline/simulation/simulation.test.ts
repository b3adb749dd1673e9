import fc from 'fast-check';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { History, type Step, stepNames } from './test-history';
import { startServices } from './test-phone';

const HISTORIES = Number(process.env.HISTORIES ?? 100);
const SEED = Number(process.env.SEED ?? 1);

beforeAll(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  startServices();
});
afterAll(() => vi.useRealTimers());

const step: fc.Arbitrary<Step> = fc.record({
  do: fc.constantFrom(...stepNames),
  a: fc.nat({ max: 11 }),
  b: fc.nat({ max: 11 }),
});

test('whatever happens, nothing is lost and nothing is sent twice', { timeout: 3_600_000 }, async () => {
  const histories = fc.array(step, { maxLength: 40, size: 'max' });
  await fc.assert(
    fc.asyncProperty(histories, (steps) => History.play(steps)),
    { numRuns: HISTORIES, seed: SEED },
  );
  expect(true).toBe(true);
});
