import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { deleteFileEntries, linkTempFilesWithRecord } from '../sql/file-statements';
import type { ModuleTable } from '../sql/module-table';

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

/** The files of an attachment field: a collection, or a plain list on older servers. */
export function readList(value: unknown): Attributes[] {
  const records = Array.isArray(value) ? value : membersOf(value).records;
  return Array.isArray(records) ? records : [];
}
