import { findLast, isEqual, isNil, mapValues, omit, partition, uniqBy } from 'lodash-es';
import { app } from '../../../framework/app';
import type { FieldDefinition } from '../../../framework/metadata/metadata-types';
import { MixedBeanCollection } from '../../../framework/records/mixed-bean-collection';
import { isDocument, OWNERS } from '../../../framework/records/parts';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import type { SqlRow, SqlValue } from '../../../plugins/platform-calls';
import {
  type FieldChanges,
  isLinkRow,
  type LogRow,
  type RecordReference,
  type RecordRow,
  SyncActions,
} from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import { listSentFields, WaitingChanges } from '../log/waiting-changes';
import { findOwner, findTop, listParts } from '../records/owners';
import { SqlStoredRecords } from '../records/sql-stored-records';
import type { StorageSession } from '../storage-session';
import { calculate, isResult, listSources } from '../values/calculated-values';
import { keepDealTotals } from './deal-totals';
import { LogUpdate } from './log-update';

/*
 * A quote adds up its groups, and a group its line items. A form logs the new totals as changes of the quote and the group. When
 * something else changes them, they are calculated again. Deals are different: see `Deal`.
 */

/** A calculated field before a change. */
interface FormerTotal {
  /** The result of its formula; undefined if the device can't calculate it. */
  result?: SqlValue;
  /** It has another value, which stays: a user has entered it, or only the server can calculate it. */
  isEntered: boolean;
}

/** By the record's id and the field's name. */
type FormerTotals = Map<string, Map<string, FormerTotal>>;

/**
 * Makes a change, and adds up the given quotes and deals again. `isUndone` tells that the server doesn't get to know the
 * change.
 */
export function keepTotals<Result>(
  session: StorageSession,
  tops: RecordReference[],
  change: () => Promise<Result>,
  isUndone = false,
): Promise<Result> {
  const [documents, deals] = partition(tops, ({ module }) => isDocument(module));
  return keepDealTotals(session, deals, () => renewDocuments(session, documents, change, isUndone));
}

async function renewDocuments<Result>(
  session: StorageSession,
  tops: RecordReference[],
  change: () => Promise<Result>,
  isUndone: boolean,
): Promise<Result> {
  const formers: FormerTotals = new Map();
  for (const top of tops) await noteTotals(session, top, formers);
  const result = await change();
  for (const top of tops) await renewTotals(session, top, formers, isUndone);
  return result;
}

/**
 * Takes over what the server has answered about records of these modules. While changes of a quote's parts wait, it adds up
 * other parts than the device shows. `sent` are changes that it has got now.
 */
export async function keepDocumentTotals<Result>(
  session: StorageSession,
  modules: string[],
  change: () => Promise<Result>,
  sent: LogRow[] = [],
): Promise<Result> {
  if (!modules.some((module) => isDocument(OWNERS[module] ?? module))) return change();
  const { rows } = (await WaitingChanges.all(session)).without(sent);
  const tops: RecordReference[] = [];
  for (const row of rows) {
    const isOfPart = isDocument(OWNERS[row._tx_bean_module] ?? '');
    if (isOfPart && affectsTotals(session, row))
      tops.push(await findTop(session, row._tx_bean_module, row._tx_bean_id));
  }
  return renewDocuments(session, uniqBy(tops, 'id'), change, false);
}

/**
 * Notes that the server has just added up again what a changed record belongs to: these deals, or its quote and the group in it.
 * Answers to earlier requests have their former totals.
 */
export async function noteNewTotals(
  session: StorageSession,
  { module, id }: RecordReference,
  deals: RecordReference[] = [],
): Promise<void> {
  for (const deal of deals) session.noteChange({ id: deal.id, _server_totals: null });
  const owner = await findOwner(session, module, id);
  if (!owner || !isDocument(owner.module)) return;
  const totals = listCalculated(session.table(owner.module));
  session.noteChange({ id: owner.id, ...Object.fromEntries(totals.map(({ name }) => [name, null])) });
  await noteNewTotals(session, owner);
}

async function noteTotals(
  session: StorageSession,
  top: RecordReference,
  formers: FormerTotals,
): Promise<void> {
  for (const record of await readOwners(session, top)) {
    const table = session.table(record.module);
    const totals = listCalculated(table).map((field): [string, FormerTotal] => [
      field.name,
      readTotal(table, field, record),
    ]);
    formers.set(getId(record), new Map(totals));
  }
}

function readTotal(table: ModuleTable, field: FieldDefinition, record: TarvoBean): FormerTotal {
  const [value, result] = [record.get(field.name), calculate(table, field, record)];
  // A total without a value is still unknown.
  const isNamed = result !== undefined || !isNil(value);
  return { result, isEntered: isNamed && !isResult(field, table.toColumn(field.name, value), result) };
}

interface TotalVersions {
  /** The result of the formula after the change; undefined if the device can't calculate it. */
  present?: SqlValue;
  /** Undefined if the change has restored the record. */
  former?: FormerTotal;
  /** The value from before all waiting changes, if these don't affect it any more. */
  original?: SqlValue;
}

/** The value that a field has after a change, or undefined if it stays. Null means that only the server can tell. */
function renewTotal(
  { enforced }: FieldDefinition,
  { present, former, original }: TotalVersions,
): SqlValue | undefined {
  // Users may have entered a restored record's totals, except the enforced ones.
  const isEntered = former ? former.isEntered : !enforced;
  if (isEntered) return undefined;
  // Neither the former result nor a total of the server's counts the changes that still wait.
  return present ?? original ?? (former ? null : undefined);
}

/** Calculates the totals again, and corrects them in the log. */
async function renewTotals(
  session: StorageSession,
  top: RecordReference,
  formers: FormerTotals,
  isUndone: boolean,
): Promise<void> {
  for (const record of await readOwners(session, top)) {
    const [id, table] = [getId(record), session.table(record.module)];
    const former = formers.get(id);
    const originals = isUndone ? await findOriginals(session, record) : {};
    const results: SqlRow = {};
    for (const field of listCalculated(table)) {
      const { name } = field;
      const present = calculate(table, field, record);
      const result = renewTotal(field, { present, former: former?.get(name), original: originals[name] });
      if (result === undefined) continue;
      results[name] = result;
      // The next formulas can read it.
      record.set(name, result);
    }
    const { rows } = await WaitingChanges.of(session, [id]);
    const update = await LogUpdate.of(session, ...rows);
    correctLog(update, table, id, results);
    const { stored } = await update.findStored(table.name, id);
    const isLacking = Object.values(results).includes(null);
    if (stored)
      update.add(...table.write({ ...stored, ...results, ...(isLacking && { _is_whole: 0 }) }, stored));
    await update.carryOut();
  }
}

/**
 * The totals from before the waiting changes, if these don't affect them any more. A user who may not see prices gets them
 * back like this, because the device can't calculate them.
 */
async function findOriginals(session: StorageSession, record: TarvoBean): Promise<SqlRow> {
  const [id, table] = [getId(record), session.table(record.module)];
  const { rows } = await WaitingChanges.of(session, await listParts(session, table.name, id));
  if (rows.some((row) => affectsTotals(session, row))) return {};
  const changes: FieldChanges = Object.assign(
    {},
    ...rows
      .filter((row) => row._tx_bean_id === id)
      .map((row) => row._tx_updated_fields)
      .reverse(),
  );
  return mapValues(changes, ({ before }, name) => table.toColumn(name, before) ?? null);
}

/** Whether a change has more than totals and fields that no formula reads, such as a name. */
function affectsTotals({ model }: StorageSession, row: LogRow): boolean {
  if (isLinkRow(row) || !row._tx_updated_fields || row._tx_action === SyncActions.CREATE) return true;
  const table = model.table(row._tx_bean_module);
  const read = (table?.fields ?? []).flatMap(({ formula }) => listSources(formula));
  return listSentFields(row._tx_updated_fields).some(
    (name) => !table?.field(name)?.enforced && ['currency_id', ...read].includes(name),
  );
}

/** The stored record and its parts that have parts themselves. Each comes after its own parts. */
async function readOwners(session: StorageSession, { module, id }: RecordReference): Promise<TarvoBean[]> {
  const table = Object.values(OWNERS).includes(module) && session.model.table(module);
  const [[row] = []] = table ? await session.read(table.select([id])) : [];
  const stored = row && (await new SqlStoredRecords(session).complete(module, row));
  return stored ? listOwners(app.data.createBean(module, stored)) : [];
}

function listCalculated({ fields }: ModuleTable): FieldDefinition[] {
  return fields.filter(({ calculated }) => calculated);
}

function getId({ id, newId }: TarvoBean): string {
  return String(id ?? newId);
}

function listOwners(record: TarvoBean): TarvoBean[] {
  const lists = Object.values(record.attributes).filter((value) => value instanceof MixedBeanCollection);
  const parts = lists.flatMap(({ models }) => models).filter(({ module }) => isDocument(module));
  return [...parts.flatMap(listOwners), record];
}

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
    const isBack = isResult(table.field(name) ?? { name }, table.toColumn(name, change?.before), after);
    if (fields && change && !isBack) fields[name] = { ...change, after: table.toValue(name, after) };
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
