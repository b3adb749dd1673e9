import { mapValues, omit, pickBy, some, uniqBy } from 'lodash-es';
import { app } from '../../../framework/app';
import { isFileType } from '../../../framework/metadata/field-types';
import { existsByItself, OWNERS } from '../../../framework/records/parts';
import { deleteFileEntries, deleteFilesOfRecord } from '../../sql/file-statements';
import { getShownColumns } from '../../sql/links';
import {
  type FieldChanges,
  isLinkRow,
  type LogRow,
  listIds,
  NO_LINK,
  type RecordReference,
  type RecordRow,
  SyncActions,
} from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { forgetPassedOn, listPassedOn } from '../log/passed-on';
import { findShownPartner } from '../log/record-state';
import { announceUpdate } from '../log/storage-events';
import { isAbout, listFields } from '../log/waiting-changes';
import { listParts, listTops } from '../records/owners';
import { removeRecords } from '../records/remove-records';
import type { StorageSession } from '../storage-session';
import { LogUpdate } from './log-update';
import { pairAgain } from './only-partners';
import { replay } from './replay';
import { findSharedCurrency, leaveOutCurrency } from './shared-currency';
import { keepTotals } from './totals';

/** Undoes a change. Then the device shows what it would show if only the others had been made. */
export async function rollbackTransaction(session: StorageSession, row: LogRow): Promise<void> {
  // What was moved to a new record returns to where it was.
  const naming = row._tx_action === SyncActions.CREATE ? await findNaming(session, row) : [];
  const tops: RecordReference[] = [];
  for (const each of [row, ...naming]) {
    const record = { module: each._tx_bean_module, id: each._tx_bean_id };
    const former = isLinkRow(each) ? [each._tx_updated_fields.before?.id] : [];
    tops.push(...(await listTops(session, record, [...listIds(each), ...former])));
  }
  await keepTotals(session, uniqBy(tops, 'id'), () => undo(session, row), true);
  for (const { module, id } of uniqBy(tops, 'id')) if (id !== row._tx_bean_id) announceUpdate(module, id);
}

async function undo(session: StorageSession, row: LogRow): Promise<void> {
  const isNew = row._tx_action === SyncActions.CREATE;
  if (isNew) await removeNewParts(session, row);
  const naming = isNew ? await findNaming(session, row) : [];
  const shared = await findSharedCurrency(session, row);
  const update = await LogUpdate.of(session, row, ...naming, ...shared);
  const former = update.waiting.rows;
  if (isNew) removeNewRecord(update, row._tx_bean_id);
  else update.end(row);
  for (const each of shared) leaveOutCurrency(update, each);
  const changed = former.filter((each) => !update.waiting.rows.includes(each));
  const records = uniqBy(
    changed.flatMap((each) => listChangedRecords(session.model, each)),
    'id',
  );
  for (const record of records) {
    if (!isNew || record.id !== row._tx_bean_id) await replay(update, record, former);
  }
  if (isNew) {
    const removals = await removeRecords(session, row._tx_bean_module, [row._tx_bean_id]);
    update.add(...removals, deleteFilesOfRecord(row._tx_bean_id));
  } else {
    update.add(
      ...listFileFields(session.model, row).map((field) => deleteFileEntries(row._tx_bean_id, field)),
    );
  }
  await pairAgain(update, former, changed);
  await update.carryOut();
  if (!isLinkRow(row)) await session.clearFiles();
  // A new record is gone. The others are only read after this task.
  if (!isNew) for (const { module, id } of records) announceUpdate(module, id);
  app.events.trigger('offline:tx:rollback', { tx: row });
}

/** The records whose stored values or links depend on a change. */
function listChangedRecords(model: OfflineModel, row: LogRow): RecordReference[] {
  const record = { module: row._tx_bean_module, id: row._tx_bean_id };
  const { _tx_related_module: module, _tx_related_id: id } = row;
  const holder = findShownPartner(model, row)?.record ?? (module && id ? { module, id } : record);
  return isLinkRow(row) ? [holder] : [record, holder, ...listPassedOn(row)];
}

function listFileFields(model: OfflineModel, row: LogRow): string[] {
  const table = model.table(row._tx_bean_module);
  if (!table || isLinkRow(row)) return [];
  return listFields(row._tx_updated_fields).filter(
    (field) => isFileType(table.field(field)?.type) || field === table.attachments?.field,
  );
}

/** The changes that contain the id of a row's record, also in their values. */
async function findNaming(session: StorageSession, { _tx_bean_id: id }: LogRow): Promise<LogRow[]> {
  const isNaming = (row: LogRow) => isAbout(row, id) || JSON.stringify(row._tx_updated_fields).includes(id);
  return (await session.log.read()).filter(isNaming);
}

/**
 * Removes what was made for a new record and can't exist without it, such as its comments or the line items of a deal, unless
 * those belong to another one by now.
 */
async function removeNewParts(session: StorageSession, owner: LogRow): Promise<void> {
  const { _tx_bean_module: module, _tx_bean_id: id } = owner;
  const present = await listParts(session, module, id);
  const isPart = (row: LogRow) =>
    OWNERS[row._tx_bean_module]
      ? OWNERS[row._tx_bean_module] === module && present.includes(row._tx_bean_id)
      : row._tx_related_id === id && !existsByItself(row._tx_bean_module);
  const naming = await findNaming(session, owner);
  const parts = naming.filter((row) => row._tx_action === SyncActions.CREATE && isPart(row));
  for (const part of parts) await undo(session, part);
}

/**
 * The server doesn't know the record, so all changes of it are removed too. Other records that were created or changed
 * together with it stay, and are sent without it.
 */
function removeNewRecord(update: LogUpdate, id: string): void {
  for (const { _tx_uid } of update.waiting.rows) {
    // An earlier one may have taken over what this one changed.
    const row = update.waiting.rows.find((each) => each._tx_uid === _tx_uid);
    if (!row) continue;
    if (row._tx_bean_id === id || (isLinkRow(row) && isAbout(row, id))) update.end(row);
    else if (isLinkRow(row)) continue;
    else if (some(listPassedOn(row), { id }))
      update.change({ ...row, _tx_updated_fields: forgetPassedOn(row._tx_updated_fields, id) });
    else leaveOut(update, row, id);
  }
}

/**
 * Removes all references to a deleted record from a change: the link that it was made through, and the fields that name
 * the record. If a new record was given another partner since, it is created with that one, because the server may require
 * one.
 */
function leaveOut(update: LogUpdate, row: RecordRow, id: string): void {
  const { model } = update.session;
  const isThrough = row._tx_related_id === id;
  const link = isThrough && model.link(row._tx_related_module ?? '', row._tx_link ?? '');
  const ofPair = link && link.type === 'table' ? Object.values(link.extraColumns) : [];
  const names = [...listNamingFields(model, row, id), ...ofPair];
  if (!names.length && !isThrough) return;
  const rest = omit(row._tx_updated_fields, names);
  if (row._tx_action !== SyncActions.CREATE) {
    if (listFields(rest).length)
      update.change({ ...row, ...(isThrough && NO_LINK), _tx_updated_fields: rest });
    else update.end(row);
    return;
  }
  const next = takeNext(update, row, [...names, ...(link ? getShownColumns(link, 'related') : [])]);
  update.change({ ...row, ...(isThrough && NO_LINK), _tx_updated_fields: { ...rest, ...next } });
}

/** Takes the next partner of a new record out of the change that chose it. */
function takeNext(update: LogUpdate, { _tx_bean_id }: RecordRow, names: string[]): FieldChanges {
  for (const row of update.rowsOf(_tx_bean_id)) {
    if (isLinkRow(row) || row._tx_action !== SyncActions.UPDATE) continue;
    const next = pickBy(row._tx_updated_fields, (_change, name) => names.includes(name));
    if (!some(next, 'after')) continue;
    const rest = omit(row._tx_updated_fields, names);
    if (listFields(rest).length) update.change({ ...row, _tx_updated_fields: rest });
    else update.end(row);
    return mapValues(next, (change) => ({ ...change, before: null }));
  }
  return {};
}

/** The changed fields that point to a record, with the fields that show its name and module. */
function listNamingFields(model: OfflineModel, row: RecordRow, id: string): string[] {
  const ids = listFields(row._tx_updated_fields).filter(
    (field) => row._tx_updated_fields?.[field]?.after === id,
  );
  const shown = model.table(row._tx_bean_module)?.fields ?? [];
  const companions = shown.filter(({ id_name = '' }) => ids.includes(id_name));
  return [...ids, ...companions.flatMap(({ name, type_name = '' }) => [name, type_name])];
}
