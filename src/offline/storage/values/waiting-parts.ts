import { compact, isNil, round, uniq } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { getShownColumns, type Link } from '../../sql/links';
import type { LogRow } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import { readSide } from '../log/record-state';
import { isAbout, WaitingChanges } from '../log/waiting-changes';
import { createOwner, findPartLink, readParts } from '../records/owners';
import type { StorageSession } from '../storage-session';
import { calculate, listSources } from './calculated-values';

/*
 * The server adds up the line items that it has. While changes of line items wait, for days if it has refused them, the
 * device shows others, and adds the difference to the totals that it gets.
 */

/** A record of the server. */
interface ServerRecord {
  table: ModuleTable;
  values: Attributes & { id: string };
}

/** Line items with waiting changes, as the server has them and as the device shows them. */
interface ChangedParts {
  before: SqlRow[];
  after: SqlRow[];
}

/** Corrects the totals of deals among the records. `ended` are changes that the server has got now. */
export async function addWaitingParts<Entry extends ServerRecord>(
  session: StorageSession,
  records: Entry[],
  ended: LogRow[] = [],
): Promise<Entry[]> {
  const [link] = compact(records.map(({ table }) => findPartLink(session.model, table.name)));
  if (!link) return records;
  const parts = await findChangedParts(session, link, ended);
  if (!parts.after.length) return records;
  return Promise.all(
    records.map(async (entry) => {
      if (entry.table.name !== link.module) return entry;
      const totals = await addUp(session, link, entry, parts);
      return { ...entry, values: { ...entry.values, ...totals } };
    }),
  );
}

async function findChangedParts(
  session: StorageSession,
  { relatedModule }: Link,
  ended: LogRow[],
): Promise<ChangedParts> {
  const { rows: changes } = (await WaitingChanges.all(session)).without(ended);
  const ids = changes.flatMap((row) => [
    row._tx_bean_module === relatedModule && row._tx_bean_id,
    row._tx_related_module === relatedModule && row._tx_related_id,
  ]);
  const table = session.table(relatedModule);
  const after = (await session.read(table.select(uniq(compact(ids))))).flat();
  const before = after.map((row): SqlRow => {
    const id = readText(row, 'id');
    const subject = { model: session.model, table, id, names: new Map() };
    const own = changes.filter((change) => isAbout(change, id));
    return Object.assign({ ...row }, ...own.map((change) => readSide(subject, change, 'before')).reverse());
  });
  return { before, after };
}

async function addUp(
  session: StorageSession,
  link: Link,
  { table, values }: ServerRecord,
  { before, after }: ChangedParts,
): Promise<Attributes> {
  const [column = ''] = getShownColumns(link, 'related');
  const [former, present] = [before, after].map((rows) =>
    rows.filter((row) => !row._deleted && row[column] === values.id),
  ) as [SqlRow[], SqlRow[]];
  if (!former.length && !present.length) return {};
  const ids = after.map(({ id }) => id);
  const others = (await readParts(session, link, values.id)).filter(({ id }) => !ids.includes(String(id)));
  const toDeal = (rows: SqlRow[]) =>
    createOwner(link, values, [
      ...others,
      ...rows.map((row) => session.table(link.relatedModule).toRecord(row, true)),
    ]);
  const [known, shown] = [toDeal(former), toDeal(present)];
  const totals = table.fields.filter(
    ({ name, calculated, formula }) =>
      calculated && !isNil(values[name]) && listSources(formula).includes(link.name),
  );
  // If only the answer to a change was lost, the server has added it up already.
  if (totals.every((field) => Number(values[field.name]) === calculate(table, field, shown))) return {};
  // Users enter the amount of a deal without line items. The totals that nobody can enter tell whether the server has any.
  const isSum =
    others.length || former.length || totals.some(({ name, enforced }) => enforced && Number(values[name]));
  const affected = totals.filter(({ name, enforced }) => enforced || isSum || !Number(values[name]));
  return Object.fromEntries(
    affected.map((field) => {
      const [from, to] = [calculate(table, field, known), calculate(table, field, shown)];
      // Without all prices, the total isn't known.
      const isKnown = !isNil(from) && !isNil(to);
      const total = Number(values[field.name]) + Number(to) - Number(from);
      return [field.name, isKnown ? round(total, 6) : undefined];
    }),
  );
}
