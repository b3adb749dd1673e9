/*
 * Compares the calculated fields that stored rows lack with the log of waiting changes. From the
 * changes of a row and of its parts it collects the names of changed fields and links, follows
 * them through the formulas and reports the missing results that depend on them.
 */
import { isNil, map } from 'lodash-es';
import { ExpressionParser } from '../../../expressions/index';
import { OWNERS } from '../../../framework/records/parts';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import type { ModuleTable } from '../../sql/module-table';
import type { StorageSession } from '../storage-session';
import { findOwners } from './owners';

const parser = new ExpressionParser();

/**
 * The results that the stored records lack because only the server can calculate them from the waiting changes, by the record's
 * id. The device has never had other values that it lacks.
 */
export async function findAwaitedResults(
  session: StorageSession,
  table: ModuleTable,
  rows: SqlRow[],
): Promise<Map<string, string[]>> {
  const results = table.fields.filter(({ calculated }) => calculated);
  const lacking = rows.filter((row) => results.some(({ name }) => isNil(row[name])));
  const log = lacking.length ? await session.log.read() : [];
  if (!log.length) return new Map();
  const parts = session.model.links(table.name).filter((link) => OWNERS[link.relatedModule] === table.name);
  const owners = parts.length ? await findOwners(session, log) : new Set();
  return new Map(
    lacking.flatMap((row): [string, string[]][] => {
      const id = readText(row, 'id');
      const own = log.filter(({ _tx_bean_id }) => _tx_bean_id === id);
      const changed = new Set(own.flatMap(({ _tx_updated_fields }) => Object.keys(_tx_updated_fields ?? {})));
      // The log has a part's change under the part's id, so for the owner the links to its parts
      // count as changed.
      if (owners.has(id)) for (const { name } of parts) changed.add(name);
      // Each result found joins the set for the formulas after it: if quantity changed, a subtotal
      // is added, and then a total that uses the subtotal.
      for (const { name, formula } of results)
        if (parser.getFieldsFromExpression(formula ?? '').some((source) => changed.has(source)))
          changed.add(name);
      const awaited = map(results, 'name').filter((name) => changed.has(name) && isNil(row[name]));
      return awaited.length ? [[id, awaited]] : [];
    }),
  );
}
