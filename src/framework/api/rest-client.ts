import type { FetchPromise } from './fetch-promise';
import type { HttpError } from './http-error';
import type { HttpLayer } from './http-layer';
import type { HttpRequest } from './http-request';
import type {
  FilePath,
  QueryParams,
  RecordRequests,
  RequestCallbacks,
  RequestHandle,
  RequestMethod,
  RequestOptions,
} from './record-requests';

declare module '../app' {
  interface Services {
    api: RestClient;
  }
}

/** Where the tokens survive a restart: the device's keychain. */
export interface TokenStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  cut(key: string): void;
}

export interface RestClientOptions {
  http?: HttpLayer;
  serverUrl?: string;
  platform?: string;
  clientID?: string;
  /** Seconds. */
  timeout?: number;
  keyValueStore?: TokenStore;
  defaultErrorHandler?: (error: HttpError) => void;
  disableBulkApi?: boolean;
  externalLoginUICallback?: (url: string, target: string, features: string) => void;
}

export interface Credentials {
  username: string;
  password: string;
}

/** Addresses of one record, link, collection field or file. */
export interface UrlAttributes {
  id?: string;
  link?: string | boolean;
  relatedId?: string;
  field?: string;
  fileId?: string;
}

export interface FileUrlOptions {
  htmlJsonFormat?: boolean;
  deleteIfFails?: boolean;
  passOAuthToken?: boolean;
  passDownloadToken?: boolean;
  forceDownload?: boolean;
  cleanCache?: boolean;
  platform?: string;
  keep?: boolean;
}

export interface BulkPart {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  data?: unknown;
}

export interface BulkAnswer {
  status?: number;
  status_text?: string;
  headers?: Record<string, string>;
  contents: unknown;
}

export interface MetadataRequest {
  types?: string[];
  modules?: string[];
  public?: boolean;
  params?: QueryParams;
  callbacks?: RequestCallbacks;
}

/** The one road from the device to the server's REST interface. */
export declare class RestClient implements RecordRequests {
  serverUrl: string;
  platform: string;
  clientID: string;
  timeout: number;
  debug: boolean;
  defaultErrorHandler?: (error: HttpError) => void;
  /** Answers the seven record requests: the server itself, or the device while offline mode is on. */
  recordRequests: RecordRequests;

  constructor(options?: RestClientOptions);

  call(
    method: string,
    url: string | null,
    data?: unknown,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): HttpRequest;
  callAsync<Answer = unknown>(
    method: RequestMethod,
    url: string,
    data?: unknown,
    options?: RequestOptions,
  ): FetchPromise<Answer>;
  abortRequest(uid: number): void;
  getRequest(uid: number): RequestHandle | undefined;

  buildURL(module: string, action?: string, attributes?: UrlAttributes | null, params?: QueryParams): string;
  buildFileURL(path: FilePath, options?: FileUrlOptions): string;

  records: RecordRequests['records'];
  relationships: RecordRequests['relationships'];
  collection: RecordRequests['collection'];
  search: RecordRequests['search'];
  favorite: RecordRequests['favorite'];
  follow: RecordRequests['follow'];
  file: RecordRequests['file'];

  enumOptions(
    module: string,
    field: string,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): HttpRequest;
  count(
    module: string,
    path: { id: string; link: string } | null,
    callbacks?: RequestCallbacks,
    params?: QueryParams,
  ): HttpRequest;
  bulk(
    data: { requests: BulkPart[] },
    callbacks?: RequestCallbacks<BulkAnswer[]>,
    options?: RequestOptions,
  ): HttpRequest;
  getMetadata(request: MetadataRequest): HttpRequest;
  me(method: RequestMethod, data?: unknown, params?: QueryParams, callbacks?: RequestCallbacks): HttpRequest;
  verifyPassword(password: string, callbacks?: RequestCallbacks): HttpRequest;
  updatePassword(oldPassword: string, newPassword: string, callbacks?: RequestCallbacks): HttpRequest;
  ping(action?: string | null, callbacks?: RequestCallbacks, options?: RequestOptions): HttpRequest;

  login(
    credentials: Credentials | null,
    info?: Record<string, unknown>,
    callbacks?: RequestCallbacks,
  ): HttpRequest | undefined;
  logout(callbacks?: RequestCallbacks, options?: RequestOptions): HttpRequest;
  isAuthenticated(): boolean;
  getOAuthToken(): string | null;
  getRefreshToken(): string | null;
  getDownloadToken(): string | null;
  resetAuth(): void;

  getStateProperty(name: string): unknown;
  setStateProperty(name: string, value: unknown): void;
  clearStateProperty(name: string): void;
  resetState(): void;
}
