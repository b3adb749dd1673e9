import { isEqual, uniqWith } from 'lodash-es';
import type { Attributes } from '../../framework/records/model';
import type { SqlStatement, SqlValue } from '../../plugins/platform-calls';
import {
  type ColumnLink,
  type End,
  getShownColumns,
  type Link,
  type RelateColumns,
  type TableLink,
} from './links';
import type { OfflineModel } from './offline-model';
import { type Condition, forIds, ident, idents, marks } from './statement';

/*
 * Statements that create, read and remove links. A link goes from one record, its `own` end, to the `related` one. In
 * reads, `d` is the table of the related records and `r` the table of links.
 */

export interface Pair {
  id: string;
  relatedId: string;
}

const OTHER: Record<End, End> = { own: 'related', related: 'own' };

// Reading

/** The parts of a query for the records behind a link: the join, its additional columns, and the condition. */
export function findRelated(
  link: Link,
  id: string,
): { join: string; columns: string[]; condition: Condition } {
  if (link.type === 'column') return { join: '', columns: [], condition: findByColumn(link, id) };
  const { columns, extraColumns, isMutual } = link;
  const [table, own, related] = [link.table, columns.own, columns.related].map(ident);
  if (isMutual) {
    const one = (from: string, to: string) =>
      `SELECT ${to} FROM ${table} WHERE ${from} = ? AND ${ident('_deleted')} = 0`;
    const sql = `d."id" IN (${one(`${own}`, `${related}`)} UNION ${one(`${related}`, `${own}`)})`;
    return { join: '', columns: [], condition: { sql, params: [id, id] } };
  }
  return {
    join: ` JOIN ${table} AS r ON r.${related} = d."id"`,
    columns: Object.entries(extraColumns).map(([column, field]) => `r.${ident(column)} AS ${ident(field)}`),
    condition: { sql: `r.${own} = ? AND r."_deleted" = 0`, params: [id] },
  };
}

function findByColumn({ holder, module, columns, roles }: ColumnLink, id: string): Condition {
  const roleNames = Object.keys(roles);
  const isOfRole = roleNames.map((column) => ` AND ${ident(column)} = ?`).join('');
  if (holder === 'own') {
    const sql = `d."id" = (SELECT ${ident(columns.id)} FROM ${ident(module)} WHERE "id" = ?${isOfRole})`;
    return { sql, params: [id, ...Object.values(roles)] };
  }
  const conditions = [columns.id, ...roleNames].map((column) => `d.${ident(column)} = ?`);
  return { sql: conditions.join(' AND '), params: [id, ...Object.values(roles)] };
}

/** The ids of all records behind a link, with the link's own fields. Includes links whose removal waits to be sent. */
export function selectPartners(link: Link, id: string): SqlStatement {
  if (link.type === 'column') {
    const { condition } = findRelated(link, id);
    const sql = `SELECT d."id", 0 AS "_deleted" FROM ${ident(link.relatedModule)} AS d WHERE ${condition.sql}`;
    return { sql, params: condition.params };
  }
  const { table, columns, isMutual, extraColumns } = link;
  const extra = Object.keys(extraColumns).map((column) => `, ${ident(column)}`);
  const select = (from: End) =>
    `SELECT ${ident(columns[OTHER[from]])} AS id, "_deleted"${extra.join('')} FROM ${ident(table)}` +
    ` WHERE ${ident(columns[from])} = ?`;
  return isMutual
    ? { sql: `${select('own')} UNION ALL ${select('related')}`, params: [id, id] }
    : { sql: select('own'), params: [id] };
}

// Creating and removing

export interface LinkOptions {
  /** The time of a change made on the device. The server's changes don't set a date. */
  ts?: string;
  /** The related record's values, including those that belong to the link. */
  related?: Attributes;
  /** Records that already show the right partner. */
  shown?: End[];
  /** Whether this partner is the main one. True by default. */
  isMain?: boolean;
  /** The record with the link had no partner before. */
  isFirst?: boolean;
}

/** Links two records. If a record can have only one partner, its previous link is removed. */
export function buildSqlReplaceRelationship(
  model: OfflineModel,
  link: Link,
  pair: Pair,
  options: LinkOptions = {},
): SqlStatement[] {
  if (link.type === 'column') return [setParent(model, link, pair, options.ts)];
  const directions = link.isMutual ? [pair, { id: pair.relatedId, relatedId: pair.id }] : [pair];
  return [
    ...directions.flatMap((each) => leavePartners(model, link, each, options)),
    addPair(link, pair, options),
    ...showPartners(model, link, pair, options.shown),
  ];
}

/** Unlinks two records. With a `ts`, the link is only marked as deleted until the server has the change. */
export function buildDeleteRelationship(
  model: OfflineModel,
  link: Link,
  pair: Pair,
  { ts, shown }: Pick<LinkOptions, 'ts' | 'shown'> = {},
): SqlStatement[] {
  if (link.type === 'column') return [clearParent(model, link, pair, ts)];
  return [removePair(link, pair, ts), ...showPartners(model, link, pair, shown)];
}

/** Returns the child, which stores the other record's id, and the parent. */
function orderPair(link: ColumnLink, { id, relatedId }: Pair) {
  const own = { module: link.module, id };
  const related = { module: link.relatedModule, id: relatedId };
  return link.holder === 'own' ? { child: own, parent: related } : { child: related, parent: own };
}

function setParent(model: OfflineModel, link: ColumnLink, pair: Pair, ts?: string): SqlStatement {
  const { child, parent } = orderPair(link, pair);
  const { columns, roles } = link;
  return update(child.module, { sql: '"id" = ?', params: [child.id] }, [
    ...(columns.name
      ? nameOf(model, [child.module, parent.module], { sql: '?', params: [parent.id] }, columns)
      : []),
    set(columns.id, parent.id),
    ...Object.entries(roles).map(([column, role]) => set(column, role)),
    ...(ts ? [set('_client_date_modified', ts)] : []),
  ]);
}

/** Only clears the parent if the child still has this one. */
function clearParent(model: OfflineModel, link: ColumnLink, pair: Pair, ts?: string): SqlStatement {
  const { child, parent } = orderPair(link, pair);
  const { columns, roles } = link;
  const where = { sql: `"id" = ? AND ${ident(columns.id)} = ?`, params: [child.id, parent.id] };
  const cleared = [columns.id, columns.name, ...Object.keys(roles)].filter((column) => column !== undefined);
  return update(child.module, where, [
    ...cleared.flatMap((column) => setShown(model, child.module, column, '')),
    ...(ts ? [set('_client_date_modified', ts)] : []),
  ]);
}

function addPair(
  { table, columns, extraColumns, flagged }: TableLink,
  pair: Pair,
  options: LinkOptions,
): SqlStatement {
  const { ts = null, related = {}, isMain = true } = options;
  const extra = Object.entries(extraColumns).filter(([, field]) => related[field]);
  const row: Record<string, SqlValue> = {
    [columns.own]: pair.id,
    [columns.related]: pair.relatedId,
    _client_date_modified: ts,
    _deleted: 0,
    ...Object.fromEntries(extra.map(([column, field]) => [column, String(related[field])])),
    ...(flagged && { primary_flag: isMain ? 1 : 0 }),
  };
  const names = Object.keys(row);
  return {
    sql: `REPLACE INTO ${ident(table)} (${idents(names)}) VALUES (${marks(names)})`,
    params: Object.values(row),
  };
}

/** Removes the previous partner of a record that can have only one, or unmarks the previous main partner. */
function leavePartners(
  model: OfflineModel,
  link: TableLink,
  pair: Pair,
  { isMain = true, isFirst = false }: LinkOptions,
): SqlStatement[] {
  const { table, columns, isSingle, flagged } = link;
  const ids: Record<End, string> = { own: pair.id, related: pair.relatedId };
  const ends: End[] = ['own', 'related'];
  return ends.flatMap((end) => {
    const others = {
      sql: `${ident(columns[end])} = ? AND ${ident(columns[OTHER[end]])} <> ?`,
      params: [ids[end], ids[OTHER[end]]],
    };
    if (isSingle[end]) {
      const removal = { sql: `DELETE FROM ${ident(table)} WHERE ${others.sql}`, params: others.params };
      return [...hidePartner(model, link, OTHER[end], others), removal];
    }
    const isReplaced = isMain && !(isFirst && end === 'own');
    return flagged === end && isReplaced ? update(table, others, [set('primary_flag', 0)]) : [];
  });
}

/** Clears the fields of a record that loses its only partner to another record. */
function hidePartner(model: OfflineModel, link: TableLink, end: End, pairs: Condition): SqlStatement[] {
  if (!link.isSingle[end]) return [];
  const module = end === 'own' ? link.module : link.relatedModule;
  const loser = `SELECT ${ident(link.columns[end])} FROM ${ident(link.table)} WHERE ${pairs.sql}`;
  const cleared = getShownColumns(link, end).flatMap((column) => setShown(model, module, column, ''));
  return cleared.length ? [update(module, { sql: `"id" IN (${loser})`, params: pairs.params }, cleared)] : [];
}

function removePair(link: TableLink, { id, relatedId }: Pair, ts?: string): SqlStatement {
  const [own, related] = [ident(link.columns.own), ident(link.columns.related)];
  const where: Condition = link.isMutual
    ? {
        sql: `(${own} = ? AND ${related} = ?) OR (${related} = ? AND ${own} = ?)`,
        params: [id, relatedId, id, relatedId],
      }
    : { sql: `${own} = ? AND ${related} = ?`, params: [id, relatedId] };
  if (!ts) return { sql: `DELETE FROM ${ident(link.table)} WHERE ${where.sql}`, params: where.params };
  return update(link.table, where, [
    set('_deleted', 1),
    ...(link.flagged ? [set('primary_flag', 0)] : []),
    set('_client_date_modified', ts),
  ]);
}

/** Updates the fields in which the records show their only or main partner. */
function showPartners(model: OfflineModel, link: TableLink, pair: Pair, shown: End[] = []): SqlStatement[] {
  const ids: Record<End, string> = { own: pair.id, related: pair.relatedId };
  const modules: Record<End, string> = { own: link.module, related: link.relatedModule };
  const ends: End[] = ['own', 'related'];
  return ends.flatMap((end) => {
    const fields = link.shownIn[end];
    if (!fields || shown.includes(end) || !(link.isSingle[end] || link.flagged === end)) return [];
    const partner = findShown(link, end, ids[end]);
    return update(modules[end], { sql: '"id" = ?', params: [ids[end]] }, [
      ...(fields.name ? nameOf(model, [modules[end], modules[OTHER[end]]], partner, fields) : []),
      { sql: `${ident(fields.id)} = COALESCE(${partner.sql}, '')`, params: partner.params },
    ]);
  });
}

/** The id of the partner that a record shows. */
function findShown(link: TableLink, end: End, id: string): Condition {
  const directions = link.isMutual ? [end, OTHER[end]] : [end];
  const pairs = directions.map(
    (from) =>
      `SELECT *, ${ident(link.columns[OTHER[from]])} AS _partner FROM ${ident(link.table)}` +
      ` WHERE ${ident(link.columns[from])} = ? AND "_deleted" = 0`,
  );
  const order = `${link.flagged === end ? '"primary_flag" DESC, ' : ''}"_client_date_modified" DESC`;
  return {
    sql: `(SELECT _partner FROM (${pairs.join(' UNION ALL ')}) ORDER BY ${order} LIMIT 1)`,
    params: directions.map(() => id),
  };
}

// When records change

/** Updates a record's name in the records that show it. */
export function buildSqlUpdateChildren(
  model: OfflineModel,
  module: string,
  id: string,
  name: string,
): SqlStatement[] {
  const linked = model.links(module).flatMap((link) => {
    const shown = link.type === 'table' ? link.shownIn.related : link.columns;
    if (!shown?.name || (link.type === 'column' && link.holder === 'own')) return [];
    return { table: link.relatedModule, id: shown.id, name: shown.name };
  });
  // Not every parent has a link to its records, such as meetings or the participants of an email.
  const children = model.modules
    .filter((child) => model.metadata.modules?.[child]?.fields?.parent_name)
    .map((table) => ({ table, id: 'parent_id', name: 'parent_name' }));
  return uniqWith([...linked, ...children], isEqual).map((shown) =>
    update(
      shown.table,
      { sql: `${ident(shown.id)} = ?`, params: [id] },
      setShown(model, shown.table, shown.name, name),
    ),
  );
}

/** Removes the links of deleted records, and clears their ids in the child records. */
export function buildSqlCleanRelationships(
  model: OfflineModel,
  module: string,
  ids: string[],
  { keepsChildren = false } = {},
): SqlStatement[] {
  return model.links(module).flatMap((link) => {
    if (link.type === 'table') {
      const ends: End[] = link.isMutual ? ['own', 'related'] : ['own'];
      return ends.flatMap((end) =>
        forIds(ids, (some) => ({
          sql: `DELETE FROM ${ident(link.table)} WHERE ${ident(link.columns[end])} IN (${marks(some)})`,
          params: some,
        })),
      );
    }
    if (keepsChildren || link.holder === 'own') return [];
    const { columns, roles } = link;
    const cleared = [columns.id, columns.name, ...Object.keys(roles)].filter(
      (column) => column !== undefined,
    );
    return forIds(ids, (some) =>
      update(
        link.relatedModule,
        { sql: `${ident(columns.id)} IN (${marks(some)})`, params: some },
        cleared.flatMap((column) => setShown(model, link.relatedModule, column, null)),
      ),
    );
  });
}

/**
 * Sets the name of a related record, in all its columns. If that record isn't stored, keeps the name that is shown for the same
 * id, or notes that the name isn't known.
 */
function nameOf(
  model: OfflineModel,
  [module, relatedModule]: [string, string],
  id: Condition,
  shown: RelateColumns,
): Condition[] {
  const related = model.table(relatedModule);
  const sources = related?.hasColumn('name') ? related.columnsOf('name') : [];
  const read = (source?: string) =>
    source
      ? `(SELECT n.${ident(source)} FROM ${ident(relatedModule)} AS n WHERE n."id" = ${id.sql})`
      : 'NULL';
  const columns = model.table(module)?.columnsOf(shown.name ?? '') ?? [];
  return columns.map((column, index) => {
    const kept = `CASE WHEN ${id.sql} IS NULL THEN '' WHEN ${ident(shown.id)} = ${id.sql} THEN ${ident(column)} END`;
    const source = sources[index];
    const count = 2 + (sources.length ? 1 : 0) + (source ? 1 : 0);
    return {
      sql: `${ident(column)} = CASE WHEN ${read(sources[0])} IS NULL THEN ${kept} ELSE ${read(source)} END`,
      params: Array.from({ length: count }, () => id.params).flat(),
    };
  });
}

/** Sets a column in which a record shows a related one. */
function setShown(model: OfflineModel, module: string, column: string, value: SqlValue): Condition[] {
  return model.table(module)?.set(column, value) ?? [set(column, value)];
}

function set(column: string, value: SqlValue): Condition {
  return { sql: `${ident(column)} = ?`, params: [value] };
}

function update(table: string, where: Condition, changes: Condition[]): SqlStatement {
  return {
    sql: `UPDATE ${ident(table)} SET ${changes.map(({ sql }) => sql).join(', ')} WHERE ${where.sql}`,
    params: [...changes.flatMap(({ params }) => params), ...where.params],
  };
}
