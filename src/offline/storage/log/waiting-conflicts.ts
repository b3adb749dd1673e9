import { isPlainObject, mapValues, pickBy } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import { findConflicts } from '../../../framework/records/record-versions';
import { isLinkRow, type LogRow, SyncActions } from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import { getFormerFile, getNewFile } from './changed-files';

/** The server describes related records, such as attachments, in another way than the log. */
export const canCompare = (serverValue: unknown): boolean =>
  serverValue !== undefined && !isPlainObject(serverValue);

/** Names of the waiting values of a record that somebody else has changed, too. */
export function findWaitingConflicts(table: ModuleTable, rows: LogRow[], server: Attributes): string[] {
  const seen: Attributes = {};
  const own: Attributes = {};
  /** The server may have any of these although its answer was lost. */
  const sent: Attributes[] = [];
  for (const row of rows) {
    if (isLinkRow(row) || row._tx_action !== SyncActions.UPDATE) continue;
    const changes = pickBy(
      row._tx_updated_fields ?? {},
      ({ isLeftToServer }, name) => !isLeftToServer && canCompare(server[name]),
    );
    for (const [name, change] of Object.entries(changes)) {
      if (!(name in seen)) seen[name] = change.files ? getFormerFile(change) : change.before;
    }
    const values = mapValues(changes, (change) => (change.files ? getNewFile(change) : change.after));
    sent.push(values);
    Object.assign(own, values);
  }
  const typeOf = (name: string) => table.field(name)?.type;
  return findConflicts({ own, server, seen: [seen, ...sent] }, typeOf);
}
