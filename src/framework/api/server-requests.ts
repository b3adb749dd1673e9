import { isString, omit } from 'lodash-es';
import { membersOf } from '../utils/members';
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

/** The record requests as the server answers them. */
export class ServerRequests implements RecordRequests {
  readonly #client: RestClient;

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
    const { id } = membersOf(data);
    const url = this.#client.buildURL(module, method, { id: isString(id) ? id : undefined }, params);
    return this.#client.call(method, url, data, callbacks, options);
  }

  relationships(
    method: RequestMethod,
    module: string,
    { related, ...path }: RelationshipPath,
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    return this.#client.call(
      method,
      this.#client.buildURL(module, '', path, params),
      related,
      callbacks,
      options,
    );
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
    return this.#client.call('update', url, undefined, callbacks, options);
  }

  follow(
    module: string,
    id: string,
    flag: boolean,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    const url = this.#client.buildURL(module, flag ? 'subscribe' : 'unsubscribe', { id });
    return this.#client.call(flag ? 'create' : 'delete', url, undefined, callbacks, options);
  }

  /** Reads, stores or deletes a record's files. A refusal can come as a successful answer that speaks of an error. */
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

  /** The list of recently viewed records comes whole: there is no next page. */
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

/** The caller's success callback with an answer that was adjusted before. */
function adjustAnswer<Answer>(
  callbacks: RequestCallbacks,
  adjust: (answer: Answer) => unknown,
): RequestCallbacks<Answer>['success'] {
  return (answer, request) => callbacks.success?.(adjust(answer), request);
}
