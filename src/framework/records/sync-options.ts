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
import type { Offset } from './offsets';

/** A filter: a record passes when every clause holds. */
export type FilterDefinition = FilterClause | FilterClause[];

/** What a load or save of records can ask for, whoever sends the request. */
export interface SyncSettings {
  /** Members of the query string; the settings below are added to a copy of them. */
  params?: QueryParams;
  view?: string;
  fields?: string[];
  /** Counts as a visit: the server remembers the record as recently viewed. */
  viewed?: boolean;
  offset?: Offset;
  limit?: number;
  page?: number;
  myItems?: boolean;
  favorites?: boolean;
  query?: string;
  filter?: FilterDefinition;
  filterDef?: FilterDefinition;
  module_list?: string[];
  modelList?: unknown;
  /**
   * When the record was last changed, as this client knows it: the server refuses to overwrite a later
   * change.
   */
  lastModified?: string;
  apiOptions?: RequestOptions;
  /** The caller sees to it when somebody else has changed the record: the user hears of that from nobody else. */
  handlesConflicts?: boolean;
  /** The id that a new record gets: the server makes no second one when the same record is sent again. */
  newId?: string;
  /** Goes through the link of the record that this one belongs to. */
  relate?: boolean;
  favorite?: boolean;
  following?: boolean;
  collectionField?: string;
  module?: string;
  beanId?: string;
  /** Sends the request in place of the data manager. */
  endpoint?: Endpoint;
  /** Adds to what is loaded; the total stays. */
  update?: boolean;
  reset?: boolean;
  add?: boolean;
  remove?: boolean;
  merge?: boolean;
  silent?: boolean;
  /**
   * Written by the data manager. Records that arrive with it come from the server and are no user's change.
   */
  method?: RequestMethod;
  /** Runs last, whatever the outcome; without a request when none was needed. */
  complete?: (request?: RequestHandle) => void;
  [option: string]: unknown;
}

/** Options of `fetch`: the callbacks get the record or collection first. */
export interface FetchOptions<Target> extends SyncSettings {
  success?: (target: Target, answer: unknown, options: SyncSettings) => void;
  error?: (target: Target, error: HttpError, options: SyncSettings) => void;
}

/** Options of `save`. */
export interface SaveOptions<Target> extends SyncSettings {
  /** Gets no record when there was nothing to save. */
  success?: (target?: Target, answer?: unknown, options?: SyncSettings) => void;
  error?: (target: Target, error: HttpError, options: SyncSettings) => void;
  /** Saves only when these fields are valid. */
  fieldsToValidate?: FieldSet;
  /** Leaves the record as it is until the server has answered. */
  wait?: boolean;
}

/** Options as they reach the data manager: the callbacks are the record's own, which apply the answer. */
export interface SyncOptions extends SyncSettings {
  success?: (answer: unknown) => void;
  error?: (error: HttpError) => void;
}

export type SyncCallbacks = Required<RequestCallbacks> & { abort: (request: AbortedRequest) => void };

/** A request that somebody gave up, as its handle or as its error tells of it. */
export type AbortedRequest = RequestHandle | HttpError['request'];

export type Endpoint = (
  method: RequestMethod,
  model: unknown,
  options: SyncOptions,
  callbacks: SyncCallbacks,
) => RequestHandle | undefined;

/** Fields to work on: names, definitions, or definitions by name. */
export type FieldSet = (string | FieldDefinition)[] | Record<string, FieldDefinition>;

/** What starting a request gives: its handle, or nothing when none was sent. */
export type SyncResult = RequestHandle | false | undefined;
