import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { deleteFileEntries, deleteFilesOfRecord } from '../sql/file-statements';
import { addLink, type Pair, removeLink } from '../sql/link-statements';
import type { ColumnLink } from '../sql/links';
import {
  isLinkRow,
  type LinkRow,
  type LogRow,
  type RecordReference,
  type RecordRow,
  SyncActions,
} from '../sql/log-row';
import { LogUpdate } from './log-update';
import { removeRecords } from './sql-server-copies';
import type { StorageSession } from './storage-session';
import { writeRow } from './store-copy';
import { listFields } from './waiting-changes';

/** Takes a change back. What was changed again later keeps its value. */
export async function undoChange(session: StorageSession, row: LogRow): Promise<void> {
  const update = await LogUpdate.of(session, row);
  if (isLinkRow(row)) await undoLink(update, row);
  else if (row._tx_action === SyncActions.CREATE) removeNewRecord(update, row);
  else await restoreValues(update, row);
  await update.carryOut();
  if (!isLinkRow(row)) await session.clearFiles();
  app.events.trigger('offline:tx:rollback', { tx: row });
}

/** Nobody else knows the record, so nothing that was changed in it matters any longer. */
function removeNewRecord(update: LogUpdate, { _tx_bean_module: module, _tx_bean_id: id }: RecordRow): void {
  update.end(...update.rowsOf(id));
  update.add(...removeRecords(update.session.model, module, [id]), deleteFilesOfRecord(id));
}

async function restoreValues(update: LogUpdate, row: RecordRow): Promise<void> {
  const { _tx_bean_module: module, _tx_bean_id: id } = row;
  const order = update.rowsOf(id);
  const later = order.slice(order.findIndex(({ _tx_uid }) => _tx_uid === row._tx_uid) + 1);
  const values: Attributes = row._tx_action === SyncActions.DELETE ? { _deleted: 0 } : {};
  for (const field of listFields(row._tx_updated_fields)) {
    const before = row._tx_updated_fields?.[field]?.before ?? null;
    const next = later.find((other): other is RecordRow => !isLinkRow(other) && hasField(other, field));
    if (next) update.change(startFrom(next, field, before));
    else values[field] = before;
  }
  update.end(row);
  const { table, stored } = await update.findStored(module, id);
  if (!table || !stored) return;
  const restored = table.toRow(values, stored);
  const isSent = !update.waiting.columnsOf(id).size;
  const date = isSent ? restored.date_modified : restored._client_date_modified;
  update.add(
    ...writeRow(update.session.model, table, { ...restored, _client_date_modified: date ?? null }, stored),
  );
  const files = Object.keys(values).filter(
    (field) => isFileField(table.field(field)?.type) || field === table.attachments?.field,
  );
  update.add(...files.map((field) => deleteFileEntries(id, field)));
}

const isFileField = (type = '') => type === 'file' || type === 'image';

function hasField({ _tx_updated_fields }: RecordRow, field: string): boolean {
  return Object.hasOwn(_tx_updated_fields ?? {}, field);
}

/** The later change now leads away from the value that stood there before both. */
function startFrom(row: RecordRow, field: string, before: unknown): RecordRow {
  const change = { before, after: row._tx_updated_fields?.[field]?.after ?? null };
  return { ...row, _tx_updated_fields: { ...row._tx_updated_fields, [field]: change } };
}

async function undoLink(update: LogUpdate, row: LinkRow): Promise<void> {
  const { model } = update.session;
  const link = model.link(row._tx_related_module, row._tx_link);
  const pair = { id: row._tx_related_id, relatedId: row._tx_bean_id };
  const { before } = row._tx_updated_fields;
  update.end(row);
  if (!link) return;
  if (row._tx_action === SyncActions.UNLINK) update.add(...addLink(model, link, pair));
  else if (before && link.type === 'column') await returnToParent(update, link, pair, before);
  else update.add(...removeLink(model, link, pair));
}

/** The former parent may be of a module that has no such link. */
async function returnToParent(
  update: LogUpdate,
  { holder, module, relatedModule, columns, roles }: ColumnLink,
  { id, relatedId }: Pair,
  parent: RecordReference,
): Promise<void> {
  const child = holder === 'own' ? { module, id } : { module: relatedModule, id: relatedId };
  const { table, stored } = await update.findStored(child.module, child.id);
  if (!table || !stored) return;
  const { stored: former } = await update.findStored(parent.module, parent.id);
  const row = table.toRow(
    {
      [columns.id]: parent.id,
      ...Object.fromEntries(Object.keys(roles).map((column) => [column, parent.module])),
      ...(columns.name && { [columns.name]: former?.name ?? '' }),
    },
    stored,
  );
  update.add(...writeRow(update.session.model, table, row, stored));
}
