import { mapValues, pick } from 'lodash-es';
import { app } from '../../../framework/app';
import { getOwnOwner, OWNER_FIELDS } from '../../../framework/records/assigned-user';
import {
  type FieldChanges,
  isFailed,
  isForSeries,
  keepFields,
  type LogRow,
  markSeries,
  NO_ERROR,
  NO_LINK,
  type RecordRow,
  SyncActions,
} from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { givesAway, isHandover, keepOthers } from './new-owner';
import { completeRecord } from './new-records';
import { listFiles } from './waiting-changes';

const { CREATE, UPDATE, DELETE } = SyncActions;

/** What is sent of a change. */
export interface Portion {
  row: LogRow;
  /** How the log has to change before, so that it has what is sent and what is left. Most changes are sent as they are. */
  replaced: Replacement[];
}

/** A row of the log, and those that take its place. The first one keeps its id. */
type Replacement = [row: LogRow, by: LogRow[]];

/**
 * A series that the server doesn't have yet consists only of its first event, from which the server creates the others. So
 * the new record takes over what the user has changed since, and a deletion is for all events.
 */
export function completeSeries(model: OfflineModel, created: LogRow, log: LogRow[]): Portion {
  if (created._tx_action !== CREATE || isFailed(created)) return { row: created, replaced: [] };
  const rows = log.filter((row) => row._tx_bean_id === created._tx_bean_id);
  const later = rows.filter((row) => row._tx_action === UPDATE && !listFiles(row).length);
  const changes: FieldChanges = Object.assign({}, ...later.map((row) => row._tx_updated_fields));
  const complete = later.length ? completeRecord(model, created, changes) : created;
  if (!isForSeries(complete)) return { row: created, replaced: [] };
  const taken = later.map((row): Replacement => [row, []]);
  const deletions = rows
    .filter((row): row is RecordRow => row._tx_action === DELETE && !row._tx_updated_fields)
    .map((row): Replacement => [row, [{ ...row, _tx_updated_fields: markSeries() }]]);
  const replaced = [...taken, ...deletions];
  return { row: complete, replaced: replaced.length ? [[created, [complete]], ...replaced] : [] };
}

/** A new series takes over what was changed since. A new record that the server may have already keeps its owner. */
export function canKeepOwner(row: LogRow): row is RecordRow {
  const { _tx_action: action, _tx_bean_module: module, _tx_sent } = row;
  if (!givesAway(row) || isHandover(row) || isFailed(row)) return false;
  if (action !== CREATE) return action === UPDATE;
  const canChange = app.acl.hasAccess('edit', module, { field: 'assigned_user_id' });
  return canChange && !_tx_sent && !isForSeries(row);
}

/** Leaves the record to the user for now: the new owner becomes a change of its own. */
export function keepOwner(row: RecordRow): Portion {
  const fields = row._tx_updated_fields ?? {};
  const toPortion = (rest: FieldChanges, owner: FieldChanges): Portion => {
    const first = { ...row, _tx_updated_fields: rest };
    const handover = { ...row, ...NO_LINK, ...NO_ERROR, _tx_action: UPDATE, _tx_updated_fields: owner };
    return { row: first, replaced: [[row, [first, handover]]] };
  };
  if (row._tx_action !== CREATE) return toPortion(keepOthers(row), keepFields(row, OWNER_FIELDS));
  const own = pick(getOwnOwner(), Object.keys(fields));
  return toPortion(
    { ...fields, ...mapValues(own, (after) => ({ before: null, after })) },
    mapValues(own, (before, name) => ({ before, after: fields[name]?.after })),
  );
}
