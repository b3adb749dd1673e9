/*
 * Answers requests to list, count, read, create, change, delete and mark records of a module.
 * Requests for a single existing record pass through findRecord, which checks that the user may
 * see it, and changes and deletions then compare the version the client knows. Saves are planned
 * first and run afterwards, so that a refusal while planning leaves the data untouched. Apart from
 * deletions, answers about a single record come from answerRecord, which presents the fields that
 * the query asks for.
 */
import { demand, may } from '../crm/access.ts';
import { toFlag, toMoment } from '../crm/field-kinds.ts';
import type { Mark } from '../crm/marks.ts';
import { type AnswerRecord, presenterOf, requestedFields } from '../crm/record-answer.ts';
import { selectPage, selectRecords } from '../crm/record-list.ts';
import { sortRecords } from '../crm/record-order.ts';
import { planSave } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { handOver, repeat, repeatedDays, seriesOf, zoneOf } from '../crm/series.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import { type Call, scopeOf } from './call.ts';

export function listRecords(call: Call) {
  const { crm, user, request } = call;
  const scope = scopeOf(call);
  const orderBy = String(request.query.order_by ?? '');
  demand(user, 'list', scope.module);
  // A list with deleted records is sorted anew for each request, while the usual one comes from
  // crm.lists.
  const ordered = toFlag(request.query.deleted)
    ? sortRecords(scope, [...crm.records.withDeleted(scope.module)], orderBy)
    : crm.lists.get(scope, orderBy);
  const { items, next_offset } = selectPage(scope, ordered, request.query);
  const present = presenterOf(scope, requestedFields(scope, request.query));
  return { next_offset, records: items.map((record) => ({ ...present(record), ...accessOf(call, record) })) };
}

/** Whether a colleague may see the record that a client wants to share with them. */
function accessOf({ crm, request }: Call, { id, _module }: StoredRecord): { has_access?: boolean } {
  // The extra value appears just for records of Users, and only if the query names a module.
  // Otherwise the empty object adds nothing to the answer.
  const { has_access_module: module, has_access_record: record } = request.query;
  const colleague = _module === 'Users' && module ? crm.users.find(id) : undefined;
  if (!colleague) return {};
  return { has_access: may(colleague, 'view', String(module), crm.records.find(String(module), record)) };
}

/**
 * Selects with the same query parameters as a list would, but takes no page and needs no order.
 */
export function countRecords(call: Call) {
  const scope = scopeOf(call);
  demand(call.user, 'list', scope.module);
  const records = selectRecords(scope, call.crm.records.all(scope.module), call.request.query);
  return { record_count: String(records.length) };
}

export function readRecord(call: Call): AnswerRecord {
  const record = findRecord(call);
  return answerRecord(call, record);
}

export function createRecord(call: Call): AnswerRecord {
  const record = planSave(scopeOf(call), undefined, bodyMembers(call.request.body))();
  return answerRecord(call, record);
}

/**
 * The version is checked before anything is planned. After the plan has run, the answer is made
 * from the same record object, so it relies on the save changing that object in place.
 */
export function updateRecord(call: Call): AnswerRecord {
  const record = findRecord(call);
  const body = bodyMembers(call.request.body);
  demandKnownVersion(call, record);
  const plan = toFlag(call.request.query.all_recurrences)
    ? planSeriesSave(call, record, body)
    : planSave(scopeOf(call), record, body);
  plan();
  return answerRecord(call, record);
}

export function deleteRecord(call: Call) {
  const record = findRecord(call);
  demandKnownVersion(call, record);
  const isSeries = toFlag(call.request.query.all_recurrences);
  const records = isSeries ? seriesOf(call.crm, record) : [record];
  // The rights for all appointments are checked before the first one is removed, so a refusal in
  // the middle can't leave half a series.
  for (const one of records) demand(call.user, 'delete', one._module, one);
  // Needed only if the rest of the series remains, and done while the record is still in the
  // store.
  if (!isSeries) handOver(call.crm, record);
  for (const one of records) call.crm.records.remove(one);
  return { id: record.id };
}

/** The fields that determine when the appointments of a series take place. */
const TIMING = /^(date_start|date_end|duration_|repeat_)/;

/**
 * Changes every appointment of a series. If its times or rules change, all appointments except the first are created
 * again.
 */
function planSeriesSave(call: Call, record: StoredRecord, body: Record<string, unknown>): () => void {
  const { crm, user } = call;
  const scope = scopeOf(call);
  const series = seriesOf(crm, record);
  if (!Object.keys(body).some((name) => TIMING.test(name))) {
    // Every save is planned before the first one runs, so if one appointment is refused, none is
    // changed.
    const saves = series.map((one) => planSave(scope, one, body));
    return () => {
      for (const save of saves) save();
    };
  }
  const others = series.filter((one) => one !== record);
  // A repeat_parent_id points to the first appointment, so a record that has one isn't the first.
  if (record.repeat_parent_id) {
    throw new ApiError('invalid_parameter', 'Only the first appointment of a series can move all');
  }
  for (const one of others) demand(user, 'delete', one._module, one);
  // The result isn't used. Working out the days here, with the new values laid over the old, lets
  // an error in the rules surface before anything is saved or removed.
  repeatedDays({ ...record, ...body }, zoneOf(user));
  const save = planSave(scope, record, body);
  return () => {
    // The first appointment is saved before the others are created again, because repeat works
    // from this record. It also gets the removed appointments, unless the request sets a status
    // itself.
    save();
    for (const one of others) crm.records.remove(one);
    repeat(scope, record, 'status' in body ? [] : others);
  };
}

/** The record from the path. Throws if the user may not see it. */
export function findRecord({ crm, user, names }: Call): StoredRecord {
  const record = crm.records.get(names.module, names.id);
  demand(user, 'view', names.module, record);
  return record;
}

/** Refuses a change if the client hasn't seen the latest version, and returns the current record instead. */
export function demandKnownVersion(call: Call, record: StoredRecord): void {
  // Without the header there is no check. An equal time passes, so only a client that knows an
  // older version is refused.
  const known = toMoment(call.request.headers['x-timestamp']);
  if (known === undefined || known >= record.date_modified) return;
  const present = presenterOf({ ...scopeOf(call), module: record._module });
  throw new ApiError('edit_conflict', 'The record was changed in the meantime', { record: present(record) });
}

/** Creates an endpoint that sets or removes one of the user's marks on a record. */
export function setMark(mark: Mark, isOn: boolean) {
  // Seeing the record is enough to mark it, as the mark belongs to the user and the record isn't
  // edited. Setting a mark twice changes nothing more.
  return (call: Call): AnswerRecord => {
    const record = findRecord(call);
    const marked = call.crm.marks.marked(mark, call.user.id, record._module);
    if (isOn) marked.add(record.id);
    else marked.delete(record.id);
    // The mark is kept outside the record, so the store's counter of changes has to be raised by
    // hand.
    call.crm.records.changes += 1;
    return answerRecord(call, record);
  };
}

function answerRecord(call: Call, record: StoredRecord): AnswerRecord {
  const { crm, user, request } = call;
  // The view is noted before the answer is put together.
  if (toFlag(request.query.viewed)) crm.marks.view(user.id, record);
  const scope = scopeOf(call);
  return presenterOf(scope, requestedFields(scope, request.query))(record);
}
