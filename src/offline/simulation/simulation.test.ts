import fc from 'fast-check';
import { range } from 'lodash-es';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { History, type Step, stepNames } from './test-history';
import { startServices } from './test-phone';

const HISTORIES = Number(process.env.HISTORIES ?? 80);
/** Whoever asks for many histories has the time to let a day fail at every moment, and not at some of them. */
const STRIDE = process.env.HISTORIES ? 1 : 3;
const SEED = Number(process.env.SEED ?? 1);

beforeAll(startServices);
afterAll(() => vi.useRealTimers());

const step: fc.Arbitrary<Step> = fc.record({
  do: fc.constantFrom(...stepNames),
  a: fc.nat({ max: 11 }),
  b: fc.nat({ max: 11 }),
});

/** A day with every kind of write: first with a connection, then without. */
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

const FAILURES = {
  'the phone dies after a transaction': (history: History, count: number) => {
    history.phone.death = { in: count, when: 'after' };
  },
  'a request is cut before it is carried out': (history: History, count: number) => {
    history.server.fault = { in: count, fault: { cut: 'before' } };
  },
  'an answer is lost': (history: History, count: number) => {
    history.server.fault = { in: count, fault: { cut: 'after' } };
  },
};

test.each(Object.entries(FAILURES))(
  '%s, at any moment of a day',
  { timeout: 600_000 },
  async (what, fail) => {
    let start = 0;
    const count = ({ phone, server }: History) =>
      what.includes('phone') ? phone.transactions : server.requests;
    const day = await History.play(DAY, (history) => {
      start = count(history);
    });
    const moments = range(STRIDE - 1, count(day) - start, STRIDE);
    for (const moment of moments) {
      await History.play(DAY, (history) => fail(history, moment)).catch((error) => {
        throw new Error(`It goes wrong at moment ${moment}`, { cause: error });
      });
    }
    expect(moments.length).toBeGreaterThan(5);
  },
);

test('an answer that arrives in the middle of a change takes nothing of it away', {
  timeout: 60_000,
}, async () => {
  for (const moment of range(12)) {
    await History.play([
      { do: 'tick', a: 0, b: 0 },
      { do: 'network', a: 1, b: 0 },
      { do: 'edit', a: 3, b: 0 },
      { do: 'network', a: 0, b: 0 },
      { do: 'theirEdit', a: 0, b: 2 },
      { do: 'hold', a: 0, b: 0 },
      { do: 'readRecord', a: 0, b: 0 },
      { do: 'hold', a: 2, b: moment },
      { do: 'edit', a: 0, b: 2 },
    ]);
  }
});

/** Histories that once went wrong, or that soon show when something does. */
const REGRESSIONS: Record<string, Step[]> = {
  'a link is refused, and colleagues edit its account and another one': [
    { do: 'network', a: 1, b: 0 },
    { do: 'link', a: 1, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'fault', a: 3, b: 0 },
    { do: 'tick', a: 0, b: 0 },
    { do: 'theirEdit', a: 0, b: 2 },
    { do: 'theirEdit', a: 1, b: 2 },
  ],
  'a record leaves the device while its deletion waits behind another change, and the clock is late': [
    { do: 'createRelated', a: 1, b: 1 },
    { do: 'hold', a: 0, b: 0 },
    { do: 'create', a: 2, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'clock', a: 0, b: 0 },
    { do: 'delete', a: 4, b: 0 },
    { do: 'cleanUp', a: 2, b: 0 },
    { do: 'hold', a: 1, b: 0 },
  ],
  'there is a clean-up while a new contact waits to be sent': [
    { do: 'tick', a: 0, b: 0 },
    { do: 'fault', a: 0, b: 1 },
    { do: 'createRelated', a: 4, b: 0 },
    { do: 'cleanUp', a: 5, b: 0 },
  ],
  'a contact is to go to another account, and the server still shows the first one': [
    { do: 'link', a: 1, b: 0 },
    { do: 'tick', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'link', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'readList', a: 0, b: 1 },
  ],
  'a new account is taken back after a contact was made for it': [
    { do: 'network', a: 1, b: 0 },
    { do: 'create', a: 0, b: 0 },
    { do: 'createRelated', a: 0, b: 2 },
    { do: 'undo', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
  ],
  'a deletion is refused, and the record has got a star since': [
    { do: 'hold', a: 0, b: 0 },
    { do: 'delete', a: 0, b: 0 },
    { do: 'network', a: 1, b: 0 },
    { do: 'favorite', a: 0, b: 0 },
    { do: 'hold', a: 1, b: 0 },
  ],
  'a comment is refused because its account is gone, and the user deletes that as well': [
    { do: 'network', a: 1, b: 0 },
    { do: 'theirDelete', a: 0, b: 0 },
    { do: 'comment', a: 0, b: 0 },
    { do: 'delete', a: 0, b: 0 },
  ],
  "a proxy answers in the CRM's place while a change waits": [
    { do: 'network', a: 1, b: 0 },
    { do: 'edit', a: 0, b: 0 },
    { do: 'network', a: 0, b: 0 },
    { do: 'fault', a: 5, b: 0 },
    { do: 'tick', a: 0, b: 0 },
  ],
  'somebody else signs in while a change waits that gets no answer': [
    { do: 'block', a: 0, b: 0 },
    { do: 'edit', a: 0, b: 0 },
    { do: 'lend', a: 1, b: 0 },
  ],
  'the server wants no offline mode while a change waits that gets no answer': [
    { do: 'block', a: 0, b: 0 },
    { do: 'edit', a: 0, b: 0 },
    { do: 'switchOff', a: 0, b: 0 },
  ],
  'the phone dies before a page of the download is stored': [
    { do: 'death', a: 0, b: 0 },
    { do: 'download', a: 0, b: 1 },
  ],
};

test.each(Object.entries(REGRESSIONS))('%s', async (_what, steps) => {
  await History.play(steps);
});

test('whatever happens, nothing is lost and nothing is sent twice', { timeout: 3_600_000 }, async () => {
  const histories = fc.array(step, { maxLength: 40, size: 'max' });
  await fc.assert(
    fc.asyncProperty(histories, async (steps) => {
      await History.play(steps);
    }),
    { numRuns: HISTORIES, seed: SEED },
  );
});
