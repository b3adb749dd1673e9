import fc from 'fast-check';
import { beforeAll, inject, test } from 'vitest';
import { startScreens } from '../../../test-screens';
import { FormHistory, type Step, stepNames } from './test-history';

const { histories, seed = 1 } = inject('simulation');
/** A usual test run plays as many as fit into these milliseconds. */
const PATIENCE = 8000;

beforeAll(() => {
  startScreens();
});

/** Most of what goes wrong has to do with these. */
const often: Step['do'][] = ['type', 'setBack', 'fault', 'save', 'save'];

const step: fc.Arbitrary<Step> = fc.record({
  do: fc.constantFrom(...stepNames, ...often),
  a: fc.nat({ max: 11 }),
  b: fc.nat({ max: 11 }),
});

/** Histories that once went wrong, or that soon show when something does. */
const REGRESSIONS: Record<string, Step[]> = {
  'a value is put back after the answer to its save was lost': [
    { do: 'type', a: 1, b: 0 },
    { do: 'fault', a: 1, b: 0 },
    { do: 'save', a: 1, b: 1 },
    { do: 'setBack', a: 0, b: 0 },
  ],
  'the sign-in ends while a picture waits for the save': [
    { do: 'choose', a: 0, b: 0 },
    { do: 'fault', a: 3, b: 0 },
    { do: 'save', a: 1, b: 1 },
  ],
  'the server says that it is no longer the same while a picture waits for the save': [
    { do: 'choose', a: 0, b: 0 },
    { do: 'fault', a: 5, b: 0 },
    { do: 'save', a: 1, b: 1 },
  ],
  'a picture is refused because of another change': [
    { do: 'choose', a: 0, b: 0 },
    { do: 'fault', a: 4, b: 0 },
    { do: 'save', a: 1, b: 1 },
  ],
};

test.each(Object.entries(REGRESSIONS))('%s', async (_what, steps) => {
  await FormHistory.play(steps);
});

test.each([
  ['without offline mode', false],
  ['with offline mode', true],
])(
  'whatever happens %s, what was entered gets to the server or stays in the form',
  { timeout: 3_600_000 },
  async (_mode, isOffline) => {
    await fc.assert(
      fc.asyncProperty(fc.array(step, { maxLength: 14, size: 'max' }), fc.boolean(), async (steps, isNew) => {
        await FormHistory.play(steps, { isNew, isOffline });
      }),
      { numRuns: histories, seed, interruptAfterTimeLimit: histories ? undefined : PATIENCE },
    );
  },
);
