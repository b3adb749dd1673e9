import { isObject, uniqueId } from 'lodash-es';
import type { RequestCallbacks, RequestHandle, RequestOptions } from './api/record-requests';
import { loadServerStyles } from './api/server-styles';
import type { Credentials } from './api/session-client';
import { syncWithServer } from './app-sync';
import { VetoEmitter } from './before-events';
import { addCrashReportBreadcrumb } from './breadcrumbs';
import { callListeners } from './call-listeners';
import { callSafely } from './call-safely';
import type { AppEvents, EventHub } from './event-hub';
import type { ServerInfo } from './metadata/metadata-types';
import type { Bean } from './records/bean';
import type { Context } from './records/context';
import { versionCompare } from './utils/versions';

/** All services of the app by name. The module that owns a service declares it here through declaration merging. */
export interface Services {
  events: EventHub;
}

/** All settings of the app. The built-in configuration declares them here through declaration merging. */
export interface AppConfig {
  appId: string;
}

export interface AppSyncOptions {
  callback?: (error?: unknown) => void;
  getPublic?: boolean;
  language?: string;
  noUserUpdate?: boolean;
  forceRefresh?: boolean;
  metadataTypes?: string[];
  params?: Record<string, unknown>;
}

export interface InitOptions {
  /** Selector of the element that holds the screens. */
  el?: string;
  callback?: (app: App) => void;
  /** Called instead if the services can't start. Without it, a service's own error is thrown. */
  onFailure?: (error: unknown) => void;
  /** Starts the services without firing events. */
  silent?: boolean;
}

/** The reason why the app can't work with a server. */
export interface ServerIncompatibility {
  code: 'server_flavor_incompatible' | 'server_version_incompatible';
  label: string;
  server_info: ServerInfo | undefined;
}

/** Events of the app that are also sent through the event hub. */
const HUB_EVENTS = [
  'app:init',
  'app:start',
  'app:sync',
  'app:sync:complete',
  'app:sync:error',
  'app:sync:public:error',
  'app:login',
  'app:login:success',
  'app:logout',
  'app:view:change',
  'app:locale:change',
  'lang:direction:change',
] as const;

type ClearFlag = boolean | string | number;

type Handler<Name extends keyof AppEvents> = (...args: AppEvents[Name]) => void;

/** Holds all services by name, starts them, and syncs the user and the metadata with the server. */
export class Application extends VetoEmitter {
  declare on: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;
  declare once: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;

  /** Identifies this instance of the app on the page. */
  readonly appId = uniqueId('KorvelApp_');
  /** Whether the last sync succeeded. */
  isSynced = false;
  /** The registered services by name, in the order of their first registration. */
  readonly modules: Partial<Services> = {};
  readonly loadCss = loadServerStyles;
  #isAlive = false;
  /** The session of the running sync. */
  #syncedSession?: number;
  #syncCallbacks: ((error?: unknown) => void)[] = [];

  /** The event hub passes on what its own listeners throw. */
  override trigger<Name extends keyof AppEvents>(name: Name, ...args: AppEvents[Name]): this {
    callListeners(this, app.events, name, args);
    return this;
  }

  /** Registers a service under its name. Registering the name again replaces the service but keeps its position. */
  augment<Name extends keyof Services>(name: Name, service: Services[Name], runInit = false): void {
    Object.assign(this, { [name]: service });
    this.modules[name] = service;
    if (runInit) initService(service);
  }

  /** Merges settings into the current ones, key by key. */
  setConfig(values: Partial<AppConfig>): void {
    Object.assign(app.config, values);
  }

  /** Starts all services in the order of registration. The configuration must be set before. */
  init(options: InitOptions = {}): this {
    this.#isAlive = true;
    for (const name of HUB_EVENTS) app.events.register(name, this);
    app.events.registerAjaxEvents();
    app.cache.init();
    const startServices = (error?: unknown) => {
      try {
        this.#startServices(options, error);
      } catch (failure) {
        if (!options.onFailure) throw failure;
        options.onFailure(failure);
      }
    };
    const loadMetadata = () => {
      if (app.config.syncConfig) this.syncPublic({ callback: startServices });
      else startServices();
    };
    if (app.config.loadCss) this.loadCss(loadMetadata);
    else loadMetadata();
    return this;
  }

  /** Shows the first screen. */
  start(): void {
    this.trigger('app:start', app);
    app.routing.start();
  }

  /**
   * Syncs the user and the metadata with the server. Calls while a sync is running only wait for it to end. If somebody has
   * signed in since it started, another one follows, for them.
   */
  sync(options: AppSyncOptions = {}): void {
    if (options.getPublic) {
      this.syncPublic(options);
      return;
    }
    const { session } = app.api;
    const isRunning = this.#syncedSession !== undefined;
    if (isRunning && this.#syncedSession !== session) {
      this.#syncCallbacks.push(() => this.sync(options));
      return;
    }
    if (options.callback) this.#syncCallbacks.push(options.callback);
    if (isRunning) return;
    this.#syncedSession = session;
    this.isSynced = false;
    this.#refresh(options).then(
      () => this.#endSync(),
      (error) => this.#endSync(error, options),
    );
  }

  /** Loads the metadata that the server returns without a sign-in. */
  syncPublic({ callback, ...options }: AppSyncOptions = {}): void {
    app.metadata.sync(callback, { ...options, getPublic: true });
  }

  login(credentials: Credentials, info?: object, callbacks: RequestCallbacks = {}): RequestHandle {
    addCrashReportBreadcrumb('app.login');
    const success: RequestCallbacks['success'] = (answer, request) => {
      this.trigger('app:login:success', answer, credentials.username);
      callbacks.success?.(answer, request);
    };
    const client = { ...info, current_language: app.lang.getLanguage() };
    return app.api.login(credentials, client, { ...showErrors(callbacks), success });
  }

  /** Signs out. `clear` means that the next user starts from scratch. */
  logout(callbacks: RequestCallbacks = {}, clear?: ClearFlag, options?: RequestOptions): RequestHandle {
    addCrashReportBreadcrumb('app.logout');
    const complete: RequestCallbacks['complete'] = (request) => {
      this.trigger('app:logout', clear);
      callbacks.complete?.(request);
    };
    return app.api.logout({ ...showErrors(callbacks), complete }, options);
  }

  /** Whether the app supports this type and version of server, or the reason why it doesn't. */
  isServerCompatible(info?: ServerInfo): true | ServerIncompatibility {
    const { supportedServerFlavors: flavors, minServerVersion } = app.config;
    if (minServerVersion && !versionCompare(info?.version, minServerVersion, '>=')) {
      return {
        code: 'server_version_incompatible',
        label: 'ERR_SERVER_VERSION_INCOMPATIBLE',
        server_info: info,
      };
    }
    if (flavors.length && !flavors.includes(info?.flavor ?? '')) {
      return {
        code: 'server_flavor_incompatible',
        label: 'ERR_SERVER_FLAVOR_INCOMPATIBLE',
        server_info: info,
      };
    }
    return true;
  }

  #startServices({ el = 'body', silent, callback, onFailure }: InitOptions, error?: unknown): void {
    if (!this.#isAlive) return;
    if (error) {
      this.trigger('app:sync:public:error', error);
      onFailure?.(error);
      return;
    }
    for (const service of Object.values(this.modules)) initService(service);
    if (!silent) {
      app.controller.setElement(el);
      this.trigger('app:init', app);
    }
    callback?.(app);
  }

  /** Also fails if the app's own listeners can't use the server's data. */
  async #refresh(options: AppSyncOptions): Promise<void> {
    this.trigger('app:sync');
    await syncWithServer(options);
    this.isSynced = true;
    this.trigger('app:sync:complete');
  }

  #endSync(error?: unknown, options?: AppSyncOptions): void {
    try {
      if (!error) return;
      this.isSynced = false;
      // Otherwise somebody else has signed in, and is only interested in the next sync.
      const isOwn = this.#syncedSession === app.api.session || !app.api.isAuthenticated();
      if (isOwn) this.trigger('app:sync:error', error, options);
    } finally {
      const callbacks = this.#syncCallbacks;
      this.#syncCallbacks = [];
      this.#syncedSession = undefined;
      for (const callback of callbacks) callSafely('A callback of the sync', () => callback(error));
    }
  }

  // For extensions

  /** The element of the app. It contains the element that holds the screens. */
  get $rootEl(): JQuery {
    return app.controller.$el;
  }

  get $contentEl(): JQuery {
    return this.$rootEl.find('#content');
  }

  /** Called by older extensions. */
  _loadConfig(): void {
    app.logger.warn('`App._loadConfig` is deprecated since 7.10. Please use `App.setConfig` instead.');
    this.setConfig(app.metadata.getConfig());
  }

  destroy(): void {
    this.#isAlive = false;
    app.router.stop();
  }

  /**
   * Opens the screen of a module or record, or one of its actions. The default is the module and record on the screen.
   */
  navigate(context?: Context | null, record?: Bean | null, action?: string): void {
    const { module, model } = (context ?? app.controller.context).attributes;
    const target = record ?? model;
    app.router.navigate(app.router.buildRoute(record?.module ?? module ?? model?.module, target?.id, action));
  }
}

/** Wraps the callbacks so that errors are shown to the user before the caller gets them. */
function showErrors(callbacks: RequestCallbacks): RequestCallbacks {
  const error: RequestCallbacks['error'] = (failure) => {
    app.error.handleHttpError(failure);
    callbacks.error?.(failure);
  };
  return { ...callbacks, error };
}

function initService(service: unknown): void {
  if (isObject(service) && 'init' in service && typeof service.init === 'function') service.init(app);
}

/** The application object with all its services. */
export type App = Application & Services;

export const app = new Application() as App;
