import { isEmpty, isString, omit } from 'lodash-es';
import { existsByItself } from '../records/parts';
import { getRelatedModule } from '../records/relations/module-links';
import { listOf, membersOf } from '../utils/members';
import { awaitAnswer } from './await-answer';
import { prepareSearchAnswer, toSearchRequest } from './global-search';
import { HttpError } from './http-error';
import type {
  FilePath,
  FileRequestOptions,
  FileUpload,
  QueryParams,
  RecordRequests,
  RelationshipPath,
  RequestCallbacks,
  RequestHandle,
  RequestMethod,
  RequestOptions,
} from './record-requests';
import type { RestClient } from './rest-client';
import { dropOpenFields, withWholeCollections } from './whole-collections';

/** Number of records to request at once of a long collection field. */
const COLLECTION_PAGE = 100;
/** A saved record waits for the rest of its collection fields, unless the server is silent for this long. */
const LONGEST_WAIT = 10_000;

interface SentRequest {
  method: RequestMethod;
  module: string;
  /** The record that is read or changed. Without it, the answer to a read is a list. */
  id?: string;
  data?: unknown;
}

/** The record requests, answered by the server. */
export class ServerRequests implements RecordRequests {
  readonly #client: RestClient;
  /** Reads of single records in progress, with the marks that the user has set since they started. */
  readonly #reads = new Set<{ id: string; marks: Record<string, boolean> }>();

  constructor(client: RestClient) {
    this.#client = client;
  }

  records(
    method: RequestMethod,
    module: string,
    data: unknown,
    params: QueryParams = {},
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    if (params.recents) return this.#readRecents(omit(params, 'recents'), callbacks, options);
    const { id: given } = membersOf(data);
    const id = isString(given) ? given : undefined;
    const url = this.#client.buildURL(module, method, { id }, params);
    const sent = { method, module, id, data };
    const heard = this.#adaptAnswer(sent, endAnyway(sent, callbacks), options);
    return this.#client.call(method, url, data, heard, options);
  }

  relationships(
    method: RequestMethod,
    module: string,
    { related, ...path }: RelationshipPath,
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    const url = this.#client.buildURL(module, '', path, params);
    const sent = { method, module, id: path.relatedId, data: related };
    const heard = this.#adaptAnswer(sent, endAnyway(sent, callbacks), options);
    const otherUrl = this.#findItself(method, module, path, params);
    if (!otherUrl) return this.#client.call(method, url, related, heard, options);
    const success: RequestCallbacks['success'] = (answer, handle) => {
      const hasLinkEnded = request.params.url === otherUrl;
      if (hasLinkEnded) options?.onLinkEnd?.();
      heard.success?.(hasLinkEnded && method === 'update' ? { related_record: answer } : answer, handle);
    };
    const request = this.#client.call(method, url, related, { ...heard, success }, { ...options, otherUrl });
    return request;
  }

  /** The address of the record behind a link, if its values can also be read and saved without the link. */
  #findItself(
    method: RequestMethod,
    module: string,
    { link, relatedId: id }: RelationshipPath,
    params?: QueryParams,
  ): string | undefined {
    const isOfValues = id && (method === 'read' || method === 'update');
    const relatedModule = isOfValues && getRelatedModule(module, link);
    if (!relatedModule || !existsByItself(relatedModule)) return undefined;
    return this.#client.buildURL(relatedModule, method, { id }, params);
  }

  collection(
    module: string,
    path: { id: string; field: string },
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    const url = this.#client.buildURL(module, 'collection', path, params);
    return this.#client.call('read', url, undefined, callbacks, options);
  }

  search(params: QueryParams, callbacks: RequestCallbacks = {}, options?: RequestOptions): RequestHandle {
    const { query, body } = toSearchRequest(params);
    const success = adjustAnswer(callbacks, prepareSearchAnswer);
    const url = this.#client.buildURL('globalsearch', '', null, query);
    return this.#client.call('create', url, body, { ...callbacks, success }, options);
  }

  favorite(
    module: string,
    id: string,
    flag: boolean,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    const params = { fields: 'my_favorite,following', viewed: flag ? 1 : undefined };
    const url = this.#client.buildURL(module, flag ? 'favorite' : 'unfavorite', { id }, params);
    const heard = this.#mark(id, 'my_favorite', flag, callbacks);
    return this.#client.call('update', url, undefined, heard, { ...options, line: `favorite ${id}` });
  }

  follow(
    module: string,
    id: string,
    flag: boolean,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    const url = this.#client.buildURL(module, flag ? 'subscribe' : 'unsubscribe', { id });
    const heard = this.#mark(id, 'following', flag, callbacks);
    const line = `follow ${id}`;
    return this.#client.call(flag ? 'create' : 'delete', url, undefined, heard, { ...options, line });
  }

  #adaptAnswer(
    { method, module: ownModule, id, data }: SentRequest,
    callbacks: RequestCallbacks = {},
    { needsWholeCollections }: RequestOptions = {},
  ): RequestCallbacks {
    const isRead = method === 'read';
    const heard = isRead
      ? this.#keepMarks(id, callbacks)
      : { ...callbacks, success: adjustAnswer(callbacks, dropOpenFields) };
    const needsRest = needsWholeCollections ?? (isRead ? Boolean(id) : changesLinks(data));
    const kind = isRead ? (id ? 'record' : 'list') : 'change';
    const { session } = this.#client;
    const timeout = isRead ? undefined : LONGEST_WAIT;
    return withWholeCollections(
      heard,
      async (path, offset, module = ownModule) => {
        // The next user must not ask for the rest.
        if (this.#client.session !== session) throw new HttpError({}, 'abort', 'abort');
        const params = { offset, max_num: COLLECTION_PAGE, erased_fields: 1 };
        return awaitAnswer((heard) => this.collection(module, path, params, heard, { timeout }));
      },
      needsRest ? kind : undefined,
    );
  }

  /** The answer to a read can be older than a mark that the user has set meanwhile, so the mark is kept. */
  #keepMarks(id: string | undefined, callbacks: RequestCallbacks): RequestCallbacks {
    if (!id) return callbacks;
    const read = { id, marks: {} };
    this.#reads.add(read);
    return {
      ...callbacks,
      success: adjustAnswer(callbacks, (answer) =>
        isEmpty(read.marks) ? answer : { ...membersOf(answer), ...read.marks },
      ),
      complete: (request) => {
        this.#reads.delete(read);
        callbacks.complete?.(request);
      },
    };
  }

  /** Adds a mark to the reads in progress, and removes it if the server refuses it. */
  #mark(id: string, name: string, flag: boolean, callbacks: RequestCallbacks = {}): RequestCallbacks {
    const reads = [...this.#reads].filter((read) => read.id === id);
    for (const { marks } of reads) marks[name] = flag;
    return {
      ...callbacks,
      error: (error) => {
        for (const { marks } of reads) delete marks[name];
        callbacks.error?.(error);
      },
    };
  }

  /** Reads, stores or deletes a record's files. The server may report a failure in a successful response. */
  file(
    method: RequestMethod,
    path: FilePath,
    data?: FileUpload,
    callbacks: RequestCallbacks = {},
    options: FileRequestOptions = {},
  ): RequestHandle {
    const success: RequestCallbacks['success'] = (answer, request) => {
      if (membersOf(answer).error) this.#client.reportError(new HttpError(request), callbacks);
      else callbacks.success?.(answer, request);
    };
    const url = this.#client.buildFileURL(path, options);
    return this.#client.call(method, url, undefined, { ...callbacks, success }, { ...options, files: data });
  }

  /** The list of recently viewed records has no pages: the server sends all of it at once. */
  #readRecents(
    params: QueryParams,
    callbacks: RequestCallbacks = {},
    options?: RequestOptions,
  ): RequestHandle {
    const success = adjustAnswer(callbacks, (answer) => ({ ...membersOf(answer), next_offset: -1 }));
    const url = this.#client.buildURL('recent', '', null, params);
    return this.#client.call('read', url, undefined, { ...callbacks, success }, options);
  }
}

/**
 * Deleting a record or link succeeds if there is none: a phone can repeat the request by itself after the answer was lost, and
 * somebody else can be faster.
 */
function endAnyway({ method, id }: SentRequest, callbacks: RequestCallbacks = {}): RequestCallbacks {
  if (method !== 'delete' || !id) return callbacks;
  return {
    ...callbacks,
    error(failure) {
      const { uid = 0, aborted = false } = failure.request;
      if (failure.isGone) callbacks.success?.({}, { uid, aborted, abort() {} });
      else callbacks.error?.(failure);
    },
  };
}

/** Wraps the caller's success callback, so that it gets the adjusted answer. */
function adjustAnswer<Answer>(
  callbacks: RequestCallbacks,
  adjust: (answer: Answer) => unknown,
): RequestCallbacks<Answer>['success'] {
  return (answer, request) => callbacks.success?.(adjust(answer), request);
}

/** Whether a record is sent with new, added or removed related records, such as a comment or a guest. */
function changesLinks(data: unknown): boolean {
  return Object.values(membersOf(data)).some((value) => {
    const { create, add, delete: removed } = membersOf(value);
    return [create, add, removed].some((list) => listOf(list).length > 0);
  });
}
