import { Emitter } from './emitter';

type BeforeHandler = (data?: unknown) => unknown;

/** An emitter with before-events: a handler can cancel the event by returning false. */
export class VetoEmitter extends Emitter {
  #beforeHandlers?: Map<string, { handler: BeforeHandler; context: unknown }[]>;

  /** Registers a handler that runs before the event and can cancel it. */
  before(name: string, handler: BeforeHandler, context: unknown = this): this {
    this.#beforeHandlers ??= new Map();
    const handlers = this.#beforeHandlers.get(name) ?? [];
    this.#beforeHandlers.set(name, [...handlers, { handler, context }]);
    return this;
  }

  /** Runs all handlers of the before-event. Returns false if one of them cancels the event. */
  triggerBefore(name: string, data?: unknown): boolean {
    const handlers = this.#beforeHandlers?.get(name) ?? [];
    return handlers.every(({ handler, context }) => handler.call(context, data) !== false);
  }

  offBefore(): void {
    this.#beforeHandlers = undefined;
  }
}
