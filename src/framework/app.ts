import { VetoEmitter } from './before-events';
import type { EventHub } from './event-hub';

/** Every service of the app by name. The module that owns a service declares it here by merging. */
export interface Services {
  events: EventHub;
}

/** Every setting of the app. The built-in configuration declares its members here by merging. */
export interface AppConfig {
  appId: string;
}

export class Application extends VetoEmitter {}

/** The application object with all its services. */
export type App = Application & Services;

export const app = new Application() as App;
