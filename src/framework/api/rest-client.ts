import { isString, omit } from 'lodash-es';
import { app } from '../app';
import { type BulkAnswer, type BulkPart, BulkQueue, shareAnswers } from './bulk-queue';
import { openDownload } from './downloads';
import type { HttpRequest } from './http-request';
import type {
  FilePath,
  QueryParams,
  RecordRequests,
  RequestCallbacks,
  RequestMethod,
  RequestOptions,
} from './record-requests';
import { ServerRequests } from './server-requests';
import { SessionClient, type SessionOptions } from './session-client';
import type { FileUrlOptions } from './urls';

declare module '../app' {
  interface Services {
    api: RestClient;
  }
}

export interface RestClientOptions extends SessionOptions {
  /** Sends requests with the `bulk` option at once. */
  disableBulkApi?: boolean;
}

export interface MetadataRequest {
  types?: string[];
  modules?: string[];
  public?: boolean;
  params?: QueryParams;
  callbacks?: RequestCallbacks;
}

/** The older arguments of a metadata request, after a first one that has no effect. */
type OldMetadataArguments = [
  types?: string[],
  modules?: string[],
  callbacks?: RequestCallbacks,
  options?: { getPublic?: boolean; params?: QueryParams },
];

export interface DownloadOptions {
  /** Contains the hidden frame that loads the file. Without it, the window navigates to the file's URL. */
  iframe?: Element;
}

/** The client of the server's REST interface, with a method for each endpoint. */
export class RestClient extends SessionClient implements RecordRequests {
  /** Sends the seven record requests to the server. */
  readonly serverRequests: RecordRequests = new ServerRequests(this);
  /** Answers the record requests of the app: the server, or the device while offline mode is on. */
  recordRequests = this.serverRequests;
  readonly #bulkQueue?: BulkQueue;

  constructor(options: RestClientOptions = {}) {
    super(options);
    if (!options.disableBulkApi) this.#bulkQueue = new BulkQueue();
  }

  records: RecordRequests['records'] = (...request) => this.recordRequests.records(...request);
  relationships: RecordRequests['relationships'] = (...request) =>
    this.recordRequests.relationships(...request);
  collection: RecordRequests['collection'] = (...request) => this.recordRequests.collection(...request);
  search: RecordRequests['search'] = (...request) => this.recordRequests.search(...request);
  favorite: RecordRequests['favorite'] = (...request) => this.recordRequests.favorite(...request);
  follow: RecordRequests['follow'] = (...request) => this.recordRequests.follow(...request);
  file: RecordRequests['file'] = (...request) => this.recordRequests.file(...request);

  /** The keys and texts of a field's options. */
  enumOptions(
    module: string,
    field: string,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): HttpRequest {
    return this.#read(this.buildURL(module, `enum/${field}`), callbacks, options);
  }

  /** The number of records in a module or in a record's link. */
  count(
    module: string,
    path: { id: string; link: string } | null,
    callbacks?: RequestCallbacks,
    params?: QueryParams,
  ): HttpRequest {
    return this.#read(this.buildURL(module, 'count', path, params), callbacks);
  }

  /** The server's description of its modules. Extensions can still pass the older list of arguments. */
  getMetadata(request: MetadataRequest | string | null, ...older: OldMetadataArguments): HttpRequest {
    if (isString(request) || !request) {
      app.logger.warn(
        '`Api::getMetadata` has changed signature and will drop support for the old signature in a future release. Please update your code.',
      );
      const [types, modules, callbacks, options] = older;
      const { getPublic, params } = options ?? {};
      return this.getMetadata({ types, modules, callbacks, public: getPublic, params });
    }
    const { types, modules, public: isPublic, params, callbacks } = request;
    const query = {
      ...params,
      type_filter: types?.join(',') || undefined,
      module_filter: modules?.join(',') || undefined,
      module_dependencies: 1,
    };
    return this.#read(this.buildURL('metadata', isPublic ? 'public' : '', null, query), callbacks);
  }

  me(
    method: RequestMethod,
    data?: unknown,
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): HttpRequest {
    return this.call(method, this.buildURL('me', method, null, params), data, callbacks, options);
  }

  verifyPassword(password: string, callbacks?: RequestCallbacks): HttpRequest {
    return this.call('create', this.buildURL('me', 'password'), { password_to_verify: password }, callbacks);
  }

  /** Checks whether the server responds, or asks it for the result of an action, such as its time. */
  ping(action?: string | null, callbacks?: RequestCallbacks, options?: RequestOptions): HttpRequest {
    const url = this.buildURL('ping', action ?? '');
    return this.#read(url, callbacks, { ...options, skipMetadataHash: true });
  }

  /** The server's styles for a platform and theme. */
  css(platform: string, themeName?: string, callbacks?: RequestCallbacks): HttpRequest {
    return this.#read(this.buildURL('css', '', null, { platform, themeName }), callbacks);
  }

  info(callbacks?: RequestCallbacks): HttpRequest {
    return this.#read(this.buildURL('ServerInfo'), callbacks);
  }

  /** Sends several requests as one. The answers are in the same order. */
  bulk(
    data: { requests: BulkPart[] },
    callbacks?: RequestCallbacks<BulkAnswer[]>,
    options?: RequestOptions,
  ): HttpRequest {
    return this.call('create', this.buildURL('bulk'), data, callbacks, options);
  }

  /** A URL of this client in the form that bulk requests need: starting with the version. */
  toBulkUrl(url: string): string {
    return url.replace(this.serverUrl, this.serverUrl.slice(this.serverUrl.lastIndexOf('/')));
  }

  /** The URL of a record's file, for use in an image or a link. */
  buildFileURL({ module, ...path }: FilePath, options: FileUrlOptions = {}): string {
    const { forceDownload } = options;
    return this.buildURL(module, 'file', path, {
      format: path.field && options.htmlJsonFormat !== false ? 'korvel-html-json' : undefined,
      delete_if_fails: options.deleteIfFails || undefined,
      oauth_token: options.passOAuthToken ? this.getOAuthToken() : undefined,
      download_token: options.passDownloadToken ? this.getDownloadToken() : undefined,
      force_download: forceDownload === undefined ? undefined : Number(forceDownload),
      ...(options.cleanCache && { [Date.now()]: 1 }),
      platform: options.platform,
      keep: options.keep ? 1 : undefined,
    });
  }

  /** Renews expired tokens. A download can't do that itself, because the token is part of its URL. */
  async renewExpiredTokens(): Promise<void> {
    await this.callAsync('read', this.buildURL('ping'), undefined, { skipMetadataHash: true });
  }

  /**
   * Lets the browser download a file. First it sends a request that renews expired tokens; a URL that contains a token
   * is built after that.
   */
  fileDownload(
    address: string | (() => string),
    callbacks?: RequestCallbacks,
    { iframe }: DownloadOptions = {},
  ): HttpRequest {
    const success: RequestCallbacks['success'] = (...answer) => {
      openDownload(typeof address === 'string' ? address : address(), iframe);
      callbacks?.success?.(...answer);
    };
    return this.ping(null, { ...callbacks, success });
  }

  /** For extensions: lets the browser download records as one file. */
  exportRecords(
    { module, uid, ...params }: QueryParams & { module: string },
    iframe?: Element,
    callbacks?: RequestCallbacks,
  ): HttpRequest {
    const success = ({ id, module_name }: { id: string; module_name: string }) => {
      const download = this.buildURL(module_name, `export/${id}`, null, params);
      this.fileDownload(download, omit(callbacks, 'complete'), { iframe });
    };
    const url = this.buildURL(module, 'record_list');
    return this.call('create', url, { records: uid }, { ...callbacks, success });
  }

  protected override start(request: HttpRequest): void {
    const group = request.params.bulk;
    if (group && this.#bulkQueue) this.#bulkQueue.add(group, request);
    else super.start(request);
  }

  #read(url: string, callbacks?: RequestCallbacks, options?: RequestOptions): HttpRequest {
    return this.call('read', url, undefined, callbacks, options);
  }

  // For extensions

  updatePassword(oldPassword: string, newPassword: string, callbacks?: RequestCallbacks): HttpRequest {
    const data = { new_password: newPassword, old_password: oldPassword };
    return this.call('update', this.buildURL('me', 'password'), data, callbacks);
  }

  /** Registers a visitor as a lead. */
  signup(data: object, info?: object, callbacks?: RequestCallbacks): HttpRequest {
    return this.call('create', this.buildURL('Leads', 'register'), { ...data, client_info: info }, callbacks);
  }

  /** Sends the requests that were queued under this `bulk` name. */
  triggerBulkCall(group: string | true = true): void {
    const requests = this.#bulkQueue?.take(group) ?? [];
    if (!requests.length) return;
    const parts = requests.map(({ params: { type, url, headers, data } }) => {
      return { url: this.toBulkUrl(url), method: type, headers, data };
    });
    this.bulk({ requests: parts }, shareAnswers(requests));
  }

  clearBulkQueue(): void {
    this.#bulkQueue?.clear();
  }
}
