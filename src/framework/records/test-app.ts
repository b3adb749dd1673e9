/*
 * Fills the shared `app` with in-memory services, so that tests of records run without a server.
 * The API methods that would reach the server end in `send`, which adds an entry to `requests`. A
 * test takes that entry, for example with `lastRequest`, and settles it with `answer`, `fail` or
 * `abort`, which run the callbacks synchronously. The list outlives a single test, so `setUpApp`
 * has to run before each one to empty it and to replace the services.
 */
import { vi } from 'vitest';
import { HttpError } from '../api/http-error';
import type {
  QueryParams,
  RecordRequests,
  RequestCallbacks,
  RequestHandle,
  RequestOptions,
} from '../api/record-requests';
import { app } from '../app';
import { EventHub } from '../event-hub';
import { FIELD_TYPES } from '../metadata/field-types';
import { flattenViewFields } from '../metadata/view-field-maps';
import { membersOf } from '../utils/members';
import { DataManager } from './data-manager';
import { PluginManager } from './plugin-manager';
import { createModules, relationships } from './test-modules';
import { validation } from './validation';

interface Sent {
  /** Method and path, such as "update Accounts/a1". */
  line: string;
  /**
   * Kept by reference: if the caller changes the object after the call, the change shows up here,
   * too.
   */
  body?: unknown;
  params?: QueryParams;
  callbacks?: RequestCallbacks;
  options?: RequestOptions;
}

/** A request that the app has sent. The test answers it. */
export interface SentRequest extends Sent, RequestHandle {
  answer(data: unknown): void;
  fail(status: number, payload?: unknown): void;
}

/** Behaves like the REST client: no callbacks after the end, and an aborted request fails with a flag. */
function send({ callbacks, ...sent }: Sent): SentRequest {
  let isDone = false;
  // Uses `request`, which is declared further down. That works because nothing calls `end` before
  // the object exists.
  const end = (report: () => void) => {
    if (isDone) return;
    // Set before the callbacks run, so that a callback which aborts or answers the same request
    // again can't report twice.
    isDone = true;
    report();
    // Has to come last: `fetchAsync` rejects its promise in `complete`, which has no effect only
    // if `success` has already resolved it.
    callbacks?.complete?.(request);
  };
  // The `uid` starts over when the list is emptied: the third request after `setUpApp` gets 3.
  const request = {
    ...sent,
    uid: requests.length + 1,
    aborted: false,
    answer: (data: unknown) => end(() => callbacks?.success?.(data, request)),
    fail(status: number, payload?: unknown) {
      const { error: code, error_message: message = '' } = membersOf(payload);
      const error = Object.assign(new HttpError(request), { status, payload, code, message });
      end(() => callbacks?.error?.(error));
    },
    abort() {
      // Set before `fail`, so that the flag is already true when the error callback runs. After
      // the end of a request, the flag still changes, but no callback follows.
      request.aborted = true;
      request.fail(0);
    },
  };
  // Nothing is answered here, so the caller has its handle before any callback can run.
  requests.push(request);
  return request;
}

/** All requests since the app was set up, in order. */
export const requests: SentRequest[] = [];

export function lastRequest(): SentRequest {
  const request = requests.at(-1);
  if (!request) throw new Error('Nothing was sent.');
  return request;
}

const recordRequests: RecordRequests = {
  records: (method, module, data, params, callbacks, options) => {
    const { id } = membersOf(data);
    // Only "create" and "update" carry a body. For other methods, the id goes into the path and
    // the rest of the data is dropped.
    const body = method === 'create' || method === 'update' ? data : undefined;
    return send({
      line: [method, id ? `${module}/${id}` : module].join(' '),
      body,
      params,
      callbacks,
      options,
    });
  },
  relationships: (method, module, { id, link, relatedId, related }, params, callbacks, options) => {
    // Empty parts drop out: Accounts, a1 and contacts without a related id give
    // "Accounts/a1/link/contacts".
    const path = [module, id, 'link', link, relatedId].filter(Boolean).join('/');
    return send({ line: `${method} ${path}`, body: related, params, callbacks, options });
  },
  collection: (module, { id, field }, params, callbacks, options) =>
    send({ line: `read ${module}/${id}/collection/${field}`, params, callbacks, options }),
  search: (params, callbacks, options) => send({ line: 'search', params, callbacks, options }),
  favorite: (module, id, flag, callbacks, options) =>
    send({ line: `${flag ? 'favorite' : 'unfavorite'} ${module}/${id}`, callbacks, options }),
  // Without a field, as in `getFiles`, the line is "read Accounts/a1/file".
  file: (method, { module, id, field }, body, callbacks, options) =>
    send({
      line: `${method} ${[module, id, 'file', field].filter(Boolean).join('/')}`,
      body,
      callbacks,
      options,
    }),
  follow: (module, id, flag, callbacks, options) =>
    send({ line: `${flag ? 'follow' : 'unfollow'} ${module}/${id}`, callbacks, options }),
};

const api = {
  ...recordRequests,
  serverUrl: 'https://crm.example/rest/v11_20',
  buildURL: (path: string) => path,
  call: (method: string, url: string, body: unknown, callbacks?: RequestCallbacks) =>
    send({ line: `${method} ${url}`, body, callbacks }),
  // Resolves with the data alone, as a promise ignores the second argument of `success`. It stays
  // pending until the test settles the request.
  callAsync: (method: string, url: string, body: unknown) =>
    new Promise((success, error) => send({ line: `${method} ${url}`, body, callbacks: { success, error } })),
  enumOptions: (module: string, field: string, callbacks?: RequestCallbacks) =>
    send({ line: `read ${module}/enum/${field}`, callbacks }),
  count: (module: string, body: unknown, callbacks?: RequestCallbacks, params?: QueryParams) =>
    send({ line: `count ${module}`, body, params, callbacks }),
};

/**
 * `setUpApp` copies only the top level. A test can replace `modules` as a whole, but a change
 * inside it would remain for the tests that follow.
 */
const config = {
  maxQueryResult: 20,
  platform: 'mobile',
  files: { knownMultiAttachments: { Notes: ['attachment_list'] } },
  modules: {
    modulesWithAvatars: ['Contacts'],
    modulesWithFiles: ['Documents'],
    modulesWithPDFs: ['Reports'],
    nonCreatableModules: ['Users'],
    nonDeletableModules: [],
    nonDeletableSalesStages: ['Closed Won'],
    nonEditableModules: [],
    nonLinkableModules: [],
  },
  ui: { numberOfAdditionalListFields: { defaultValue: 1, modules: {} } },
};

function createCache() {
  const values = new Map<string, unknown>();
  return {
    get: (key: string) => values.get(key),
    set: (key: string, value: unknown) => values.set(key, value),
    cut: (key: string) => values.delete(key),
  };
}

/** Returns the sample modules, which a test can change. */
function createMetadata() {
  // Built once per set-up and shared by the getters below, so a field that a test adds to a module
  // shows up in all of them.
  const modules = createModules();
  return {
    fieldTypeMap: FIELD_TYPES,
    getModules: () => modules,
    getModule: (module: string, part?: string) => (part ? membersOf(modules[module])[part] : modules[module]),
    getModuleNames: () => Object.keys(modules),
    getField: ({ module, name }: { module: string; name?: string }) => {
      // With a name, the result is one definition or undefined. Without one, it is all fields, or
      // an empty object for an unknown module.
      const fields = modules[module]?.fields;
      return name ? fields?.[name] : (fields ?? {});
    },
    getView: (module: string, view: string) => modules[module]?.views?.[view]?.meta,
    // Reads the first panel only. The sample modules have no views, so a test has to add one to
    // get fields here.
    getViewFields: ({ module, view }: { module: string; view: string }) =>
      flattenViewFields(modules[module]?.views?.[view]?.meta?.panels?.[0]?.fields ?? []),
    getRelationship: (name: string) => relationships[name],
    getServerInfo: () => ({ version: '13.0.0', flavor: 'MIV' }),
  };
}

/**
 * Sets up the app with the services under test, and small stand-ins for the others. It only imports the framework, so
 * tests start faster than with `startApp`.
 */
export function setUpApp(): void {
  // Emptied in place, because tests hold a reference to this same array.
  requests.length = 0;
  // Refuses every action on `assigned_user_id` and allows the rest, including checks of a whole
  // record, which pass no field.
  const isAllowed = (_action: string, _record: unknown, field?: string) => field !== 'assigned_user_id';
  Object.assign(app, {
    acl: { hasAccess: () => true, hasAccessToModel: isAllowed },
    api,
    cache: createCache(),
    config: { ...config },
    data: new DataManager(),
    error: { handleHttpError: vi.fn(), handleValidationError: vi.fn() },
    events: new EventHub(),
    lang: { get: (key: string) => key },
    logger: { trace() {}, warn: vi.fn(), error: vi.fn() },
    metadata: createMetadata(),
    navigation: { history: { getCurrentUrl: () => '' } },
    plugins: new PluginManager(),
    supportedFeatures: { fileUpload: true },
    validation,
  });
  // Waits until the services are assigned: while the object above is being built, `app` still has
  // those of the previous set-up.
  app.data.init();
  app.data.declareModels();
}
