import { difference, uniq } from 'lodash-es';
import { app } from '../../../framework/app';
import type { Attributes } from '../../../framework/records/model';
import { membersOf } from '../../../framework/utils/members';
import type { SqlRow, SqlStatement, SqlValue } from '../../../plugins/platform-calls';
import { parseJson, readText } from '../../sql/column-values';
import { deleteFileEntries, linkTempFilesWithRecord } from '../../sql/file-statements';
import type { FieldChange } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import { anyOf, forIds, ident, marks } from '../../sql/statement';
import type { StorageSession } from '../storage-session';

/** The list of a record's files after a form has added and removed some through the list's link. */
export function listAttachments(table: ModuleTable, values: Attributes, stored?: SqlRow): Attributes {
  const { field = '', link = '' } = table.attachments ?? {};
  const delta = values[link];
  if (!delta) return {};
  const { create, delete: removed } = membersOf(delta);
  const removedIds: unknown[] = [removed ?? []].flat().map((file) => membersOf(file).id ?? file);
  const kept = readList(stored && table.toRecord(stored)[field]).filter(({ id }) => !removedIds.includes(id));
  const added = readList(create).map((file) => ({ ...file, id: String(file.filename_guid ?? file.id) }));
  return { [field]: { records: [...kept, ...added], next_offset: -1 } };
}

/** Assigns new files to the record, and forgets the files that were removed from it. */
export function keepAttachments({ attachments }: ModuleTable, id: string, value: unknown): SqlStatement[] {
  if (!attachments) return [];
  const waiting = readList(value).filter(({ fsEntry }) => fsEntry);
  const ids = waiting.map((file) => String(file.id));
  return [
    ...(ids.length ? [linkTempFilesWithRecord(id, attachments.field, ids)] : []),
    deleteFileEntries(id, attachments.field, ids),
  ];
}

/**
 * The files that waiting changes have added to a list, and that it no longer has. The server may have got them: from a
 * request whose answer was lost or hasn't come yet.
 */
export function listFormerIds(former: FieldChange[], after: unknown): string[] {
  const listIds = (value: unknown) => readList(value).map(({ id }) => String(id));
  const added = former.flatMap((each) => [...(each.formerIds ?? []), ...listIds(each.after)]);
  return difference(uniq(added), listIds(former[0]?.before), listIds(after));
}

/** The files of an attachment field: a collection, or a plain list on older servers. */
export function readList(value: unknown): Attributes[] {
  const records = Array.isArray(value) ? value : membersOf(value).records;
  return Array.isArray(records) ? records : [];
}

/** Each search reads all lists of files, so it looks for several ids. */
const IDS_PER_SEARCH = 100;

/** Leaves out the files whose own records wait to be deleted. */
export async function hideDeletedFiles<Row extends SqlRow>(
  session: StorageSession,
  table: ModuleTable,
  rows: Row[],
): Promise<Row[]> {
  const { model } = session;
  const field = table.attachments?.field ?? '';
  const ids = rows.flatMap((row) => readList(parseJson(row[field]))).map(({ id }) => String(id));
  const files = ids.length ? model.table(getFileModule(model, table)) : undefined;
  if (!files) return rows;
  const selects = forIds(ids, (some) => ({
    sql: `SELECT "id" FROM ${ident(files.name)} WHERE "_deleted" = 1 AND "id" IN (${marks(some)})`,
    params: some,
  }));
  const deleted = (await session.read(selects)).flat().map((row) => readText(row, 'id'));
  return deleted.length ? rows.map((row) => ({ ...row, [field]: omitFiles(row[field], deleted) })) : rows;
}

/** The statements that remove deleted records from the lists of files. */
export async function removeFromLists(
  session: StorageSession,
  module: string,
  ids: string[],
): Promise<SqlStatement[]> {
  const { model } = session;
  const tables = Object.keys(app.config.files.knownMultiAttachments).flatMap(
    (name) => model.table(name) ?? [],
  );
  const statements: SqlStatement[] = [];
  for (const table of tables.filter((one) => getFileModule(model, one) === module)) {
    const { field = '' } = table.attachments ?? {};
    const selects = forIds(
      ids,
      (some) => {
        const named = anyOf(some.map((id) => ({ sql: `${ident(field)} LIKE ?`, params: [`%${id}%`] })));
        const sql = `SELECT "id", ${ident(field)} FROM ${ident(table.name)} WHERE ${named?.sql}`;
        return { sql, params: named?.params };
      },
      IDS_PER_SEARCH,
    );
    for (const row of (await session.read(selects)).flat()) {
      const sql = `UPDATE ${ident(table.name)} SET ${ident(field)} = ? WHERE "id" = ?`;
      statements.push({ sql, params: [omitFiles(row[field], ids), readText(row, 'id')] });
    }
  }
  return statements;
}

/** The module whose records are the files of the list. */
function getFileModule(model: OfflineModel, { name, attachments }: ModuleTable): string {
  return attachments ? model.relatedModule(name, attachments.link ?? 'attachments') : '';
}

/** Both kinds of lists are stored as plain lists. */
function omitFiles(stored: SqlValue | undefined, ids: string[]): string {
  return JSON.stringify(readList(parseJson(stored)).filter(({ id }) => !ids.includes(String(id))));
}
