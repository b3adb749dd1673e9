import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import { startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';

const HISTORIES = Number(process.env.HISTORIES ?? 40);

/** Contacts who can have one deputy each. The server refuses the last two when they are created. */
const IDS = ['c1', 'c2', 'c3', 'c4', 'c5'] as const;
const NEW = IDS.slice(3);

beforeAll(startServices);

/** A deputy is chosen or removed in a contact's form, or linked in its list. */
type Step = ['choose' | 'link', string, string] | ['clear' | 'correct', string] | ['sync'];

const contact = fc.constantFrom(...IDS);
const step: fc.Arbitrary<Step> = fc.oneof(
  fc.tuple(fc.constantFrom('choose', 'link'), contact, contact).filter(([, id, deputy]) => id !== deputy),
  fc.tuple(fc.constantFrom('clear', 'correct'), contact),
  fc.tuple(fc.constant('sync')),
);

const examples: [Step[]][] = [
  [
    [
      ['choose', 'c1', 'c2'],
      ['choose', 'c4', 'c2'],
    ],
  ],
  [
    [
      ['choose', 'c1', 'c4'],
      ['choose', 'c2', 'c1'],
      ['choose', 'c1', 'c3'],
    ],
  ],
  [
    [
      ['link', 'c4', 'c1'],
      ['clear', 'c4'],
    ],
  ],
];

/** Who stands in for whom after these steps, in both directions. */
function pair(steps: Step[]): string[] {
  const deputies = new Map<string, string>();
  for (const [what, id = '', deputy = ''] of steps) {
    if (what === 'sync' || what === 'correct') continue;
    for (const each of [id, deputy]) {
      deputies.delete(deputies.get(each) ?? '');
      deputies.delete(each);
    }
    if (deputy) deputies.set(id, deputy).set(deputy, id);
  }
  return IDS.map((id) => deputies.get(id) ?? '');
}

test('the last deputy holds that the user has chosen, also if the server has refused one of them at first', {
  timeout: 60_000 + HISTORIES * 500,
}, async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { minLength: 1, maxLength: 6 }), async (steps) => {
      const server = new TestServer();
      const phone = await TestPhone.create(server);
      const { changes, copies, log, records } = phone.layers.storage;
      for (const id of IDS.slice(0, 3)) {
        await server.act('POST Contacts', { id, last_name: id });
        const stored = structuredClone(server.crm.records.get('Contacts', id));
        await copies.saveRecords({ module: 'Contacts', records: [stored], isWhole: true });
      }
      for (const id of NEW) {
        server.fault = { in: 0, fault: { status: 422 } };
        await changes.create('Contacts', { id, last_name: id });
        await phone.exchange();
      }
      for (const [what, id = '', deputy = ''] of steps) {
        if (what === 'sync') await phone.exchange();
        else if (what === 'correct') await changes.update('Contacts', { id, title: 'Chef' });
        else if (what === 'link') await changes.link({ module: 'Contacts', id, link: 'deputy' }, deputy);
        else await changes.update('Contacts', { id, deputy_id: deputy, deputy_name: deputy });
      }
      for (const id of NEW) await log.tryAgain({ module: 'Contacts', id });
      for (let count = 0; count < 4; count += 1) await phone.exchange();
      const shown = await Promise.all(IDS.map((id) => records.read('Contacts', id)));
      const seen = [shown, IDS.map((id) => server.crm.records.get('Contacts', id))].map((all) =>
        all.map((record) => record?.deputy_id || ''),
      );
      expect([await phone.readLog(), phone.questions, ...seen]).toEqual([[], [], pair(steps), pair(steps)]);
    }),
    { numRuns: HISTORIES, seed: Number(process.env.SEED ?? 1), examples },
  );
});
