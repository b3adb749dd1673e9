import { isNil, map, pick } from 'lodash-es';
import { getOriginalField, isForLineItems } from '../../../framework/records/line-item-fields';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import type { Link } from '../../sql/links';
import type { FieldChanges, PassedValues } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import { createOwner, findPartLink, readParts } from '../records/owners';
import type { StorageSession } from '../storage-session';
import { calculate, calculateAgain, listDependent } from '../values/calculated-values';

/** The changed fields whose values go to other records, too. */
export function listPassingFields(changes: FieldChanges): string[] {
  return Object.keys(changes).filter((name) => isForLineItems(name) && changes[name]?.after);
}

/**
 * Copies new values of a deal to its open line items, with what follows from them, as the server will. Only the deal has the
 * change. Returns it with a note of what it has done to them.
 */
export async function passOn(
  session: StorageSession,
  deals: ModuleTable,
  id: string,
  changes: FieldChanges,
): Promise<{ changes: FieldChanges; statements: SqlStatement[] }> {
  const [names, link] = [listPassingFields(changes), findPartLink(session.model, deals.name)];
  if (!names.length || !link) return { changes, statements: [] };
  const table = session.table(link.relatedModule);
  const formers = await readOpenItems(session, [deals, link], id);
  const passing = { ...changes };
  let items = formers;
  for (const name of names) {
    const [field, after] = [getOriginalField(name), changes[name]?.after];
    if (!table.hasColumn(field)) continue;
    const results = listDependent(table, [field]);
    const columns = [field, ...map(results, 'name')];
    const next = items.map((item) =>
      calculateAgain(table, results, { ...item, [field]: table.toColumn(field, after) ?? null }),
    );
    const passedOn = next.map(
      (item, index): PassedValues => ({
        module: table.name,
        id: readText(item, 'id'),
        before: pick(items[index] ?? {}, columns),
        after: pick(item, columns),
      }),
    );
    passing[name] = { before: null, after, ...changes[name], passedOn };
    items = next;
  }
  return { changes: passing, statements: items.flatMap((item, index) => table.write(item, formers[index])) };
}

/** The server counts the closed ones. A line item whose stage the device doesn't know may be closed. */
async function readOpenItems(
  session: StorageSession,
  [deals, link]: [ModuleTable, Link],
  id: string,
): Promise<SqlRow[]> {
  const count = deals.field('closed_revenue_line_items');
  const open = (await readParts(session, link, id)).filter((item) => {
    const isClosed = count && calculate(deals, count, createOwner(link, { id }, [item]));
    return !isNil(item.sales_stage) && !isClosed;
  });
  return (await session.read(session.table(link.relatedModule).select(map(open, 'id').map(String)))).flat();
}
