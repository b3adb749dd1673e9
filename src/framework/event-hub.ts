import { type RequestEvent, requestEvents } from './api/request-events';
import type { App } from './app';
import { Emitter } from './emitter';

/**
 * The events of the whole app by name, with their arguments. A module that sends an event declares it here
 * through declaration merging, so that the compiler finds every sender and receiver.
 */
export interface AppEvents {
  'app:init': [app: App];
  'app:start': [app: App];
  'app:sync': [];
  'app:sync:complete': [];
  'app:sync:error': [error: unknown];
  'app:sync:public:error': [error: unknown];
  'app:login': [];
  'app:login:success': [answer: unknown, userName?: string];
  'app:logout': [clear?: boolean | string | number];
  'app:locale:change': [];
  'lang:direction:change': [];
  ajaxStart: [event: Event];
  ajaxStop: [event: Event];
  ajaxSuccess: [event: RequestEvent];
  ajaxError: [event: RequestEvent];
}

type Handler<Name extends keyof AppEvents> = (...args: AppEvents[Name]) => void;

/** The one place where subsystems tell each other what happened. */
export class EventHub extends Emitter {
  // Typed views on the emitter's own methods: a misspelt event or argument is a compile error.
  declare on: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;
  declare once: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;
  declare trigger: <Name extends keyof AppEvents>(name: Name, ...args: AppEvents[Name]) => this;

  /** Passes an event of another emitter on to everyone who listens here. */
  register(name: keyof AppEvents, source: Emitter): void {
    this.listenTo(source, name, (...args) => Emitter.prototype.trigger.call(this, name, ...args));
  }

  /** Ends that for one event of the source, or for all of them. */
  unregister(source: Emitter, name?: keyof AppEvents): void {
    this.stopListening(source, name);
  }

  /** Passes on what the document hears of requests. */
  registerAjaxEvents(): void {
    for (const name of ['ajaxStart', 'ajaxStop', 'ajaxSuccess', 'ajaxError']) {
      requestEvents.addEventListener(name, this.#passOn);
    }
  }

  #passOn = (event: Event): void => {
    Emitter.prototype.trigger.call(this, event.type, event);
  };
}
