import { difference } from 'lodash-es';
import { app } from '../../../framework/app';
import { OWNER_FIELDS } from '../../../framework/records/assigned-user';
import {
  type FieldChanges,
  isLinkRow,
  isMark,
  keepFields,
  type LogRow,
  NO_PLACE,
  type RecordRow,
  SyncActions,
} from '../../sql/log-row';
import { isAbout, listFields } from './waiting-changes';

export function changesOwner(row: LogRow): row is RecordRow {
  return !isLinkRow(row) && Boolean(row._tx_updated_fields?.assigned_user_id);
}

/** Whether the change gives the record to a colleague. After that, some users may no longer edit it. */
export function givesAway(row: LogRow): row is RecordRow {
  const owner = changesOwner(row) && row._tx_updated_fields?.assigned_user_id?.after;
  return Boolean(owner) && owner !== app.user.id;
}

/** What a change does apart from giving the record to somebody. */
export function keepOthers(row: RecordRow): FieldChanges {
  return keepFields(row, difference(Object.keys(row._tx_updated_fields ?? {}), OWNER_FIELDS));
}

/** Whether a change does nothing else than to give the record to a colleague. */
export function isHandover(row: LogRow): boolean {
  return givesAway(row) && row._tx_action === SyncActions.UPDATE && !listFields(keepOthers(row)).length;
}

/** Whether the user has to be able to edit the record until the change is sent, or corrected after a refusal. */
export function needsRight(row: LogRow, id: string): boolean {
  // Who gives away a record that was opened from the list of another one doesn't change that one.
  const isOfRecord = isHandover(row) ? row._tx_bean_id === id : isAbout(row, id);
  return isOfRecord && !isMark(row) && row._tx_error !== NO_PLACE;
}
