import { mapValues } from 'lodash-es';
import { followTimeZone } from '../../app/utils/profile-days';
import type { SqlStatement } from '../../plugins/platform-calls';
import { isForSeries, isLinkRow, type RecordRow, SyncActions } from '../sql/log-row';
import { updateTransaction } from '../sql/log-statements';
import type { StorageSession } from './storage-session';

/**
 * The server repeats a series on days in the time zone of the user's profile. If that has changed while the series waits, its
 * rule names the same days in another way.
 */
export async function renameDays(session: StorageSession, formerZone?: string): Promise<SqlStatement[]> {
  const rows = await session.log.read();
  const ofSeries = rows.filter((row): row is RecordRow => !isLinkRow(row) && isForSeries(row));
  const statements = ofSeries
    .filter(({ _tx_action }) => _tx_action !== SyncActions.DELETE)
    .map((row) => renameDaysOf(session, row, formerZone));
  return (await Promise.all(statements)).flat();
}

async function renameDaysOf(
  session: StorageSession,
  row: RecordRow,
  formerZone?: string,
): Promise<SqlStatement[]> {
  const table = session.model.table(row._tx_bean_module);
  const [[stored] = []] = table ? await session.read(table.select([row._tx_bean_id])) : [];
  const changes = row._tx_updated_fields ?? {};
  const ofRule = followTimeZone(stored && table?.toRecord(stored), mapValues(changes, 'after'), formerZone);
  const _tx_updated_fields = {
    ...changes,
    ...mapValues(ofRule, (after, name) => ({ ...changes[name], after })),
  };
  return [
    updateTransaction({ ...row, _tx_updated_fields } as RecordRow),
    ...(stored && table ? table.write(table.toRow(ofRule, stored), stored) : []),
  ];
}
