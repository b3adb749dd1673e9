import type { Attributes } from '../records/model';
import type { Offset } from '../records/offsets';
import type { HttpError } from './http-error';
import type { FileUrlOptions } from './urls';

/**
 * The callbacks of every request. `complete` runs last, whatever the outcome. A caller that knows the shape of the
 * answer declares it in its own `success(answer: Page)`.
 */
export interface RequestCallbacks<Answer = unknown> {
  success?(data: Answer, request: RequestHandle): void;
  error?(error: HttpError): void;
  complete?(request: RequestHandle): void;
}

/** A running request. `abort` stops it, both on the network and on the device. */
export interface RequestHandle {
  readonly uid: number;
  readonly aborted: boolean;
  /** When the device answers a list request: the server's answer, which arrives later. Never rejects. */
  readonly serverNews?: Promise<ServerNews>;
  abort(): void;
}

/**
 * What the server contributed to a list or record. Unless it has answered, there may be more than the device knows.
 * "missing" means that there was no connection, "not asked" that only the device's records were wanted.
 */
export type ServerPart = 'answered' | 'failed' | 'missing' | 'not asked';

export interface ServerNews {
  part: ServerPart;
  /**
   * The server's version of the page, with the user's own changes. Missing if the server's answer was returned
   * directly.
   */
  page?: ListPage;
  /** Why the server's part failed. */
  error?: unknown;
  /** The user already knows about the failure, for example because the app asks them to sync. */
  isReported?: boolean;
}

/** Some records of a list, and the offset of the next page. */
export interface ListPage {
  records: Attributes[];
  next_offset: Offset;
  /** The server hasn't been asked or can't be reached. */
  isOfDevice?: boolean;
}

export type RequestMethod = 'read' | 'create' | 'update' | 'delete';

/** Parameters of the query string. Null and undefined ones are left out, nested ones are written with brackets. */
export type QueryParams = Record<string, unknown>;

/** Options of one request. They override the request's own parameters, and its handle has them too. */
export interface RequestOptions {
  timeout?: number;
  url?: string;
  headers?: Record<string, string>;
  dataType?: string;
  /** Only the status of the answer matters, so it may be empty. */
  ignoresAnswer?: boolean;
  skipMetadataHash?: boolean;
  /** Name of the group in which the request is queued until `triggerBulkCall`. */
  bulk?: string | boolean;
  /** Client id of the record or collection that the request is for. */
  cid?: string;
  /** Address of the screen that sent the request. Errors are only shown on that screen. */
  pageHash?: string;
  /** The version of the record that the user has changed. The device compares it with its own. */
  seen?: Attributes;
  /** The new values don't depend on the former ones, as when a button sets them. The device may lack the former ones. */
  isFixed?: boolean;
  /** Requests with the same text reach the server in their order: each waits until the one before has ended. */
  line?: string;
  /** Send the request now or fail: the device must not queue it for later. */
  neverWaits?: boolean;
  /**
   * Load the collection fields to the end, such as all guests of a meeting. By default, this happens for a single record,
   * also after a change of such a field, but not for a list.
   */
  needsWholeCollections?: boolean;
  /** Where the request goes on if the server finds nothing at its address, or refuses access to it. */
  otherUrl?: string;
  /** The server no longer finds the record through its link, and answers for the record itself. */
  onLinkEnd?(): void;
  [marker: string]: unknown;
}

/** Options of a file request, including those of its URL. */
export interface FileRequestOptions extends RequestOptions, FileUrlOptions {
  platform?: string;
}

export interface RelationshipPath {
  id: string;
  link: string;
  relatedId?: string;
  related?: unknown;
}

export interface FilePath {
  module: string;
  id: string;
  field?: string;
  fileId?: string;
}

/** A file to upload to a record's field, with the form fields to send along. */
export interface FileUpload {
  fieldName: string;
  fileData: { name?: string; type?: string; binary: BlobPart };
  formData?: Record<string, string>;
}

/**
 * The seven requests that either the server or the device can answer. Call them through `app.api`, which forwards to
 * the current implementation, and never keep a reference to one of them.
 */
export interface RecordRequests {
  records(
    method: RequestMethod,
    module: string,
    data: unknown,
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle;
  /**
   * Reads and changes the records behind a link, and the link itself. If a single record has left the link, its values are read
   * and saved without it: the answer to a change then lacks the owner's part.
   */
  relationships(
    method: RequestMethod,
    module: string,
    path: RelationshipPath,
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle;
  collection(
    module: string,
    path: { id: string; field: string },
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle;
  search(params: QueryParams, callbacks?: RequestCallbacks, options?: RequestOptions): RequestHandle;
  favorite(
    module: string,
    id: string,
    flag: boolean,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle;
  follow(
    module: string,
    id: string,
    flag: boolean,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle;
  file(
    method: RequestMethod,
    path: FilePath,
    data?: FileUpload,
    callbacks?: RequestCallbacks,
    options?: FileRequestOptions,
  ): RequestHandle;
}
