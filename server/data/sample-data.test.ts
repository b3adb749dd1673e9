/*
 * Builds the sample data once, when the module loads and with a fixed clock, and checks that it is
 * consistent. The ids of every module go into one index, and both the field checks and the link
 * checks look up references there. The other tests either search the shared result for what Sally
 * needs, or build the data again with other arguments. Tests share `data`, so none of them may
 * change it.
 */
import { mapValues } from 'lodash-es';
import { describe, expect, it } from 'vitest';
import type { SampleField, SampleRecord } from '../module-definition.ts';
import { modules, relationships } from '../modules/index.ts';
import { createSampleData, lists, users } from './index.ts';

/**
 * Without an offset this is read as local time, which suits the local day that `toDateString`
 * compares below. The tests for late tasks and closing deals repeat this date as text, so change
 * them together.
 */
const now = new Date('2026-06-03T10:20');
const data = createSampleData({ now });
/**
 * Users are kept apart from the generated records, and have to be added here so that references to
 * them can be found.
 */
const records: Record<string, SampleRecord[]> = { ...data.records, Users: users };
const ids = new Map(Object.entries(records).map(([name, all]) => [name, new Set(all.map(({ id }) => id))]));

/**
 * An unknown or undefined module gives false instead of an error. A link whose relationship isn't
 * found therefore reports all its pairs as lost.
 */
const exists = (module: unknown, id: unknown) => ids.get(String(module))?.has(String(id)) ?? false;

/**
 * Lists the values of a record that its module's fields can't contain: ids of missing records, unknown keys of lists.
 */
function misfits(record: SampleRecord, fields: Record<string, SampleField>): string[] {
  const wrong = Object.entries(fields).filter(
    ([name, { type, id_name, module, type_name = '', options = '' }]) => {
      // A reference can keep its id under another key than the field's own name, which is then
      // given by `id_name`.
      const value = record[id_name ?? name];
      if (value === undefined || value === '') return false;
      if (type === 'relate') return !exists(module, value);
      if (type === 'parent') return !exists(record[type_name], value);
      const list = lists[String(options)]?.en_us;
      // `flat` treats a single key and an array of keys alike. Fields whose options name no known
      // list pass unchecked.
      return list !== undefined && [value].flat().some((key) => !Object.hasOwn(list, String(key)));
    },
  );
  return wrong.map(([name]) => `${record.id} ${name}`);
}

describe('sample data', () => {
  it("only has values that its modules' fields allow", () => {
    const wrong = modules.flatMap(({ name, fields }) =>
      (records[name] ?? []).flatMap((record) => misfits(record, fields)),
    );
    expect(wrong).toEqual([]);
  });

  it('only links existing records', () => {
    for (const [name, pairs] of Object.entries(data.links)) {
      const relationship = relationships.find((candidate) => candidate.name === name);
      const lost = pairs.filter(
        ([left, right]) =>
          !exists(relationship?.lhs_module, left) || !exists(relationship?.rhs_module, right),
      );
      expect(lost, name).toEqual([]);
    }
  });

  it('is always the same', () => {
    expect(createSampleData({ now })).toEqual(data);
  });

  it.each(['2026-12-31T23:50', '2027-02-27T09:00', '2028-02-29T00:05'])(
    'has the same records when created at %s',
    (time) => {
      // Dates move with the clock, so only ids, names and parents are compared, including their
      // number and order.
      const describeAll = (each: typeof data) =>
        mapValues(each.records, (all) => all.map(({ id, name, parent_id }) => [id, name, parent_id]));
      expect(describeAll(createSampleData({ now: new Date(time) }))).toEqual(describeAll(data));
    },
  );

  it('gives Sally a full day, late tasks and deals that close soon', () => {
    const hers = (module: string, isWanted: (record: SampleRecord) => boolean) =>
      records[module]?.filter((record) => record.assigned_user_id === 'user-sally' && isWanted(record))
        .length;
    const isToday = ({ date_start }: SampleRecord) =>
      new Date(String(date_start)).toDateString() === now.toDateString();
    // ISO dates sort correctly as text. A missing date becomes "undefined", which sorts after any
    // digit and so never counts as late.
    const isLate = ({ status, date_due }: SampleRecord) =>
      status === 'Not Started' && String(date_due) < '2026-06-03';
    const closesSoon = ({ sales_status, date_closed }: SampleRecord) =>
      sales_status === 'In Progress' &&
      String(date_closed) > '2026-06-03' &&
      String(date_closed) < '2026-06-30';
    expect(hers('Meetings', isToday)).toBeGreaterThan(0);
    expect(hers('Calls', isToday)).toBeGreaterThan(0);
    expect(hers('Tasks', isLate)).toBeGreaterThan(0);
    expect(hers('Opportunities', closesSoon)).toBeGreaterThan(0);
  });

  it('has thousands of records when it is large', () => {
    const large = createSampleData({ now, large: true }).records;
    expect([large.Contacts?.length, large.Opportunities?.length]).toEqual([10_002, 5002]);
  }, 30_000);
});
