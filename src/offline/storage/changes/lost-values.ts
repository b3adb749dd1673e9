import { intersection, isEqual } from 'lodash-es';
import { isCalculatedByServer } from '../../../framework/metadata/calculated-by-server';
import { isTextType } from '../../../framework/metadata/field-types';
import type { Attributes } from '../../../framework/records/model';
import { readText } from '../../sql/column-values';
import type { RecordRow } from '../../sql/log-row';
import { getTableInfo } from '../../sql/schema';
import { fileEntryOf, listSentFields } from '../log/waiting-changes';
import type { StorageSession } from '../storage-session';
import { isDifferent } from '../values/field-changes';

/**
 * An administrator can remove a field while changes of it wait, or let a formula set it from now on. The server ignores such
 * a value, and accepts the change. Lists the fields with what the user has entered there. `server` is the record after the
 * change.
 */
export async function listLostValues(
  session: StorageSession,
  row: RecordRow,
  server: Attributes = {},
): Promise<string[]> {
  const table = session.model.table(row._tx_bean_module);
  if (!table) return [];
  const changes = row._tx_updated_fields ?? {};
  const entered = listSentFields(changes).filter((name) => {
    const { before, after, isLeftToServer, isDefault } = changes[name] ?? {};
    return !isLeftToServer && !isDefault && (after || after === 0) && !isEqual(before, after);
  });
  const unknown = entered.filter((name) => !table.hasColumn(name));
  // A removed field still has its column. Other values never had one, such as a contact's role.
  const removed = unknown.length ? intersection(unknown, await readColumns(session, table.name)) : [];
  const theirs = table.toRow(server);
  const replaced = entered.filter((name) => {
    const field = table.field(name);
    const isText = isTextType(field?.type) && isCalculatedByServer(field);
    return isText && isDifferent(table, name, changes[name]?.after, theirs);
  });
  return [...removed, ...replaced].flatMap((name) => [name, fileEntryOf(name)]);
}

async function readColumns(session: StorageSession, table: string): Promise<string[]> {
  const [columns = []] = await session.read([getTableInfo(table)]);
  return columns.map((column) => readText(column, 'name'));
}
