/*
 * Checks how a button's definition becomes record values, and how dates change when copied between
 * field types. The table names each field `x`, so the value under `x` is the field's own. Other
 * keys, such as `x_id`, are the parts of a composed field.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import { convertDate, normalizeFieldValue } from './field-values';

beforeEach(() => {
  startApp();
});

const parent = { type: 'parent', type_name: 'parent_type', id_name: 'parent_id' };
const bakery = { x: 'Bakery', parent_type: 'Accounts', parent_id: '1' };

// A value that already has a name part or an id passes unchanged. Text for a parent is split at
// each bar, and the pieces after the second are joined without it: " Blue " and "Sky " give "Blue
// Sky" once trimmed.
test.each<[Partial<FieldDefinition>, Attributes, Attributes]>([
  [{ type: 'varchar' }, { x: 'a, b' }, { x: 'a, b' }],
  [{ type: 'fullname' }, { x: 'Ana Maria Duarte' }, { first_name: 'Ana Maria', last_name: 'Duarte' }],
  [{ type: 'fullname' }, { x: 'A', last_name: 'B' }, { x: 'A', last_name: 'B' }],
  [{ type: 'datetimecombo' }, { x: '2026-12-01 10:00:00' }, { x: '2026-12-01T10:00:00Z' }],
  [{ type: 'tag' }, { x: 'a, b' }, { x: ['a', ' b'] }],
  [{ type: 'relate', id_name: 'x_id' }, { x: '1' }, { x: '1', x_id: '1' }],
  [
    { type: 'relate', id_name: 'x_id' },
    { x: 'Ana', x_id: '1' },
    { x: 'Ana', x_id: '1' },
  ],
  [parent, { x: 'Accounts | 1 | Blue |Sky ' }, { ...bakery, x: 'Blue Sky' }],
  [parent, { parent: { name: 'Bakery', _module: 'Accounts', id: '1' } }, bakery],
  [parent, bakery, bakery],
])('converts the value of a field %o from %o to %o', (field, value, expected) => {
  expect(normalizeFieldValue({ ...field, name: 'x' }, value)).toEqual(expected);
});

test('a day without a time begins where the user is', () => {
  // Registered before the zone changes, so a failing test restores it too.
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('TZ', 'America/Sao_Paulo');
  const field = { type: 'datetimecombo', name: 'x' };
  expect(normalizeFieldValue(field, { x: '2027-07-01' })).toEqual({ x: '2027-07-01T03:00:00Z' });
});

// São Paulo is three hours behind UTC here: 01:30 on 1 July is still 22:30 on 30 June there.
test.each([
  ['2027-07-01T01:30:00Z', 'datetimecombo', 'date', '2027-06-30'],
  ['2027-06-30', 'date', 'datetime', '2027-06-30T03:00:00.000Z'],
  ['2027-06-30', 'date', 'varchar', '2027-06-30'],
  ['', 'datetimecombo', 'date', ''],
])('copies "%s" from a field %s to a field %s as "%s"', (value, from, to, copied) => {
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('TZ', 'America/Sao_Paulo');
  expect(convertDate(value, { name: 'x', type: from }, { name: 'y', type: to })).toBe(copied);
});
