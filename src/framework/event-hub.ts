import { type RequestEvent, requestEvents } from './api/request-events';
import { type App, type AppSyncOptions, app } from './app';
import { callListeners } from './call-listeners';
import { Emitter } from './emitter';

/**
 * The app-wide events with their arguments. A module that sends an event declares it here through declaration merging,
 * so that the compiler checks all senders and listeners.
 */
export interface AppEvents {
  'app:init': [app: App];
  'app:start': [app: App];
  'app:sync': [];
  'app:sync:complete': [];
  /** `options` are those of the failed sync, so that it can be repeated. */
  'app:sync:error': [error: unknown, options?: AppSyncOptions];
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

interface RegisterOptions {
  deprecated?: boolean;
  message?: string;
}

/** The event bus through which the subsystems notify each other. */
export class EventHub extends Emitter {
  // Typed versions of the emitter's methods: a misspelled event or wrong argument doesn't compile.
  declare once: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;

  /** The context of the app's own listeners, without which it can't go on. */
  owner?: object;
  /** Warnings for listeners to deprecated events. */
  readonly #warnings = new Map<string, string>();

  override on = <Name extends keyof AppEvents>(
    name: Name,
    handler: Handler<Name>,
    context?: unknown,
  ): this => {
    const warning = this.#warnings.get(name);
    if (warning) {
      app.logger.warn(context ? `${warning}\n${context} should not listen to it anymore.` : warning);
    }
    Reflect.apply(Emitter.prototype.on, this, [name, handler, context]);
    return this;
  };

  override trigger<Name extends keyof AppEvents>(name: Name, ...args: AppEvents[Name]): this {
    callListeners(this, this.owner, name, args);
    return this;
  }

  /** Forwards an event of another emitter to the listeners here, and marks it as deprecated if asked to. */
  register(
    name: keyof AppEvents,
    source: Emitter,
    { deprecated, message = `The global event \`${name}\` is deprecated.` }: RegisterOptions = {},
  ): void {
    if (deprecated) this.#warnings.set(name, message);
    this.listenTo(source, name, (...args) => Reflect.apply(this.trigger, this, [name, ...args]));
  }

  /** Forwards the request events of the document. */
  registerAjaxEvents(): void {
    for (const name of ['ajaxStart', 'ajaxStop', 'ajaxSuccess', 'ajaxError']) {
      requestEvents.addEventListener(name, this.#passOn);
    }
  }

  #passOn = (event: Event): void => {
    Reflect.apply(this.trigger, this, [event.type, event]);
  };

  // For extensions

  /** Stops forwarding one event of the source, or all of them. */
  unregister(source: Emitter, name?: keyof AppEvents): void {
    this.stopListening(source, name);
  }
}
