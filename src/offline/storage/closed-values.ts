/*
 * Clears a device's stored records of what the current user's rights no longer cover. Modules the
 * user can't view lose whole records, unless a record's own rights still open it; in the others,
 * only the closed fields are set to null. Values in changes that still wait for sending are kept,
 * so records named in the log are handled one by one, and the rest by a single update per table.
 * Each step reports whether something stayed, and the exported function returns the opposite of
 * these reports combined.
 */
import { isString, map, uniq } from 'lodash-es';
import { app } from '../../framework/app';
import type { SqlRow, SqlStatement, SqlValue } from '../../plugins/platform-calls';
import { NOT_WAITING } from '../sql/clean-up-statements';
import { parseJson, readText } from '../sql/column-values';
import type { ModuleTable } from '../sql/module-table';
import { ident } from '../sql/statement';
import { WaitingChanges } from './log/waiting-changes';
import { mayRead } from './records/readable';
import { readServerTotals, readTheirItems, writeServerTotals } from './records/server-totals';
import { removeCopies } from './sql-server-copies';
import type { StorageSession } from './storage-session';

/**
 * Removes everything from the device that the user may no longer see, except for what waits to be sent. Returns whether
 * nothing had to stay.
 */
export async function removeClosedValues(session: StorageSession): Promise<boolean> {
  const waiting = await WaitingChanges.all(session);
  let hasRest = false;
  for (const module of session.model.modules) {
    const table = session.table(module);
    const isOpen = app.acl.hasAccess('view', module);
    const rest = isOpen ? emptyColumns(session, table, waiting) : removeAll(session, table);
    // The await comes first on purpose: with `hasRest ||` in front, one leftover would keep the
    // loop from waiting for the later modules.
    hasRest = (await rest) || hasRest;
  }
  return !hasRest;
}

/** A record can have rights of its own, such as the user's own profile. */
async function removeAll(session: StorageSession, { name: module }: ModuleTable): Promise<boolean> {
  const [rows = []] = await session.read([{ sql: `SELECT "id", "_acl" FROM ${ident(module)}` }]);
  const closed = rows.filter((row) => {
    const id = readText(row, 'id');
    return !app.acl.hasAccessToModel('view', { id, module, get: (name) => parseJson(row[name]) });
  });
  const ids = closed.map((row) => readText(row, 'id'));
  const removed = await removeCopies(session, module, ids, { keepsChildren: true });
  // Fewer removed ids than requested ones mean that some records had to stay.
  return removed.length < ids.length;
}

async function emptyColumns(
  session: StorageSession,
  table: ModuleTable,
  waiting: WaitingChanges,
): Promise<boolean> {
  const closed = table.fields.map(({ name }) => name).filter((name) => !mayRead(table.name, name));
  if (!closed.length) return false;
  const hasTotals = { sql: `SELECT "id" FROM ${ident(table.name)} WHERE "_server_totals" IS NOT NULL` };
  const [totals = []] = await session.read([hasTotals]);
  // The log covers all modules, and a row may lack a related id, hence the filter for strings
  // below.
  const named = waiting.rows.flatMap((row) => [row._tx_bean_id, row._tx_related_id]);
  const ids = uniq([...named, ...map(totals, 'id')]).filter(isString);
  const rows = (await session.read(table.select(ids))).flat();
  const emptied = rows.map((row) => {
    const kept = waiting.columnsOf(readText(row, 'id'));
    const names = closed.filter((name) => !kept.has(name));
    // The server's totals are hidden for all closed fields, even for those whose column a waiting
    // change keeps.
    const next: SqlRow = { ...row, ...toEmpty(names), _server_totals: hideTotals(row, closed) };
    return { row, next };
  });
  await session.write([
    ...emptyOthers(table, closed),
    ...emptied.flatMap(({ row, next }) => table.write(next, row)),
  ]);
  // Only null or a lacking value counts as emptied; a kept 0 or empty text is still a rest.
  return emptied.some(({ next }) => closed.some((name) => (next[name] ?? null) !== null));
}

const toEmpty = (names: string[]): SqlRow => Object.fromEntries(names.map((name) => [name, null]));

function hideTotals(row: SqlRow, closed: string[]): SqlValue {
  if (!row._server_totals) return null;
  const totals = readServerTotals(row);
  // Only totals that exist are nulled: with `a` and `b` closed, `{ a: 5, c: 3 }` becomes `{ a:
  // null, c: 3 }`, without a `b`.
  const hidden = toEmpty(closed.filter((name) => name in totals));
  return writeServerTotals({ ...totals, ...hidden }, readTheirItems(row));
}

/**
 * Empties the columns of the records without changes. If a record has its own rights on these fields, they can be outdated, or
 * allow the user more than the module, so the next pull reads it again.
 */
function emptyOthers(table: ModuleTable, closed: string[]): SqlStatement[] {
  const { name: module } = table;
  const anyOfThem = (build: (column: string) => string) => closed.map(build).join(' OR ');
  const isFull = anyOfThem((column) => `d.${ident(column)} IS NOT NULL`);
  const hasRights = anyOfThem(() => 'instr(d."_acl", ?) > 0');
  const select = `SELECT d."id" FROM ${ident(module)} AS d WHERE ${NOT_WAITING.sql} AND (${isFull})`;
  const changes = closed
    .flatMap((name) => table.columnsOf(name))
    .map((column) => `${ident(column)} = NULL`)
    .join(', ');
  const isPulled = app.config.offline.syncManager.executors.wins.enabled;
  // Must run before the update, whose nulls would leave `select` no rows to find. The quotes from
  // `JSON.stringify` keep `name` from matching inside `"first_name"`.
  const mark = {
    sql:
      'INSERT OR IGNORE INTO _to_be_synced (bean_id, bean_module, action)' +
      ` SELECT "id", ?, 'update' FROM (${select} AND (${hasRights}))`,
    params: [module, ...closed.map((column) => JSON.stringify(column))],
  };
  return [
    ...(isPulled ? [mark] : []),
    { sql: `UPDATE ${ident(module)} SET ${changes} WHERE "id" IN (${select})` },
  ];
}
