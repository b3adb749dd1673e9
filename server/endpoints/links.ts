/*
 * Answers requests about records that are linked to another record: listing, counting, reading,
 * creating, connecting, changing and unlinking them. The path names a first record and a link,
 * which findOwner resolves for the handlers of related records. Lists go on through
 * findCandidates, and requests for one linked record through findPair. Changes to the links
 * themselves go through findLinkable, which may demand the right to edit the first record. The
 * handlers that write answer with both records, as answerPair presents them.
 */
import { demand } from '../crm/access.ts';
import { presenterOf, readCollection, requestedFields } from '../crm/record-answer.ts';
import { selectPage, selectRecords } from '../crm/record-list.ts';
import { sortRecords } from '../crm/record-order.ts';
import { findRelated, planCreateRelated, planSave } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import type { Link } from '../crm/schema.ts';
import type { Scope } from '../crm/scope.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import { type Call, scopeOf } from './call.ts';
import { demandKnownVersion, findRecord } from './records.ts';

export function listRelated(call: Call) {
  const { query } = call.request;
  const { scope, candidates } = findCandidates(call);
  const ordered = sortRecords(scope, candidates, String(query.order_by ?? ''));
  // The page is cut from the sorted list, so that consecutive pages follow the requested order.
  const { items, next_offset } = selectPage(scope, ordered, query);
  return { next_offset, records: items.map(presenterOf(scope, requestedFields(scope, query))) };
}

export function countRelated(call: Call) {
  const { scope, candidates } = findCandidates(call);
  // The count is sent as text, so three matching records give "3".
  return { record_count: String(selectRecords(scope, candidates, call.request.query).length) };
}

export function readRelated(call: Call) {
  const { scope, related } = findPair(call);
  return presenterOf(scope, requestedFields(scope, call.request.query))(related);
}

export function createRelated(call: Call) {
  const { record, link } = findLinkable(call);
  // The plan is made from the link and the body first. Calling it with the first record then
  // yields the new related record.
  const create = planCreateRelated(scopeOf(call), link, bodyMembers(call.request.body));
  return answerPair(call, record, create(record));
}

export function connectRelated(call: Call) {
  const { record, link } = findLinkable(call);
  // Looks the record up by link and ID alone, because findPair would refuse two records that
  // aren't linked yet.
  const related = findRelated(scopeOf(call), link, call.names.relatedId);
  call.crm.relations.connect(record, link, related);
  return answerPair(call, record, related);
}

export function updateRelated(call: Call) {
  const { scope, record, related } = findPair(call);
  // Has to come before the save, so that a refusal leaves the record unchanged.
  demandKnownVersion(call, related);
  planSave(scope, related, bodyMembers(call.request.body))();
  return answerPair(call, record, related);
}

/** Unlinking a record that isn't linked succeeds, because the client may have lost the answer to its first request. */
export function disconnectRelated(call: Call) {
  const { record, link } = findLinkable(call);
  const related = findRelated(scopeOf(call), link, call.names.relatedId);
  call.crm.relations.disconnect(record, link, related);
  return answerPair(call, record, related);
}

export function listCollection(call: Call) {
  return readCollection(scopeOf(call), findRecord(call), call.names.field, call.request.query);
}

interface Owner {
  record: StoredRecord;
  link: Link;
  /** The related records, as the user may see them. */
  scope: Scope;
}

function findOwner(call: Call): Owner {
  const record = findRecord(call);
  const link = call.crm.schema.link(record._module, call.names.link);
  // The module is replaced by the related one, so that filters, sorting and requested fields apply
  // to the related records and not to the first one.
  return { record, link, scope: { ...scopeOf(call), module: link.relatedModule } };
}

/** The first record in the path, for changing its links. It may be the one that stores them. */
function findLinkable(call: Call): Owner {
  const owner = findOwner(call);
  const { record, link } = owner;
  if (!link.isPaired && link.side === 'rhs') demand(call.user, 'edit', record._module, record);
  return owner;
}

/** The related record in the path. Throws if it isn't linked to the first one. */
function findPair(call: Call): Owner & { related: StoredRecord } {
  const owner = findOwner(call);
  const linked = call.crm.relations.related(owner.record, owner.link);
  const related = linked.find(({ id }) => id === call.names.relatedId);
  if (!related) throw new ApiError('not_found', 'The records are not linked');
  // Comes after the search, so an ID that isn't linked gives not_found whatever the user's rights
  // are.
  demand(call.user, 'view', related._module, related);
  return { ...owner, related };
}

function findCandidates(call: Call) {
  const { record, link, scope } = findOwner(call);
  demand(call.user, 'list', link.relatedModule);
  return { scope, candidates: call.crm.relations.related(record, link) };
}

function answerPair(call: Call, record: StoredRecord, related: StoredRecord) {
  const scope = scopeOf(call);
  return {
    record: presenterOf(scope)(record),
    related_record: presenterOf({ ...scope, module: related._module })(related),
  };
}
