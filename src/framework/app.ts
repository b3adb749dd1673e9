import { isObject } from 'lodash-es';
import type { RequestCallbacks, RequestHandle, RequestOptions } from './api/record-requests';
import type { Credentials } from './api/session-client';
import { VetoEmitter } from './before-events';
import type { AppEvents, EventHub } from './event-hub';
import type { ServerInfo } from './metadata/metadata-types';

/** Every service of the app by name. The module that owns a service declares it here by merging. */
export interface Services {
  events: EventHub;
}

/** Every setting of the app. The built-in configuration declares its members here by merging. */
export interface AppConfig {
  appId: string;
}

export interface SyncOptions {
  callback?: (error?: unknown) => void;
  getPublic?: boolean;
  language?: string;
  noUserUpdate?: boolean;
  forceRefresh?: boolean;
  metadataTypes?: string[];
  params?: Record<string, unknown>;
}

export interface InitOptions {
  el?: string;
  contentEl?: string;
  callback?: (app: App) => void;
  silent?: boolean;
}

/** Why the app can't work with a server. */
export interface ServerIncompatibility {
  code: 'server_flavor_incompatible' | 'server_version_incompatible';
  label: string;
  server_info: ServerInfo | undefined;
}

type Handler<Name extends keyof AppEvents> = (...args: AppEvents[Name]) => void;

/** Holds every service under its name, starts them, and keeps user and metadata up to date with the server. */
export class Application extends VetoEmitter {
  declare on: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;
  declare once: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;
  declare trigger: <Name extends keyof AppEvents>(name: Name, ...args: AppEvents[Name]) => this;

  isSynced = false;
  /** The registered services by name, in the order of their first registration. */
  readonly modules: Partial<Services> = {};

  /** Registers a service under its name; registering the name again replaces the service and keeps its place. */
  augment<Name extends keyof Services>(name: Name, service: Services[Name], runInit = false): void {
    Object.assign(this, { [name]: service });
    this.modules[name] = service;
    if (runInit) initService(service);
  }

  /** Lays settings over the present ones, key by key. */
  setConfig(values: Partial<AppConfig>): void {
    Object.assign(app.config, values);
  }

  init(_options?: InitOptions): this {
    return this;
  }

  start(): void {}
  destroy(): void {}
  sync(_options?: SyncOptions): void {}
  syncPublic(_options?: SyncOptions): void {}
  login(_credentials: Credentials, _info?: Record<string, unknown>, _callbacks?: RequestCallbacks): void {}

  logout(
    callbacks?: RequestCallbacks,
    _clear?: boolean | string | number,
    options?: RequestOptions,
  ): RequestHandle {
    return app.api.logout(callbacks, options);
  }

  isServerCompatible(_info?: ServerInfo): true | ServerIncompatibility {
    return true;
  }
}

function initService(service: unknown): void {
  if (isObject(service) && 'init' in service && typeof service.init === 'function') service.init(app);
}

/** The application object with all its services. */
export type App = Application & Services;

export const app = new Application() as App;
