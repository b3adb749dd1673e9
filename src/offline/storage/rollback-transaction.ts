import { omit } from 'lodash-es';
import { app } from '../../framework/app';
import { isFileType } from '../../framework/metadata/field-types';
import type { Attributes } from '../../framework/records/model';
import type { SqlStatement } from '../../plugins/platform-calls';
import { readText } from '../sql/column-values';
import { deleteFileEntries, deleteFilesOfRecord } from '../sql/file-statements';
import { buildDeleteRelationship, buildSqlReplaceRelationship, type Pair } from '../sql/link-statements';
import { type ColumnLink, findShowingEnd, getShownColumns, type Link } from '../sql/links';
import {
  isLinkRow,
  type LinkRow,
  type LogRow,
  NO_LINK,
  type RecordReference,
  type RecordRow,
  SyncActions,
} from '../sql/log-row';
import { selectTransactionsNaming, toLogRow } from '../sql/log-statements';
import type { OfflineModel } from '../sql/offline-model';
import { ident } from '../sql/statement';
import { LogUpdate } from './log-update';
import { findNext, passOnPartner, startFrom } from './next-change';
import { OWNERS } from './owners';
import { followRelatedFields } from './related-fields';
import { removeRecords } from './sql-server-copies';
import type { StorageSession } from './storage-session';
import { writeRow } from './store-copy';
import { isAbout, listFields } from './waiting-changes';

/** Undoes a change. Fields that were changed again later keep their values. */
export async function rollbackTransaction(session: StorageSession, row: LogRow): Promise<void> {
  const isNew = row._tx_action === SyncActions.CREATE;
  if (isNew) await removeNewParts(session, row);
  const naming = isNew ? await readNaming(session, row) : [];
  const update = await LogUpdate.of(session, row, ...naming);
  if (isLinkRow(row)) await undoLink(update, row);
  else if (isNew) await removeNewRecord(update, row);
  else await restoreValues(update, row);
  await update.carryOut();
  if (!isLinkRow(row)) await session.clearFiles();
  app.events.trigger('offline:tx:rollback', { tx: row });
}

async function readNaming(session: StorageSession, { _tx_bean_id }: LogRow): Promise<LogRow[]> {
  const [rows = []] = await session.read([selectTransactionsNaming(_tx_bean_id)]);
  return rows.map(toLogRow);
}

/** Removes what was added to a new record and can't exist without it, such as the line items of a quote's group. */
async function removeNewParts(session: StorageSession, owner: LogRow): Promise<void> {
  const parts = (await readNaming(session, owner)).filter(
    (row) =>
      row._tx_action === SyncActions.CREATE &&
      row._tx_related_id === owner._tx_bean_id &&
      OWNERS[row._tx_bean_module] === owner._tx_bean_module,
  );
  for (const part of parts) await rollbackTransaction(session, part);
}

/**
 * The server doesn't know the record, so all changes of it are removed too. Other records that were created or changed
 * together with it stay, and are sent without it.
 */
async function removeNewRecord(
  update: LogUpdate,
  { _tx_bean_module: module, _tx_bean_id: id }: RecordRow,
): Promise<void> {
  // Undo the last change first, so that each one restores the value before it.
  for (const row of [...update.waiting.rows].reverse()) {
    if (!isLinkRow(row) && row._tx_bean_id !== id) await leaveOut(update, row, id);
    else if (row._tx_action === SyncActions.LINK && isAbout(row, id)) await undoLink(update, row);
    else if (isAbout(row, id)) update.end(row);
  }
  for (const row of update.waiting.rows.filter(isLinkRow)) {
    if (row._tx_updated_fields.before?.id !== id) continue;
    update.change({ ...row, _tx_updated_fields: { ...row._tx_updated_fields, before: null } });
  }
  update.add(...(await removeRecords(update.session, module, [id])), deleteFilesOfRecord(id));
}

/**
 * Removes all references to a deleted record from a change: the link that it was made through, and the fields that name
 * the record.
 */
async function leaveOut(update: LogUpdate, row: RecordRow, id: string): Promise<void> {
  const { model } = update.session;
  const naming = listNamingFields(model, row, id);
  if (row._tx_related_id !== id) {
    if (naming.length) await restoreValues(update, row, naming);
    return;
  }
  const link = model.link(row._tx_related_module ?? '', row._tx_link ?? '');
  const ofPair = link?.type === 'table' ? Object.values(link.extraColumns) : [];
  await restoreValues(update, { ...row, ...NO_LINK }, [...naming, ...ofPair]);
  if (link) update.add(...buildDeleteRelationship(model, link, { id, relatedId: row._tx_bean_id }));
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

/** Undoes some or all of the changed fields. Fields that were changed again later keep their values. */
async function restoreValues(
  update: LogUpdate,
  row: RecordRow,
  fields = listFields(row._tx_updated_fields),
): Promise<void> {
  const { _tx_bean_module: module, _tx_bean_id: id } = row;
  const { model } = update.session;
  const linked = update.waiting.after(row).linkedColumnsOf(id);
  const values: Attributes = row._tx_action === SyncActions.DELETE ? { _deleted: 0 } : {};
  for (const field of fields) {
    const change = row._tx_updated_fields?.[field];
    const before = change?.before ?? null;
    const next = findNext(update, row, { module, id }, field);
    if (next) startFrom(update, next, field, { ...change, before });
    else if (change && !linked.has(field)) values[field] = before;
    if (next && isLinkRow(next)) update.add(...exchangePartner(model, row, field));
  }
  const rest = omit(row._tx_updated_fields, fields);
  if (row._tx_action === SyncActions.CREATE || listFields(rest).length) {
    update.change({ ...row, _tx_updated_fields: rest });
  } else {
    update.end(row);
  }
  const { table, stored } = await update.findStored(module, id);
  if (!table || !stored) return;
  const restored = table.toRow(values, stored);
  const isSent = !update.waiting.columnsOf(id).size;
  const date = isSent ? restored.date_modified : restored._client_date_modified;
  update.add(
    ...writeRow(update.session.model, table, { ...restored, _client_date_modified: date ?? null }, stored),
  );
  const files = Object.keys(values).filter(
    (field) => isFileType(table.field(field)?.type) || field === table.attachments?.field,
  );
  update.add(...files.map((field) => deleteFileEntries(id, field)));
}

/** The record has got another main partner since then, and keeps it. */
function exchangePartner(model: OfflineModel, row: RecordRow, field: string): SqlStatement[] {
  const { before, after } = row._tx_updated_fields?.[field] ?? {};
  const showing = (partner: unknown) => ({ id: row._tx_bean_id, [field]: String(partner ?? '') });
  return followRelatedFields(model, row._tx_bean_module, showing(before), showing(after), { isMain: false });
}

async function undoLink(update: LogUpdate, row: LinkRow): Promise<void> {
  const { model } = update.session;
  const link = model.link(row._tx_related_module, row._tx_link);
  const pair = { id: row._tx_related_id, relatedId: row._tx_bean_id };
  const { before } = row._tx_updated_fields;
  const isReplaced = await passOnPartner(update, row);
  update.end(row);
  if (!link) return;
  if (row._tx_action === SyncActions.UNLINK) update.add(...linkAgain(model, link, pair, isReplaced));
  else if (before && link.type === 'column') await returnToParent(update, link, pair, before);
  else update.add(...buildDeleteRelationship(model, link, pair), ...nameFormer(link, pair, before));
}

/** If the record has got another partner since then, it continues to show that one. */
function linkAgain(model: OfflineModel, link: Link, pair: Pair, isReplaced: boolean): SqlStatement[] {
  if (!isReplaced) return buildSqlReplaceRelationship(model, link, pair);
  if (link.type === 'column' || link.isSingle.own || link.isSingle.related) return [];
  return buildSqlReplaceRelationship(model, link, pair, { isMain: false, shown: ['own', 'related'] });
}

/** The record shows its former partner again. If the device doesn't have that one, it only knows the name from the log. */
function nameFormer(link: Link, { id, relatedId }: Pair, former: RecordReference | null): SqlStatement[] {
  const end = findShowingEnd(link);
  const [idColumn, nameColumn] = end ? getShownColumns(link, end) : [];
  if (!former?.name || !idColumn || !nameColumn) return [];
  const [module, shower] = end === 'own' ? [link.module, id] : [link.relatedModule, relatedId];
  const [table, shownId, name] = [module, idColumn, nameColumn].map(ident);
  return [
    {
      sql: `UPDATE ${table} SET ${name} = ? WHERE "id" = ? AND ${shownId} = ? AND ${name} IS NULL`,
      params: [former.name, shower, former.id],
    },
  ];
}

/** The previous parent may be of a module that has no such link. */
async function returnToParent(
  update: LogUpdate,
  { holder, module, relatedModule, columns, roles }: ColumnLink,
  { id, relatedId }: Pair,
  parent: RecordReference,
): Promise<void> {
  const child = holder === 'own' ? { module, id } : { module: relatedModule, id: relatedId };
  const { table, stored } = await update.findStored(child.module, child.id);
  const left = holder === 'own' ? relatedId : id;
  // The record may have another parent since then.
  if (!table || !stored || readText(stored, columns.id) !== left) return;
  const { stored: former } = await update.findStored(parent.module, parent.id);
  const row = table.toRow(
    {
      [columns.id]: parent.id,
      ...Object.fromEntries(Object.keys(roles).map((column) => [column, parent.module])),
      ...(columns.name && { [columns.name]: former?.name ?? parent.name }),
    },
    stored,
  );
  update.add(...writeRow(update.session.model, table, row, stored));
}
