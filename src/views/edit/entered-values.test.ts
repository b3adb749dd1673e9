import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { copyAttributes } from '../../framework/records/bean-changes';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { isSameValue } from '../../framework/records/same-value';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { setUpApp } from '../../framework/records/test-app';
import { copyEntered, enterAgain } from '../drafts/drafts';
import { tidyEmailAddresses } from './email-addresses';
import { getPartId } from './sent-parts';

beforeEach(setUpApp);

test.each<[what: string, entered: object[], email1: string, kept: string[]]>([
  [
    'replaces a primary address that was cleared',
    [{ primary_address: true }, { email_address: 'b@x' }],
    'b@x',
    ['b@x*'],
  ],
  [
    'updates the single address field from the primary address',
    [{ email_address: 'a@x' }, { email_address: 'john@x', primary_address: '1' }],
    'john@x',
    ['a@x', 'john@x*'],
  ],
  ['keeps no empty addresses', [{ email_address: '', primary_address: true }], '', []],
])('%s', (_what, email, email1, kept) => {
  const record = app.data.createBean('Accounts', { email, email1: 'jon@x' });
  tidyEmailAddresses(record);
  const entries = record.get('email');
  const left = (Array.isArray(entries) ? entries : []).map(
    ({ email_address, primary_address }) => email_address + (Number(primary_address ?? 0) ? '*' : ''),
  );
  expect([left, record.get('email1')]).toEqual([kept, email1]);
});

test.each<[own: unknown, server: unknown, isSame: boolean]>([
  ['5', 5, true],
  [true, '1', true],
  [false, undefined, true],
  ['', null, true],
  ['0', '', false],
  ['2026-01-01T10:00:00+01:00', '2026-01-01T09:00:00Z', true],
  [[{ name: 'VIP' }], [{ id: 't1', name: 'VIP' }], true],
  [[{ email_address: 'a@x', opt_out: false }], [{ email_address: 'a@x', opt_out: true }], false],
  [['a', 'b'], ['a'], false],
])('%j and %j say the same: %s', (own, server, isSame) => {
  expect(isSameValue(own, server)).toBe(isSame);
});

test('restores chosen, removed and new records with the same ids, and leaves what others have added and removed', () => {
  const guests = ['c1', 'c2', 'c3', 'c4'].map((id) => ({ id, _module: 'Contacts', _link: 'contacts' }));
  const [removed, chosen, gone, added] = guests;
  const open = (...people: unknown[]) =>
    app.data.createBean('Accounts', { id: 'a1' }).set({ people }, { method: 'read' });
  const [record, later] = [open(removed, gone), open(removed, added)];
  const before = copyAttributes(record.attributes);
  const people = getPeople(record);
  people?.remove('c1');
  people?.add([chosen ?? {}]);
  const made = people?.add({ name: 'Ann', _module: 'Contacts', _link: 'contacts' });
  if (made) made.newId = 'new';
  enterAgain(later, { values: copyEntered({ people }), before, sentParts: {} });
  expect(getPeople(later)?.map(getPartId)).toEqual(['c4', 'c2', 'new']);
  expect(getPeople(later)?.getDelta()).toEqual({
    contacts: {
      create: [expect.objectContaining({ id: 'new', name: 'Ann' })],
      add: [{ id: 'c2' }],
      delete: ['c1'],
    },
  });
});

function getPeople(record: TarvoBean): MixedBeanCollection | undefined {
  const people = record.get('people');
  return people instanceof MixedBeanCollection ? people : undefined;
}
