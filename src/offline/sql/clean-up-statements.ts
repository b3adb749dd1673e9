import type { SqlStatement } from '../../plugins/platform-calls';
import type { Link } from './links';
import type { ModuleTable } from './module-table';
import { allOf, type Condition, ident } from './statement';

/**
 * Statements that choose the records to remove when a module has too many. They never choose records with waiting
 * changes.
 */

/** The record `d` has no waiting changes. */
export const NOT_WAITING: Condition = {
  sql:
    'd."id" NOT IN (SELECT _tx_bean_id FROM _tx_log' +
    ' UNION SELECT _tx_related_id FROM _tx_log WHERE _tx_related_id IS NOT NULL)',
  params: [],
};

export interface CleanUpChoice {
  /** Only records that were last viewed before this date. */
  expirationDate?: string;
  /** Leaves out favorites, followed records and those assigned to this user. */
  exceptOf?: string;
  limit: number;
}

/** The records viewed least recently, starting with those that were never viewed. */
export function findViewedBefore(
  table: ModuleTable,
  { expirationDate, exceptOf, limit }: CleanUpChoice,
): SqlStatement {
  const isOld = expirationDate && {
    sql: '(v.date_last_viewed IS NULL OR v.date_last_viewed < ?)',
    params: [expirationDate],
  };
  const isOfNobody = exceptOf === undefined ? [] : describeOthers(table, exceptOf);
  const where = allOf([NOT_WAITING, isOld || undefined, ...isOfNobody]) ?? NOT_WAITING;
  return {
    sql:
      `SELECT d."id" FROM ${ident(table.name)} AS d LEFT JOIN _view_dates AS v ON v.bean_id = d."id"` +
      ` WHERE ${where.sql} ORDER BY v.date_last_viewed LIMIT ?`,
    params: [...where.params, limit],
  };
}

function describeOthers(table: ModuleTable, userId: string): Condition[] {
  const conditions: Condition[] = [
    { sql: 'COALESCE(d."my_favorite", 0) = 0', params: [] },
    { sql: 'COALESCE(d."following", 0) = 0', params: [] },
  ];
  const isOfOther = { sql: `COALESCE(d."assigned_user_id", '') <> ?`, params: [userId] };
  return table.hasColumn('assigned_user_id') ? [...conditions, isOfOther] : conditions;
}

/** All records of a module, each with the id of the one that it belongs to. `link` is that of the other one. */
export function selectWithOwners(module: string, link?: Link): SqlStatement {
  const records = `FROM ${ident(module)} AS d`;
  if (!link) return { sql: `SELECT d."id" ${records}` };
  if (link.type === 'column')
    return { sql: `SELECT d."id", d.${ident(link.columns.id)} AS owner ${records}` };
  const [own, related] = [link.columns.own, link.columns.related].map(ident);
  return {
    sql: `SELECT d."id", r.${own} AS owner ${records} LEFT JOIN ${ident(link.table)} AS r ON r.${related} = d."id"`,
  };
}

/** The number of records of each module by its name, including deleted ones. */
export function countRecords(modules: string[]): SqlStatement {
  const counts = modules.map((module) => `(SELECT COUNT(*) FROM ${ident(module)}) AS ${ident(module)}`);
  return { sql: `SELECT ${counts.join(', ')}` };
}
