import type { HttpError } from '../api/http-error';
import type {
  QueryParams,
  RequestCallbacks,
  RequestHandle,
  RequestMethod,
  RequestOptions,
} from '../api/record-requests';
import type { FieldDefinition } from '../metadata/metadata-types';
import type { FilterClause } from './filter-clause';
import type { Attributes } from './model';
import type { Offset } from './offsets';

/** A filter. A record must match all clauses. */
export type FilterDefinition = FilterClause | FilterClause[];

/** Settings for loading or saving records, whichever way the request is sent. */
export interface SyncSettings {
  /** Query parameters. The settings below are added to a copy of them. */
  params?: QueryParams;
  view?: string;
  fields?: string[];
  /** Makes the server add the record to the recently viewed ones. */
  viewed?: boolean;
  offset?: Offset;
  limit?: number;
  page?: number;
  /** The page starts with the last record of the one before it. */
  overlap?: boolean;
  myItems?: boolean;
  favorites?: boolean;
  query?: string;
  filter?: FilterDefinition;
  filterDef?: FilterDefinition;
  module_list?: string[];
  modelList?: unknown;
  /** When the record was last changed, as far as the app knows. The server refuses to overwrite later changes. */
  lastModified?: string;
  /** The version of the record that the user has changed, for callers that handle conflicts. */
  modelBackup?: Attributes | null;
  apiOptions?: RequestOptions;
  /** The caller handles conflicts with another user's changes. No other code reports them to the user. */
  handlesConflicts?: boolean;
  /** The id for a new record. If the same record is sent again, the server doesn't create a duplicate. */
  newId?: string;
  /**
   * Uses the device's data only if the server can't be reached, since the device may lack some of the records or of
   * their values.
   */
  isServerFirst?: boolean;
  /** Uses the link to the record's parent. */
  relate?: boolean;
  favorite?: boolean;
  following?: boolean;
  collectionField?: string;
  module?: string;
  beanId?: string;
  /** Sends the request instead of the data manager. */
  endpoint?: Endpoint;
  /** Adds to the loaded records, and keeps the total. */
  update?: boolean;
  reset?: boolean;
  add?: boolean;
  remove?: boolean;
  merge?: boolean;
  silent?: boolean;
  /** Set by the data manager. Listeners use it to tell the server's changes from the user's. */
  method?: RequestMethod;
  /** Runs last, whatever the outcome. Gets no request if none was needed. */
  complete?: (request?: RequestHandle) => void;
  [option: string]: unknown;
}

/** Options of `fetch`. The callbacks get the record or collection as the first argument. */
export interface FetchOptions<Target> extends SyncSettings {
  success?: (target: Target, answer: unknown, options: SyncSettings) => void;
  error?: (target: Target, error: HttpError, options: SyncSettings) => void;
}

/** Options of `save`. */
export interface SaveOptions<Target> extends SyncSettings {
  /** Gets no record if there was nothing to save. */
  success?: (target?: Target, answer?: unknown, options?: SyncSettings) => void;
  error?: (target: Target, error: HttpError, options: SyncSettings) => void;
  /** Only saves if these fields are valid. */
  fieldsToValidate?: FieldSet;
  /** Doesn't change the record until the server has answered. */
  wait?: boolean;
}

/** Options as the data manager gets them. The callbacks are the record's own, which apply the answer. */
export interface SyncOptions extends SyncSettings {
  success?: (answer: unknown) => void;
  error?: (error: HttpError) => void;
}

export type SyncCallbacks = Required<RequestCallbacks> & { abort: (request: AbortedRequest) => void };

/** An aborted request: its handle, or the request of its error. */
export type AbortedRequest = RequestHandle | HttpError['request'];

export type Endpoint = (
  method: RequestMethod,
  model: unknown,
  options: SyncOptions,
  callbacks: SyncCallbacks,
) => RequestHandle | undefined;

/** A selection of fields: names, definitions, or definitions by name. */
export type FieldSet = (string | FieldDefinition)[] | Record<string, FieldDefinition>;

/** The result of starting a request: its handle, or nothing if none was sent. */
export type SyncResult = RequestHandle | false | undefined;
