import { mapValues } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import type { SqlStatement } from '../../../plugins/platform-calls';
import { getShownColumns } from '../../sql/links';
import {
  type FieldChanges,
  isForSeries,
  isLinkRow,
  type LogRow,
  markSeries,
  NO_ERROR,
  NO_LINK,
  type RecordRow,
  SyncActions,
} from '../../sql/log-row';
import { updateTransaction } from '../../sql/log-statements';
import { postpone } from '../log/postpone';
import { listFiles } from '../log/waiting-changes';
import type { StorageSession } from '../storage-session';
import { LogUpdate } from './log-update';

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

/** A deletion names the first event as well: if the answer to that was lost, it is sent again before. */
export function markDeletedSeries({ repeat_type, repeat_parent_id: first }: Attributes = {}): FieldChanges {
  const mark = markSeries(repeat_type);
  return first ? { ...mark, repeat_parent_id: { before: first, after: first } } : mark;
}

/**
 * A series that the server doesn't have yet consists only of its first event, from which the server creates the others. So
 * the new record takes over what the user has changed since, and a deletion is for all events. Returns false if there is
 * neither.
 */
export async function completeSeries(session: StorageSession, created: LogRow): Promise<boolean> {
  if (created._tx_action !== SyncActions.CREATE) return false;
  const update = await LogUpdate.of(session, created);
  const rows = update.rowsOf(created._tx_bean_id).filter((row) => !isLinkRow(row));
  const later = rows.filter((row) => row._tx_action === SyncActions.UPDATE && !listFiles(row).length);
  const changes: FieldChanges = Object.assign({}, ...later.map((row) => row._tx_updated_fields));
  const complete = { ...created, _tx_updated_fields: { ...created._tx_updated_fields, ...changes } };
  const deletion = rows.find((row) => row._tx_action === SyncActions.DELETE && !row._tx_updated_fields);
  if (!(later.length || deletion) || !isForSeries(complete)) return false;
  if (deletion) update.change({ ...deletion, _tx_updated_fields: markSeries() });
  update.end(...later);
  if (later.length) update.add(...(await completeRecord(session, created, changes)));
  await update.carryOut();
  return true;
}
