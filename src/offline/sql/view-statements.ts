/*
 * Builds the statements that note, read, remove and list the times at which records were last
 * viewed; running them is left to the caller. Reading and deleting split long lists of ids over
 * several statements, so their callers have to combine the results.
 */
import type { SqlStatement } from '../../plugins/platform-calls';
import type { ModuleTable } from './module-table';
import { forIds, ident, marks } from './statement';

/** Statements on `_view_dates`: when the user last viewed a record. */

export interface View {
  module: string;
  id: string;
  time: string;
}

/**
 * `bean_id` is the primary key, so a later view replaces the earlier row. If a record occurs twice
 * in the list, its last entry wins, even with an older time.
 */
export function updateLastViewed(views: View[]): SqlStatement[] {
  return views.map(({ id, module, time }) => ({
    sql: 'REPLACE INTO _view_dates (bean_id, bean_module, date_last_viewed) VALUES (?, ?, ?)',
    params: [id, module, time],
  }));
}

export function readLastViewed(ids: string[]): SqlStatement[] {
  return forIds(ids, (some) => ({
    sql: `SELECT bean_id, date_last_viewed FROM _view_dates WHERE bean_id IN (${marks(some)})`,
    params: some,
  }));
}

export function deleteLastViewed(ids: string[]): SqlStatement[] {
  return forIds(ids, (some) => ({
    sql: `DELETE FROM _view_dates WHERE bean_id IN (${marks(some)})`,
    params: some,
  }));
}

/** Finds the records of several modules that the user viewed last, newest first. */
export function findRecents(tables: ModuleTable[], limit: number): SqlStatement {
  // The join leaves out views of records that are deleted or no longer on the device.
  const selects = tables.map(
    ({ name }) =>
      'SELECT v.bean_module, v.bean_id, v.date_last_viewed FROM _view_dates AS v' +
      ` JOIN ${ident(name)} AS d ON d."id" = v.bean_id WHERE v.bean_module = ? AND d."_deleted" = 0`,
  );
  // Order and limit apply to the union as a whole. The values follow the question marks: one
  // module name per table, then the limit.
  return {
    sql: `${selects.join(' UNION ALL ')} ORDER BY date_last_viewed DESC LIMIT ?`,
    params: [...tables.map(({ name }) => name), limit],
  };
}
