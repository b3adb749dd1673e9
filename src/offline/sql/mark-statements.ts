import type { SqlStatement } from '../../plugins/platform-calls';
import type { ModuleTable } from './module-table';
import { forIds, ident, marks } from './statement';

/** Statements on `_to_be_synced`: the records that the pull has to read or remove. */

export type MarkAction = 'update' | 'delete';

export interface PullMark {
  id: string;
  action: MarkAction;
  /** A record that is marked again gets a new number. */
  number: number;
}

/** Marks the record if it is stored. */
export function markToBeSynced(table: ModuleTable, id: string, action: MarkAction): SqlStatement {
  return {
    sql:
      'REPLACE INTO _to_be_synced (bean_id, bean_module, action)' +
      ` SELECT "id", ?, ? FROM ${ident(table.name)} WHERE "id" = ?`,
    params: [table.name, action, id],
  };
}

/** Marks a record that the device may not have yet. */
export function markToBeAdded(table: ModuleTable, id: string): SqlStatement {
  return {
    sql: "REPLACE INTO _to_be_synced (bean_id, bean_module, action) VALUES (?, ?, 'update')",
    params: [id, table.name],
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
