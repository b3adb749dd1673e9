import { membersOf } from '../../framework/utils/members';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { parseJson, readText } from './column-values';
import { marks } from './statement';

/** Statements on `_files_storage`: the files that wait on the device to be sent. */

/** The record id of files that were added before their record exists. */
export const TEMPORARY_ID = 'temp';

export interface FileRow {
  id: string;
  module: string;
  record_id: string;
  field: string;
  file_name: string;
  /** The file's details from the form. */
  extraData: Record<string, unknown>;
  /** The file's location on the device. */
  fsEntry: Record<string, unknown>;
  date_modified: string;
}

const ALL = 'id, module, record_id, field, file_name, extra_data, fs_entry, date_modified';

export function saveFile({ extraData, fsEntry, ...row }: FileRow): SqlStatement {
  return {
    sql: `INSERT INTO _files_storage (${ALL}) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    params: [
      row.id,
      row.module,
      row.record_id,
      row.field,
      row.file_name,
      JSON.stringify(extraData),
      JSON.stringify(fsEntry),
      row.date_modified,
    ],
  };
}

export function toFileRow(row: SqlRow): FileRow {
  return {
    id: readText(row, 'id'),
    module: readText(row, 'module'),
    record_id: readText(row, 'record_id'),
    field: readText(row, 'field'),
    file_name: readText(row, 'file_name'),
    extraData: membersOf(parseJson(row.extra_data)),
    fsEntry: membersOf(parseJson(row.fs_entry)),
    date_modified: readText(row, 'date_modified'),
  };
}

export function readFileByField(recordId: string, field?: string): SqlStatement {
  const isField = field === undefined ? '' : ' AND field = ?';
  return {
    sql: `SELECT ${ALL} FROM _files_storage WHERE record_id = ?${isField}`,
    params: field === undefined ? [recordId] : [recordId, field],
  };
}

export function readFileByFsName(fileName: string): SqlStatement {
  return { sql: `SELECT ${ALL} FROM _files_storage WHERE file_name = ?`, params: [fileName] };
}

/** Deletes the entries of a record's file field, except for the given ones. */
export function deleteFileEntries(recordId: string, field: string, keptIds: string[] = []): SqlStatement {
  const others = keptIds.length ? ` AND id NOT IN (${marks(keptIds)})` : '';
  return {
    sql: `DELETE FROM _files_storage WHERE record_id = ? AND field = ?${others}`,
    params: [recordId, field, ...keptIds],
  };
}

export function deleteFilesOfRecord(recordId: string): SqlStatement {
  return { sql: 'DELETE FROM _files_storage WHERE record_id = ?', params: [recordId] };
}

export function deleteFileByFsName(fileName: string): SqlStatement {
  return { sql: 'DELETE FROM _files_storage WHERE file_name = ?', params: [fileName] };
}

/** Assigns temporary files to their new record. */
export function linkTempFilesWithRecord(recordId: string, field: string, ids: string[]): SqlStatement {
  return {
    sql: `UPDATE _files_storage SET record_id = ?, field = ? WHERE id IN (${marks(ids)})`,
    params: [recordId, field, ...ids],
  };
}

/** The files to keep. Those that were added before their record are only kept if that was after the given time. */
export function getFileList(since: string): SqlStatement {
  return {
    sql: 'SELECT file_name FROM _files_storage WHERE record_id IS NOT ? OR date_modified > ?',
    params: [TEMPORARY_ID, since],
  };
}
