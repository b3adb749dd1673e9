import { mapValues } from 'lodash-es';
import type { SqlStatement } from '../../plugins/platform-calls';
import { getShownColumns } from '../sql/links';
import {
  type FieldChanges,
  type LogRow,
  NO_ERROR,
  NO_LINK,
  type RecordRow,
  SyncActions,
} from '../sql/log-row';
import { updateTransaction } from '../sql/log-statements';
import { LogUpdate } from './log-update';
import { postpone } from './postpone';
import type { StorageSession } from './storage-session';
import { listFiles } from './waiting-changes';

const NOT_FOUND = '404';

/** Puts later changes into a new record that the server doesn't have yet. */
export async function completeRecord(
  session: StorageSession,
  created: RecordRow,
  changes: FieldChanges,
): Promise<SqlStatement[]> {
  const added = mapValues(changes, ({ after }) => ({ before: null, after }));
  const _tx_updated_fields = { ...created._tx_updated_fields, ...added };
  // The record was created through a link of another one. That is deleted and won't come back, or isn't the partner any more.
  const link = session.model.link(created._tx_related_module ?? '', created._tx_link ?? '');
  const isMoved = link && getShownColumns(link, 'related').some((column) => column in changes);
  const path = created._tx_error === NOT_FOUND || isMoved ? NO_LINK : {};
  return [
    updateTransaction({ ...created, ...path, _tx_updated_fields, ...NO_ERROR }),
    // The new partner may have been created since.
    ...(await postpone(session, [created])),
  ];
}

/**
 * A series that the server doesn't have yet consists only of its first event, from which the server creates the others. So
 * the new record takes over what the user has changed since. Returns false if that is nothing.
 */
export async function completeSeries(session: StorageSession, created: LogRow): Promise<boolean> {
  if (created._tx_action !== SyncActions.CREATE) return false;
  const update = await LogUpdate.of(session, created);
  const later = update
    .rowsOf(created._tx_bean_id)
    .filter((row) => row._tx_action === SyncActions.UPDATE && !listFiles(row).length);
  const changes: FieldChanges = Object.assign({}, ...later.map((row) => row._tx_updated_fields));
  const { repeat_type: type } = { ...created._tx_updated_fields, ...changes };
  if (!later.length || !type?.after) return false;
  update.end(...later);
  update.add(...(await completeRecord(session, created, changes)));
  await update.carryOut();
  return true;
}
