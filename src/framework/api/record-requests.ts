import type { Attributes } from '../records/model';
import type { Offset } from '../records/offsets';
import type { HttpError } from './http-error';
import type { FileUrlOptions } from './urls';

/**
 * What every request takes to report its end. `complete` runs last, whatever the outcome.
 * A caller that knows the shape of the answer names it in its own `success(answer: Page)`.
 */
export interface RequestCallbacks<Answer = unknown> {
  success?(data: Answer, request: RequestHandle): void;
  error?(error: HttpError): void;
  complete?(request: RequestHandle): void;
}

/** A running request. `abort` reaches whatever is running, on the network or on the device. */
export interface RequestHandle {
  readonly uid: number;
  readonly aborted: boolean;
  /** Of a list that the device answers: what comes from the server later on. Never fails. */
  readonly serverNews?: Promise<ServerNews>;
  abort(): void;
}

/**
 * What the server has done for a list. Unless it has answered, there may be more than the device knows. It is "missing"
 * without a connection, and "not asked" where the device's own records were wanted.
 */
export type ServerPart = 'answered' | 'failed' | 'missing' | 'not asked';

export interface ServerNews {
  part: ServerPart;
  /** The page as the server has it, with the user's own changes; missing when it was the answer itself. */
  page?: ListPage;
}

/** Some records of a list, and where the next ones start. */
export interface ListPage {
  records: Attributes[];
  next_offset: Offset;
}

export type RequestMethod = 'read' | 'create' | 'update' | 'delete';

/** Members of the query string; null and unset ones are left out, nested ones are written with brackets. */
export type QueryParams = Record<string, unknown>;

/** Options of one request, merged over the request's own parameters and found again on its handle. */
export interface RequestOptions {
  timeout?: number;
  url?: string;
  headers?: Record<string, string>;
  dataType?: string;
  skipMetadataHash?: boolean;
  /** Name of the group in which the request waits for `triggerBulkCall`. */
  bulk?: string | boolean;
  /** Client id of the record or collection that the request serves. */
  cid?: string;
  /** Address of the screen that sent the request: errors are shown there and nowhere else. */
  pageHash?: string;
  /** Sent now or not at all: the device must not keep it for later. */
  neverWaits?: boolean;
  [marker: string]: unknown;
}

/** Options of a file request: those of its address too. */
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

/** A file on its way to a record's field, with the form fields that go along. */
export interface FileUpload {
  fieldName: string;
  fileData: { name?: string; type?: string; binary: BlobPart };
  formData?: Record<string, string>;
}

/**
 * The seven requests that can be answered by the server or by the device. The app reaches them through
 * `app.api`, which hands them to the implementation in force, so nobody keeps a reference to one of them.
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
