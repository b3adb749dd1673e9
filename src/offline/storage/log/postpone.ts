import type { SqlStatement } from '../../../plugins/platform-calls';
import { type LogRow, NO_ERROR } from '../../sql/log-row';
import { moveToEnd } from '../../sql/log-statements';
import type { StorageSession } from '../storage-session';
import { SendOrder } from './send-order';
import { WaitingChanges } from './waiting-changes';

/** Sends new records after all others that don't depend on them: one of those may be the record that they are created for. */
export async function postpone(session: StorageSession, moved: LogRow[]): Promise<SqlStatement[]> {
  const { rows } = await WaitingChanges.all(session);
  const order = new SendOrder(session.model, new Set(moved.map(({ _tx_uid }) => _tx_uid)));
  const late = rows.filter((row) => !order.admit({ ...row, ...NO_ERROR }));
  return late.map(({ _tx_uid }) => moveToEnd(_tx_uid));
}
