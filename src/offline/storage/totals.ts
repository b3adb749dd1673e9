import { findLast, isEqual, omit } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { SqlRow } from '../../plugins/platform-calls';
import {
  type FieldChanges,
  type LogRow,
  type RecordReference,
  type RecordRow,
  SyncActions,
} from '../sql/log-row';
import type { ModuleTable } from '../sql/module-table';
import { calculate } from './calculated-values';
import { LogUpdate } from './log-update';
import { OWNERS } from './owners';
import { SqlStoredRecords } from './sql-stored-records';
import type { StorageSession } from './storage-session';
import { listSentFields, WaitingChanges } from './waiting-changes';

/*
 * A quote adds up its groups, and a group its line items. A form logs the new totals as changes of the quote and the group.
 * When the change of a line item is undone, they are calculated again.
 */

/** The fields of each record that are the result of their formulas, by the record's id. */
export type Totals = Map<string, FieldDefinition[]>;

/** Finds the totals of a record and of its parts. Those that the device can't calculate are left out. */
export async function findTotals(session: StorageSession, top: RecordReference): Promise<Totals> {
  const owners = await readOwners(session, top);
  return new Map(
    owners.map((record) => {
      const table = session.table(record.module);
      const isResult = (field: FieldDefinition) =>
        field.calculated &&
        calculate(table, field, record) === table.toColumn(field.name, record.get(field.name));
      return [String(record.id), table.fields.filter(isResult)];
    }),
  );
}

/** Calculates the totals again, and corrects them in the log. */
export async function renewTotals(
  session: StorageSession,
  top: RecordReference,
  totals: Totals,
): Promise<void> {
  for (const record of await readOwners(session, top)) {
    const { module, id = '' } = record;
    const table = session.table(module);
    const results: SqlRow = {};
    for (const field of totals.get(id) ?? []) {
      const result = calculate(table, field, record);
      if (result === undefined) continue;
      results[field.name] = result;
      record.set(field.name, result);
    }
    const { rows } = await WaitingChanges.of(session, [id]);
    const update = await LogUpdate.of(session, ...rows);
    correctLog(update, table, id, results);
    const { stored } = await update.findStored(module, id);
    if (stored) update.add(...table.write({ ...stored, ...results }, stored));
    await update.carryOut();
  }
}

/** The stored record and its parts that have parts themselves. Each comes after its own parts. */
async function readOwners(session: StorageSession, { module, id }: RecordReference): Promise<TarvoBean[]> {
  const table = session.model.table(module);
  if (!table || !isOwner(module)) return [];
  const [[row] = []] = await session.read(table.select([id]));
  const stored = row && !row._deleted && (await new SqlStoredRecords(session).complete(module, row));
  return stored ? listOwners(app.data.createBean(module, stored)) : [];
}

function listOwners(record: TarvoBean): TarvoBean[] {
  const lists = Object.values(record.attributes).filter((value) => value instanceof MixedBeanCollection);
  const parts = lists.flatMap(({ models }) => models).filter(({ module }) => isOwner(module));
  return [...parts.flatMap(listOwners), record];
}

const isOwner = (module: string) => Object.values(OWNERS).includes(module);

/** Leaves each total to one change, with its present value. A change ends if it has nothing else. */
function correctLog(update: LogUpdate, table: ModuleTable, id: string, results: SqlRow): void {
  const rows = update.rowsOf(id).filter(isEntry);
  const corrected = new Map<RecordRow, FieldChanges>(
    rows.map((row) => [row, omit(row._tx_updated_fields, Object.keys(results))]),
  );
  for (const [name, after] of Object.entries(results)) {
    const changing = rows.filter((row) => row._tx_updated_fields?.[name]);
    const [first] = changing;
    const change = first?._tx_updated_fields?.[name];
    // A change of the currency has the former currency for the value before, and the present one for the total.
    const last = findLast(changing, changesCurrency) ?? changing.at(-1);
    const holder = first?._tx_action === SyncActions.CREATE ? first : last;
    const fields = holder && corrected.get(holder);
    if (fields && change && table.toColumn(name, change.before) !== after)
      fields[name] = { ...change, after };
  }
  for (const [row, fields] of corrected) {
    if (row._tx_action === SyncActions.UPDATE && !listSentFields(fields).length) update.end(row);
    else if (!isEqual(fields, row._tx_updated_fields)) update.change({ ...row, _tx_updated_fields: fields });
  }
}

function isEntry(row: LogRow): row is RecordRow {
  return row._tx_action === SyncActions.CREATE || row._tx_action === SyncActions.UPDATE;
}

function changesCurrency({ _tx_updated_fields }: RecordRow): boolean {
  const { before, after } = _tx_updated_fields?.currency_id ?? {};
  return before !== after;
}
