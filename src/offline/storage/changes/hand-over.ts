import { difference, intersection, mapValues, pick } from 'lodash-es';
import { app } from '../../../framework/app';
import { generateUUID } from '../../../framework/utils';
import {
  type FieldChanges,
  isFailed,
  isForSeries,
  keepFields,
  type LogRow,
  NO_ERROR,
  NO_LINK,
  type RecordRow,
  SyncActions,
} from '../../sql/log-row';
import { insertTransaction, moveToEnd } from '../../sql/log-statements';
import { changesOwner, getOwnOwner, givesAway, needsRight, OWNER_FIELDS } from '../log/new-owner';
import { describeTransaction } from '../log/storage-events';
import { listFields } from '../log/waiting-changes';
import type { StorageSession } from '../storage-session';
import { LogUpdate } from './log-update';

const { CREATE, UPDATE } = SyncActions;

/**
 * Some users may only edit their own records. Once a colleague owns one, the server refuses whatever else they have
 * changed in it. So the new owner is sent after all other changes of the record, and after the user has dealt with the refused
 * ones. Returns false if it is already the last one.
 */
export async function handOverLast(session: StorageSession, row: LogRow): Promise<boolean> {
  if (!givesAway(row) || !isSeparable(row)) return false;
  const update = await LogUpdate.of(session, row);
  const others = update.waiting.without([row]).rows.filter((each) => needsRight(each, row._tx_bean_id));
  const later = intersection(update.waiting.after(row).rows, others).filter((each) => !isFailed(each));
  if (!later.length && !others.some(isFailed)) return false;
  const { rest, owner } = split(row);
  // Related records have their own owners.
  const next = later.filter(changesOwner).find(({ _tx_bean_id: id }) => id === row._tx_bean_id);
  const added: LogRow = {
    ...row,
    ...NO_LINK,
    ...NO_ERROR,
    _tx_uid: generateUUID(),
    _tx_action: UPDATE,
    _tx_updated_fields: owner,
  };
  const isOnlyOwner = !listFields(rest).length;
  if (!isOnlyOwner) update.change({ ...row, _tx_updated_fields: rest });
  else if (next) update.end(row);
  else update.add(moveToEnd(row._tx_uid));
  if (next) {
    // The record goes straight to its last owner.
    const changes = mapValues(next._tx_updated_fields ?? {}, (change, name) =>
      name in owner ? { ...change, before: owner[name]?.before } : change,
    );
    update.change({ ...next, _tx_updated_fields: changes });
  } else if (!isOnlyOwner) update.add(insertTransaction(added));
  await update.carryOut();
  if (!next && !isOnlyOwner) {
    app.events.trigger('offline:tx:create', { txOptions: describeTransaction(added) });
  }
  return true;
}

/** A new series takes over what was changed since. A new record that the server may have already keeps its owner. */
function isSeparable(row: RecordRow): boolean {
  const { _tx_action: action, _tx_bean_module: module, _tx_sent } = row;
  if (action !== CREATE) return action === UPDATE;
  const canChange = app.acl.hasAccess('edit', module, { field: 'assigned_user_id' });
  return canChange && !_tx_sent && !isForSeries(row);
}

/** Takes the new owner out of a change. A new record first belongs to the user. */
function split(row: RecordRow): Record<'rest' | 'owner', FieldChanges> {
  const fields = row._tx_updated_fields ?? {};
  if (row._tx_action !== CREATE) {
    const names = difference(Object.keys(fields), OWNER_FIELDS);
    return { rest: keepFields(row, names), owner: keepFields(row, OWNER_FIELDS) };
  }
  const own = pick(getOwnOwner(), Object.keys(fields));
  return {
    rest: { ...fields, ...mapValues(own, (after) => ({ before: null, after })) },
    owner: mapValues(own, (before, name) => ({ before, after: fields[name]?.after })),
  };
}
