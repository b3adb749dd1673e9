import { groupBy, isEqual, mapValues, omit, pickBy } from 'lodash-es';
import { isConverted } from '../../../framework/records/amounts';
import { isDocument } from '../../../framework/records/parts';
import { type FieldChanges, isLinkRow, type LogRow, type RecordRow, SyncActions } from '../../sql/log-row';
import { listFields, WaitingChanges } from '../log/waiting-changes';
import { findTop, listParts } from '../records/owners';
import type { StorageSession } from '../storage-session';
import { listAmounts } from '../values/amounts';
import type { LogUpdate } from './log-update';

/*
 * When a quote gets another currency, its groups and line items get it too. The log has a change for each of them. They are
 * undone together while the quote's own change waits.
 */

/** The changes that gave the other parts of the same quote the same currency. */
export async function findSharedCurrency(session: StorageSession, row: LogRow): Promise<RecordRow[]> {
  const currency = readCurrency(row);
  if (!currency) return [];
  const { module, id } = await findTop(session, row._tx_bean_module, row._tx_bean_id);
  if (!isDocument(module)) return [];
  const { rows } = await WaitingChanges.of(session, await listParts(session, module, id));
  const same = rows.filter((other): other is RecordRow => readCurrency(other) === currency);
  const changes = groupBy(same, '_tx_bean_id');
  // The currency may have been changed back and forth.
  const index = changes[row._tx_bean_id]?.findIndex(({ _tx_uid }) => _tx_uid === row._tx_uid) ?? 0;
  if (!changes[id]?.[index]) return [];
  return Object.values(omit(changes, row._tx_bean_id)).flatMap((others) => others[index] ?? []);
}

/** The change without the new currency, and without the amounts that were converted to it or calculated in it. */
export function leaveOutCurrency(update: LogUpdate, row: RecordRow): void {
  const table = update.session.model.table(row._tx_bean_module);
  const fields = row._tx_updated_fields ?? {};
  const [before, after] = [mapValues(fields, 'before'), mapValues(fields, 'after')];
  const amounts = table ? listAmounts(table, after) : [];
  const names = amounts.filter((name) => table?.field(name)?.enforced || isConverted(name, before, after));
  const others: FieldChanges = omit(fields, 'currency_id', 'base_rate', names);
  // An amount that was entered again with the same number is the former one in the former currency.
  const rest = pickBy(others, (change) => !isEqual(change.before, change.after));
  if (listFields(rest).length) update.change({ ...row, _tx_updated_fields: rest });
  else update.end(row);
}

/** The change of a record's currency, as a text. */
function readCurrency(row: LogRow): string | undefined {
  const change =
    !isLinkRow(row) && row._tx_action === SyncActions.UPDATE && row._tx_updated_fields?.currency_id;
  return change && change.before !== change.after ? `${change.before} ${change.after}` : undefined;
}
