import { defaults, isEmpty, isNull, mapValues, omit, omitBy, some } from 'lodash-es';
import { app } from '../../../framework/app';
import { isCalculatedByServer } from '../../../framework/metadata/calculated-by-server';
import { getOwnOwner } from '../../../framework/records/assigned-user';
import { getFileVersion } from '../../../framework/records/documents/file-version';
import { hasValueOf } from '../../../framework/records/known-values';
import { isForLineItems } from '../../../framework/records/line-item-fields';
import type { Attributes } from '../../../framework/records/model';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readNames } from '../../sql/column-values';
import {
  type FieldChange,
  type FieldChanges,
  markSeries,
  type SyncAction,
  SyncActions,
} from '../../sql/log-row';
import type { ModuleTable } from '../../sql/module-table';
import type { LinkPath, UpdateOptions } from '../offline-storage';
import { listAttachments } from '../records/attachments';
import { findHolder, listOnlyPartners } from '../records/related-fields';
import type { StorageSession } from '../storage-session';
import { listConsequences, listFirstResults } from '../values/calculated-values';
import { composeNames } from '../values/composed-names';
import { listFirstTotals } from '../values/deal';
import { getBeforeAndAfter, SERVER_DATES } from '../values/field-changes';

/** New values of one record. */
export interface RecordChange extends UpdateOptions {
  action: SyncAction;
  values: Attributes & { id: string };
  path?: LinkPath;
  /** The file field that has changed, with the name of the stored file and its size. */
  file?: { field: string; name?: string; size?: number };
}

/** Everything that follows from new values of a record. */
export interface WorkedOutChange {
  /** The device doesn't have the record yet. */
  isNew: boolean;
  /** The row to store. */
  row: SqlRow;
  /** The fields to log. */
  changes: FieldChanges;
  /** The record's list of files, if it has one. */
  attachments: unknown;
}

/** Works out what to store and to log, and writes nothing. Returns nothing if no value is different. */
export async function workOutChange(
  session: StorageSession,
  table: ModuleTable,
  { action, values: given, file, isForSeries, isFixed }: RecordChange,
  { stored, ts }: { stored?: SqlRow; ts: string },
): Promise<WorkedOutChange | undefined> {
  // The stored dates identify the server's version that the change is based on, so they stay.
  const own: Attributes = stored ? omit(given, SERVER_DATES) : given;
  const values: Attributes = { ...own, id: given.id, ...listAttachments(table, given, stored) };
  // If the record exists already, an earlier attempt created it and its answer was lost.
  const isNew = action === SyncActions.CREATE && !stored;
  const star = { before: values.my_favorite, after: values.my_favorite };
  const entered = {
    // The server is always told the star. A full device can have missed an earlier one.
    ...(action === SyncActions.FAVORITE && { my_favorite: star }),
    ...getBeforeAndAfter(table, values, stored),
  };
  if (!isNew && !file && isEmpty(entered)) return undefined;

  const marked = defaults(
    await noteHolders(session, table, entered),
    isForSeries && markSeries(stored?.repeat_type),
  );

  const dates = { ...(isNew && { date_entered: ts }), _client_date_modified: ts };
  // A form has NaN for a total that only the server can calculate.
  const lacking = some(values, Number.isNaN) && { _is_whole: 0 };
  // Like on the server, a deal doesn't keep what is only for its line items. It would look like a colleague's change.
  const kept = omitBy(complete(table, values, stored), (_value, name) => isForLineItems(name));
  const row = { ...table.toRow({ ...dates, ...kept }, stored), ...lacking };
  const names = { given: Object.keys(own), changed: Object.keys(marked) };
  const results = stored
    ? listConsequences(table, { ...names, before: stored, after: row })
    : listFirstResults(table, names.given, row);
  const calculated = mapValues(results, (after, name) => ({
    before: table.toValue(name, stored?.[name] ?? null),
    after: table.toValue(name, after),
    isLeftToServer: true,
  }));

  const firstTotals = isNew ? listFirstTotals(session.model, table, values) : {};
  const changes = mapValues({ ...marked, ...calculated }, (change, name) => {
    const field = table.field(name);
    const after = name in firstTotals ? firstTotals[name] : change.after;
    const isDefault = isNew && after === field?.default;
    const isUnseen = action === SyncActions.UPDATE && !isFixed && stored && isUnknown(table, name, stored);
    const origin = isCalculatedByServer(field)
      ? { isLeftToServer: true }
      : { ...(isDefault && { isDefault }), ...(isUnseen && { isUnknown: true }) };
    return { ...change, after, ...origin };
  });
  return {
    isNew,
    row: { ...row, ...results, ...(some(results, isNull) && { _is_whole: 0 }) },
    changes: {
      ...changes,
      ...(file && { [file.field]: noteFile(table, file, { values, stored, changes }) }),
    },
    attachments: values[table.attachments?.field ?? ''],
  };
}

/** Whether the server may have a value that the device lacks. Files are added to a list one by one, whatever it has. */
function isUnknown(table: ModuleTable, name: string, stored: SqlRow): boolean {
  return table.hasColumn(name) && name !== table.attachments?.field && !hasValueOf(stored, name);
}

/** A file can replace one of the same name. */
function noteFile(
  table: ModuleTable,
  { field, size }: NonNullable<RecordChange['file']>,
  { values, stored, changes }: { values: Attributes; stored?: SqlRow; changes: FieldChanges },
): FieldChange {
  const record: Attributes = stored ? table.toRecord(stored) : {};
  const after = values[field];
  const files = { before: getFileVersion(record, field), after: { name: String(after ?? ''), size } };
  return { before: record[field] ?? null, after, ...changes[field], files };
}

/** Notes who loses a partner that can only have one. */
async function noteHolders(
  session: StorageSession,
  table: ModuleTable,
  entered: FieldChanges,
): Promise<FieldChanges> {
  const changes = { ...entered };
  for (const only of listOnlyPartners(session.model, table.name)) {
    const change = changes[only.column];
    if (!change?.after) continue;
    const takenFrom = await findHolder(session, only, String(change.after));
    changes[only.column] = { ...change, takenFrom };
  }
  return changes;
}

/** Adds the values that the server would work out itself. */
function complete(table: ModuleTable, values: Attributes, stored?: SqlRow): Attributes {
  const { assigned_user_id, name } = values;
  const erased = readNames(stored, '_erased_fields');
  const stillErased = erased.filter((field) => !(field in values));
  const isOwn = Boolean(assigned_user_id) && assigned_user_id === app.user.id;
  return {
    // The form of a new mail only sends the id.
    ...(isOwn && !stored && getOwnOwner()),
    ...values,
    ...(isOwn && { following: true }),
    ...(name === undefined && composeNames(table, { ...stored, ...values }, Object.keys(values))),
    ...(stillErased.length < erased.length && { _erased_fields: stillErased }),
  };
}
