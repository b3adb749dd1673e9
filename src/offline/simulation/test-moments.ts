import { range } from 'lodash-es';
import { beforeAll, expect, test } from 'vitest';
import { History, type Step } from './test-history';
import { startServices } from './test-phone';

/** With many histories there is time to test a failure at every moment of the day, not only at some. */
const STRIDE = process.env.HISTORIES ? 1 : 3;

/** A day with every kind of write: first online, then offline. */
const DAY: Step[] = [
  { do: 'create', a: 0, b: 2 },
  { do: 'edit', a: 0, b: 1 },
  { do: 'network', a: 1, b: 0 },
  { do: 'create', a: 0, b: 2 },
  { do: 'createRelated', a: 0, b: 0 },
  { do: 'edit', a: 6, b: 1 },
  { do: 'edit', a: 1, b: 2 },
  { do: 'link', a: 1, b: 0 },
  { do: 'favorite', a: 1, b: 0 },
  { do: 'comment', a: 0, b: 0 },
  { do: 'delete', a: 3, b: 0 },
  { do: 'theirEdit', a: 1, b: 0 },
  { do: 'theirEdit', a: 0, b: 0 },
  { do: 'network', a: 0, b: 0 },
  { do: 'tick', a: 0, b: 0 },
  { do: 'unlink', a: 1, b: 0 },
];

interface Failure {
  /** Lets it happen at the n-th next moment. */
  fail(history: History, moment: number): void;
  /** Counts the moments so far. */
  count(history: History): number;
}

/** Plays the day again and again, with each failure at another moment. */
export function testMoments(failures: Record<string, Failure>): void {
  beforeAll(startServices);
  test.each(Object.entries(failures))(
    '%s, at any moment of a day',
    { timeout: 600_000 },
    async (_what, { fail, count }) => {
      let start = 0;
      const day = await History.play(DAY, (history) => {
        start = count(history);
      });
      const moments = range(STRIDE - 1, count(day) - start, STRIDE);
      for (const moment of moments) {
        await History.play(DAY, (history) => fail(history, moment)).catch((error) => {
          throw new Error(`Failed at moment ${moment}`, { cause: error });
        });
      }
      expect(moments.length).toBeGreaterThan(5);
    },
  );
}
