import fc from 'fast-check';
import { beforeAll, test } from 'vitest';
import { History, type Step } from './test-history';
import { startServices } from './test-phone';

const HISTORIES = Number(process.env.HISTORIES ?? 40);
const SEED = Number(process.env.SEED ?? 1);

const makeSteps = (names: Step['do'][]): fc.Arbitrary<Step[]> => {
  const number = fc.nat({ max: 11 });
  const step = fc.record({ do: fc.constantFrom(...names), a: number, b: number });
  return fc.array(step, { maxLength: 40, size: 'max' });
};

/**
 * Plays random histories for each row, which says what they show and which steps they consist of. They take long, so the rows
 * are in several files, which run at the same time.
 */
export function testRandomHistories(rows: [what: string, names: Step['do'][]][]): void {
  beforeAll(startServices);
  test.each(rows)('%s', { timeout: 3_600_000 }, async (_what, names) => {
    await fc.assert(
      fc.asyncProperty(makeSteps(names), async (steps) => {
        await History.play(steps);
      }),
      { numRuns: HISTORIES, seed: SEED },
    );
  });
}
