import { type RequestEvent, requestEvents } from './api/request-events';
import { type App, app } from './app';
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

interface RegisterOptions {
  deprecated?: boolean;
  message?: string;
}

/** The one place where subsystems tell each other what happened. */
export class EventHub extends Emitter {
  // Typed views on the emitter's own methods: a misspelt event or argument is a compile error.
  declare once: <Name extends keyof AppEvents>(name: Name, handler: Handler<Name>, context?: unknown) => this;
  declare trigger: <Name extends keyof AppEvents>(name: Name, ...args: AppEvents[Name]) => this;

  /** What to tell those who still listen to an event that goes out of use. */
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

  /** Passes an event of another emitter on to everyone who listens here; says so when it goes out of use. */
  register(
    name: keyof AppEvents,
    source: Emitter,
    { deprecated, message = `The global event \`${name}\` is deprecated.` }: RegisterOptions = {},
  ): void {
    if (deprecated) this.#warnings.set(name, message);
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
