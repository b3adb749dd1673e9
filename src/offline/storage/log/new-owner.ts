import { app } from '../../../framework/app';
import { isLinkRow, type LogRow, type RecordRow } from '../../sql/log-row';

/** The fields that name the owner of a record. */
export const OWNER_FIELDS = ['assigned_user_id', 'assigned_user_name'];

export function changesOwner(row: LogRow): row is RecordRow {
  return !isLinkRow(row) && Boolean(row._tx_updated_fields?.assigned_user_id);
}

/** Whether the change gives the record to a colleague. After that, some users may no longer edit it. */
export function givesAway(row: LogRow): row is RecordRow {
  const owner = changesOwner(row) && row._tx_updated_fields?.assigned_user_id?.after;
  return Boolean(owner) && owner !== app.user.id;
}
