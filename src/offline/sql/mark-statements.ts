import type { SqlStatement } from '../../plugins/platform-calls';
import type { ModuleTable } from './module-table';
import { forIds, ident, marks } from './statement';

/** Statements on `_to_be_synced`: the records that the pull has to read or remove. */

type MarkAction = 'update' | 'delete';

export interface NewMark {
  id: string;
  action: MarkAction;
  /** The device is to have the record even if it isn't stored yet. */
  isAdded?: boolean;
}

export interface PullMark {
  id: string;
  action: MarkAction;
  /** A record that is marked again gets a new number. */
  number: number;
}

/** Marks a record. Without `isAdded`, only if it is stored. */
export function markToBeSynced({ name }: ModuleTable, { id, action, isAdded }: NewMark): SqlStatement {
  const record = isAdded ? 'VALUES (?, ?, ?)' : `SELECT ?, ?, ? FROM ${ident(name)} WHERE "id" = ?`;
  return {
    sql: `REPLACE INTO _to_be_synced (bean_id, bean_module, action) ${record}`,
    params: isAdded ? [id, name, action] : [id, name, action, id],
  };
}

export function readToBeSynced(module: string, limit: number): SqlStatement {
  return {
    sql: 'SELECT rowid AS number, bean_id, action FROM _to_be_synced WHERE bean_module = ? ORDER BY bean_id LIMIT ?',
    params: [module, limit],
  };
}

/** Removes the given marks, unless they were set again in the meantime. */
export function removeMarks(marks: PullMark[]): SqlStatement[] {
  return marks.map(({ id, number }) => ({
    sql: 'DELETE FROM _to_be_synced WHERE bean_id = ? AND rowid = ?',
    params: [id, number],
  }));
}

/** Removes all marks of the records. */
export function resetToBeSynced(ids: string[]): SqlStatement[] {
  return forIds(ids, (some) => ({
    sql: `DELETE FROM _to_be_synced WHERE bean_id IN (${marks(some)})`,
    params: some,
  }));
}
