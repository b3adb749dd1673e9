import { omit, union } from 'lodash-es';
import { app } from '../../../framework/app';
import type { Attributes } from '../../../framework/records/model';
import { getTimestamp } from '../../../framework/utils';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { readNames, readText } from '../../sql/column-values';
import { buildSqlUpdateChildren } from '../../sql/link-statements';
import type { ModuleTable } from '../../sql/module-table';
import type { OfflineModel } from '../../sql/offline-model';
import { followRelatedFields } from './related-fields';
import { withServerTotals } from './server-totals';

/** The stored row with the server's values, except for the columns that wait to be sent. */
export function mergeCopy(
  table: ModuleTable,
  values: Attributes,
  stored?: SqlRow,
  waiting = new Set<string>(),
  knownLists: string[] = [],
): SqlRow {
  const merged = {
    ...forgetHidden(table, values),
    ...omit(values, '_client_date_modified'),
    _erased_fields: values._erased_fields ?? [],
    _known_lists: union(readNames(stored, '_known_lists'), knownLists),
  };
  const former = stored && !waiting.has('_server_totals') ? withServerTotals(stored) : stored;
  const row = table.toRow(omit({ ...merged, _deleted: 0 }, [...waiting]), former);
  // Records with waiting changes keep the date of the last one.
  return waiting.size ? row : { ...row, _client_date_modified: row.date_modified ?? null };
}

/**
 * The server leaves out what the user may not see. The device forgets its former values: they don't belong to this version
 * of the record, and the user may get the right back.
 */
function forgetHidden(table: ModuleTable, values: Attributes): Attributes {
  const record = { module: table.name, get: (name: string) => values[name] };
  const hidden = table.fields.filter(
    ({ name }) => !(name in values) && !app.acl.hasAccessToModel('view', record, name),
  );
  return Object.fromEntries(hidden.map(({ name }) => [name, undefined]));
}

/** The statements that store a merged row; none when nothing has changed. */
export function storeCopy(
  model: OfflineModel,
  table: ModuleTable,
  row: SqlRow,
  stored?: SqlRow,
  options?: RowOptions,
): SqlStatement[] {
  const isSame = table.columns.every((column) => (row[column] ?? null) === (stored?.[column] ?? null));
  return isSame ? [] : writeRow(model, table, { ...row, _last_fetched: getTimestamp() }, stored, options);
}

interface RowOptions {
  /** True for a single record. With many records, updating their names in other records would take too long. */
  isAlone?: boolean;
}

/** Writes a row and updates what depends on it: the links of its relate fields, and its name in other records. */
export function writeRow(
  model: OfflineModel,
  table: ModuleTable,
  row: SqlRow,
  stored?: SqlRow,
  { isAlone = true }: RowOptions = {},
): SqlStatement[] {
  const name = readText(row, 'name');
  const isRenamed = isAlone && stored !== undefined && name !== readText(stored, 'name');
  return [
    ...table.write(row, stored),
    ...followRelatedFields(model, table.name, row, stored),
    ...(isRenamed ? buildSqlUpdateChildren(model, table.name, readText(row, 'id'), name) : []),
  ];
}
