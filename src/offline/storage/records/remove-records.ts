/*
 * Collects the statements for a removal, which the caller has to run, while the session is told of
 * the removed ids at once.
 */
import type { SqlStatement } from '../../../plugins/platform-calls';
import { buildSqlCleanRelationships } from '../../sql/link-statements';
import { resetToBeSynced } from '../../sql/mark-statements';
import { deleteLastViewed } from '../../sql/view-statements';
import type { StorageSession } from '../storage-session';
import { removeFromLists } from './attachments';
import { leaveLists } from './collection-fields';

/** The statements that delete records and everything that the device stores about them. */
export async function removeRecords(
  session: StorageSession,
  module: string,
  ids: string[],
  options?: { keepsChildren?: boolean },
): Promise<SqlStatement[]> {
  if (!ids.length) return [];
  const { model } = session;
  for (const id of ids) session.noteChange({ id, _deleted: true });
  // The lists come first, because leaveLists finds the owners through rows and links that the
  // statements after it delete.
  return [
    ...(options?.keepsChildren
      ? leaveLists(model, module, ids)
      : await removeFromLists(session, module, ids)),
    ...(model.table(module)?.delete(ids) ?? []),
    ...buildSqlCleanRelationships(model, module, ids, options),
    ...deleteLastViewed(ids),
    ...resetToBeSynced(ids),
  ];
}
