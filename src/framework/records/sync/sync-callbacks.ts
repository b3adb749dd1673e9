import { isEqual, isObject, omit, pickBy } from 'lodash-es';
import type { HttpError } from '../../api/http-error';
import type { RequestMethod } from '../../api/record-requests';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import { Bean } from '../bean';
import { BeanCollection } from '../bean-collection';
import { MixedBeanCollection } from '../mixed-bean-collection';
import type { Attributes } from '../model';
import type { Offset } from '../offsets';
import type { SyncCallbacks, SyncOptions } from '../sync-options';
import type { SyncTarget } from './query-parameters';
import type { RunningRead } from './running-reads';
import { announceSync } from './sync-events';

/** Creates the callbacks that update a record or collection when its request ends. Extensions can replace each of them. */
export function createSyncCallbacks(...sync: Sync): SyncCallbacks {
  const [method, target] = sync;
  const { data } = app;
  const success = data.getSyncSuccessCallback(...sync);
  const complete = data.getSyncCompleteCallback(...sync);
  const callbacks = { error: data.getSyncErrorCallback(...sync), abort: data.getSyncAbortCallback(...sync) };
  if (method !== 'read') return { ...callbacks, success, complete };
  const read = data.runningReads.start();
  return {
    ...callbacks,
    success: (answer, request) => success(renewAnswer(read, target, answer), request),
    complete(request) {
      read.end();
      complete(request);
    },
  };
}

type Sync = [method: RequestMethod, target: SyncTarget, options: SyncOptions];

export function getSyncSuccessCallback(...[method, target, options]: Sync): SyncCallbacks['success'] {
  return (data, request) => {
    // The user has moved on, and a late answer must not replace what's on the screen now.
    if (request.aborted) {
      app.data.getSyncAbortCallback(method, target, options)(request);
      return;
    }
    target.inSync = true;
    try {
      const answer = readAnswer(method, target, options, data);
      if (method !== 'read') noteChange(method, target, options, data);
      target.dataFetched = true;
      options.success?.(answer);
      announceSync('data:sync:success', method, target, options, request);
      // Until now, screens could see where the record was unlinked.
      if (method === 'delete' && options.relate && target instanceof Bean) delete target.link;
    } finally {
      target.inSync = null;
    }
  };
}

export function getSyncErrorCallback(...[method, target, options]: Sync): SyncCallbacks['error'] {
  return (error) => {
    // Errors from the device's database have no request.
    const { request }: Partial<HttpError> = error;
    if (request?.aborted) {
      app.data.getSyncAbortCallback(method, target, options)(request);
      return;
    }
    app.error.handleHttpError(error, target, options);
    announceSync('data:sync:error', method, target, options, error);
    options.error?.(error);
  };
}

export function getSyncAbortCallback(...[method, target, options]: Sync): SyncCallbacks['abort'] {
  return (request) => {
    if (target instanceof BeanCollection) keepCriteria(target, options);
    announceSync('data:sync:abort', method, target, options, request);
  };
}

export function getSyncCompleteCallback(...[method, target, options]: Sync): SyncCallbacks['complete'] {
  return (request) => {
    announceSync('data:sync:complete', method, target, options, request);
    options.complete?.(request);
    delete options.previousModels;
  };
}

/** Updates the answer to a read with the saves since the read started. */
function renewAnswer(read: RunningRead, target: SyncTarget, data: unknown): unknown {
  if (!(target instanceof BeanCollection)) return read.renew(data);
  const page = membersOf(data);
  return Array.isArray(page.records) ? { ...page, records: read.renewList(page.records) } : data;
}

/** Passes the result of a change to the running reads. An answer about a link contains both records. */
function noteChange(method: RequestMethod, target: SyncTarget, { relate }: SyncOptions, data: unknown): void {
  const { runningReads } = app.data;
  const { record, related_record } = membersOf(data);
  const isLink = relate && target.link;
  if (method === 'delete' && !isLink && target instanceof Bean) runningReads.noteDeleted(target.id);
  for (const each of isLink ? [record, related_record] : [data]) runningReads.noteSaved(each);
}

/**
 * Applies the parts of the answer that the record's or collection's own handler doesn't process, and returns the rest.
 */
function readAnswer(method: RequestMethod, target: SyncTarget, options: SyncOptions, data: unknown): unknown {
  if (target instanceof BeanCollection) return readPage(target, options, membersOf(data));
  target.original_assigned_user_id = target.get('assigned_user_id');
  // To a mark or a process step, some servers only answer `true` or an id, which are no values of the record.
  if (!options.relate || !target.link) return noteWhole(method, options, data);
  target.link.isNew = false;
  const related =
    method === 'read' ? data : readRelationship(method, target, target.link.bean, membersOf(data));
  return noteWhole(method, options, related);
}

/** Notes that the server has sent everything that it shows to the user. The device says itself whether it has that. */
function noteWhole(method: RequestMethod, { view, fields, favorite, following }: SyncOptions, data: unknown) {
  if (!isObject(data)) return undefined;
  const hasAllFields = method === 'read' ? view || !fields : method !== 'delete' && !favorite && !following;
  return hasAllFields ? { _is_whole: 1, _awaited_fields: undefined, ...data } : data;
}

interface Page {
  records?: unknown[];
  next_offset?: Offset;
  total?: unknown;
  xmod_aggs?: unknown;
  tags?: unknown;
  isOfDevice?: boolean;
}

function readPage(list: BeanCollection, options: SyncOptions, page: Page): unknown[] {
  const records = page.records ?? [];
  // The device has its own selection of records, so its pages never follow exactly.
  const isComparable = Boolean(options.overlap) && !page.isOfDevice;
  const first = list.get(String(membersOf(records[0]).id));
  // If records before the page have left the list, the page has moved up, and adding it would leave a gap.
  list.hasShifted = isComparable && !first;
  if (list.hasShifted) return [];
  list.hasGained = Boolean(options.update && (list.hasGained || (isComparable && first !== list.last())));
  // Some servers leave the offset out on the last page.
  const { next_offset = -1 } = page;
  if (typeof next_offset === 'number') {
    const start = typeof options.offset === 'number' ? options.offset : 0;
    list.offset = next_offset === -1 ? start + records.length : next_offset;
    list.next_offset = next_offset;
    list.page = list.getPageNumber(options);
  }
  if (!options.update) list.total = typeof page.total === 'number' ? page.total : null;
  if (list instanceof MixedBeanCollection) {
    list.xmod_aggs = page.xmod_aggs ?? null;
    list.tags = page.tags ?? null;
    if (isObject(next_offset)) {
      list.offset = next_offset;
      list.next_offset = next_offset;
    }
  }
  keepCriteria(list, options);
  return records;
}

/** The next load uses the same criteria by default. */
function keepCriteria(
  list: BeanCollection,
  { myItems, favorites, query, modelList, filterDef }: SyncOptions,
): void {
  Object.assign(list, { myItems, favorites, query, modelList, filterDef });
}

/**
 * An answer about a link contains both records. The parent's changes are applied to the parent, and the rest is
 * returned for the record. The parent's collection-type fields aren't changed, because several of their records may be
 * being saved at the same time.
 */
function readRelationship(
  method: RequestMethod,
  record: Bean,
  owner: Bean,
  answer: { record?: Attributes; related_record?: Attributes },
): unknown {
  const { record: ownerValues, related_record } = answer;
  if (ownerValues) {
    const synced = owner.getSynced();
    const lists = Object.keys(owner.getCollectionFields(ownerValues));
    owner.set(
      pickBy(omit(ownerValues, lists), (value, name) => !isEqual(value, synced[name])),
      { method },
    );
    // Values that aren't in the answer haven't changed.
    owner.setSyncedAttributes({ ...synced, ...ownerValues });
  }
  if (method === 'delete') record.set(related_record);
  return related_record;
}
