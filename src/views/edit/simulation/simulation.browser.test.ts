/*
 * Plays histories of user actions, a colleague's edits and network faults against the form, both
 * fixed ones and random ones from fast-check. `FormHistory.play` performs the steps and makes the
 * checks, so a test here fails when it throws. The `simulation` settings give the number of random
 * histories and the seed; without a number, the clock limits how many are played.
 */
import fc from 'fast-check';
import { beforeAll, inject, test } from 'vitest';
import { startScreens } from '../../../test-screens';
import { FormHistory, type Step, stepNames } from './test-history';

const { histories, seed = 1 } = inject('simulation');
/** A normal test run starts histories for this long, in milliseconds. */
const PATIENCE = 8000;

beforeAll(() => {
  startScreens();
});

/** Most faults involve these steps. */
const often: Step['do'][] = ['type', 'setBack', 'fault', 'save', 'save'];

/**
 * `save` makes up 3 of the 17 entries, a step that isn't in `often` only one. Steps reduce the
 * numbers by remainder: `fault` with an `a` of 11 takes index 1 of the 10 faults.
 */
const step: fc.Arbitrary<Step> = fc.record({
  do: fc.constantFrom(...stepNames, ...often),
  a: fc.nat({ max: 11 }),
  b: fc.nat({ max: 11 }),
});

/** Histories that failed once, or that quickly reveal a fault. */
const REGRESSIONS: Record<string, Step[]> = {
  'the user restores a value after the response to its save was lost': [
    { do: 'type', a: 1, b: 0 },
    { do: 'fault', a: 1, b: 0 },
    { do: 'save', a: 1, b: 1 },
    { do: 'setBack', a: 0, b: 0 },
  ],
  'the session ends while a picture waits for the save': [
    { do: 'choose', a: 0, b: 0 },
    { do: 'fault', a: 3, b: 0 },
    { do: 'save', a: 1, b: 1 },
  ],
  'the server reports changed metadata while a picture waits for the save': [
    { do: 'choose', a: 0, b: 0 },
    { do: 'fault', a: 5, b: 0 },
    { do: 'save', a: 1, b: 1 },
  ],
  'the server rejects a picture because of another change': [
    { do: 'choose', a: 0, b: 0 },
    { do: 'fault', a: 4, b: 0 },
    { do: 'save', a: 1, b: 1 },
  ],
  'the browser repeats the save that follows an upload': [
    { do: 'fault', a: 2, b: 1 },
    { do: 'type', a: 0, b: 0 },
    { do: 'choose', a: 0, b: 0 },
    { do: 'save', a: 1, b: 1 },
  ],
};

test.each(Object.entries(REGRESSIONS))('%s', async (_what, steps) => {
  await FormHistory.play(steps);
});

test.each([
  ['without offline mode', {}],
  ['with offline mode', { isOffline: true }],
  ['of a record that the device only knows from a list', { isListed: true }],
])('entered data reaches the server or stays in the form %s', { timeout: 3_600_000 }, async (_mode, mode) => {
  // Each mode gets its own time. Runs that begin later pass without playing, even those with which
  // fast-check shortens a failed history. A given number of histories lifts the limit.
  const end = histories ? Number.POSITIVE_INFINITY : Date.now() + PATIENCE;
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 14, size: 'max' }), fc.boolean(), async (steps, isNew) => {
      if (Date.now() < end) await FormHistory.play(steps, { isNew, ...mode });
    }),
    { numRuns: histories ?? 1000, seed },
  );
});
