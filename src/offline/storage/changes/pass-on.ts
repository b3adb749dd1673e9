import { isEqual, isNil, map, pick, some } from 'lodash-es';
import { getOriginalField, isForLineItems } from '../../../framework/records/line-item-fields';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { getShownColumns } from '../../sql/links';
import { type FieldChanges, isLinkRow, type LogRow, type RecordRow } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import { forgetPassedOn, listPassedOn, listPassedValues } from '../log/passed-on';
import type { State, Subject } from '../log/record-state';
import type { WaitingChanges } from '../log/waiting-changes';
import { createOwner, findPartLink, listParts } from '../records/owners';
import type { StorageSession } from '../storage-session';
import { calculate, calculateAgain, listDependent } from '../values/calculated-values';

/*
 * The server copies a new stage or date of a deal to its open line items, if the user wants that. The device does the same, so
 * that they don't show the former one until they are read again.
 */

type DealChange = Pick<RecordRow, '_tx_bean_module' | '_tx_bean_id' | '_tx_updated_fields'>;

/** The changed fields whose values go to other records, too. */
export function listPassingFields(changes: FieldChanges | null): string[] {
  return Object.keys(changes ?? {}).filter((name) => isForLineItems(name) && changes?.[name]?.after);
}

/** Whether a change has values for records of this module. */
export function passesOn(model: OfflineModel, row: LogRow, module: string): row is RecordRow {
  return (
    !isLinkRow(row) &&
    listPassingFields(row._tx_updated_fields).length > 0 &&
    findPartLink(model, row._tx_bean_module)?.relatedModule === module
  );
}

/**
 * Copies the new values of a deal to its open line items, with what follows from them. Only the deal has the change. Returns it
 * with a note of what it has done to them. `later` are changes that were made since.
 */
export async function passOn(
  session: StorageSession,
  deal: DealChange,
  later?: WaitingChanges,
): Promise<{ changes: FieldChanges; statements: SqlStatement[] }> {
  const { _tx_bean_module: module, _tx_bean_id: id, _tx_updated_fields } = deal;
  let changes = _tx_updated_fields ?? {};
  const names = listPassingFields(changes).map(getOriginalField);
  const link = names.length && findPartLink(session.model, module);
  if (!link) return { changes, statements: [] };
  const table = session.table(link.relatedModule);
  const items = (await session.read(table.select(await listParts(session, module, id)))).flat();
  const statements = items.flatMap((item) => {
    if (later && names.some((name) => later.columnsOf(readText(item, 'id')).has(name))) return [];
    const passed = passToItem(session.model, { ...deal, _tx_updated_fields: changes }, table, item);
    changes = passed.changes;
    return table.write(passed.item, item);
  });
  return { changes, statements };
}

/** The same after the server has done so, too. */
export async function takePassedOn(
  session: StorageSession,
  deal: DealChange,
  later: WaitingChanges,
): Promise<SqlStatement[]> {
  const { changes, statements } = await passOn(session, deal, later);
  const passed = [deal._tx_updated_fields, changes].flatMap(listPassedValues);
  for (const { id, after } of passed) session.noteChange({ ...after, id });
  return statements;
}

/**
 * Does so again for a record that may be open now, or in the deal, and wasn't before, or the other way round. Returns nothing if
 * the change isn't for records of its module.
 */
export function passOnAgain(
  { model, table }: Pick<Subject, 'model' | 'table'>,
  row: LogRow,
  item: State,
  former?: State,
): { changes: FieldChanges; item: State } | undefined {
  if (!passesOn(model, row, table.name)) return undefined;
  const wasLeftOut = !some(listPassedOn(row), { id: item.id });
  // The server has a newer value from the user, or got the line item later.
  const staysOut = former && wasLeftOut && isOpenIn(model, row, table, former);
  return staysOut ? { changes: row._tx_updated_fields ?? {}, item } : passToItem(model, row, table, item);
}

/** A record as the server has just told of it, and as the device had it. */
interface News {
  table: ModuleTable;
  row: SqlRow;
  stored?: SqlRow;
}

/**
 * Does so for line items that the device didn't have yet, or that weren't open in the deal, and changes their rows. Returns the
 * changes of the deals with a note of it.
 */
export function passOnToNews(model: OfflineModel, log: LogRow[], news: News[]): RecordRow[] {
  return log.flatMap((row) => {
    if (isLinkRow(row)) return [];
    let deal = row;
    for (const item of news) {
      const isKnown = item.stored && some(listPassedOn(deal), { id: item.row.id });
      const passed = !isKnown && passOnAgain({ ...item, model }, deal, item.row, item.stored);
      if (!passed) continue;
      item.row = passed.item;
      deal = { ...deal, _tx_updated_fields: passed.changes };
    }
    return isEqual(deal, row) ? [] : [deal];
  });
}

/** A line item that is closed, or in another deal, stays as it is. */
function passToItem(
  model: OfflineModel,
  deal: DealChange,
  table: ModuleTable,
  item: SqlRow,
): { changes: FieldChanges; item: SqlRow } {
  const id = readText(item, 'id');
  const changes = forgetPassedOn(deal._tx_updated_fields, id);
  let next = item;
  for (const name of isOpenIn(model, deal, table, item) ? listPassingFields(changes) : []) {
    const [field, change] = [getOriginalField(name), changes[name]];
    if (!change || !table.hasColumn(field)) continue;
    const results = listDependent(table, [field]);
    const columns = [field, ...map(results, 'name')];
    const before = pick(next, columns);
    next = calculateAgain(table, results, { ...next, [field]: table.toColumn(field, change.after) ?? null });
    const own = { module: table.name, id, before, after: pick(next, columns) };
    changes[name] = { ...change, passedOn: [...(change.passedOn ?? []), own] };
  }
  return { changes, item: next };
}

/** The server counts the closed ones. A line item whose stage the device doesn't know may be closed. */
function isOpenIn(
  model: OfflineModel,
  { _tx_bean_module: module, _tx_bean_id: id }: DealChange,
  items: ModuleTable,
  item: SqlRow,
): boolean {
  const [deals, link] = [model.table(module), findPartLink(model, module)];
  const [column = ''] = link ? getShownColumns(link, 'related') : [];
  if (!deals || !link || item._deleted || item[column] !== id || isNil(item.sales_stage)) return false;
  const count = deals.field('closed_revenue_line_items');
  return !(count && calculate(deals, count, createOwner(link, { id }, [items.toRecord(item, true)])));
}
