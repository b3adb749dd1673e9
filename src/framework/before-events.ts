import { Emitter } from './emitter';

type BeforeHandler = (data?: unknown) => unknown;

/** An emitter whose before-events let a handler veto what is about to happen, by returning false. */
export class VetoEmitter extends Emitter {
  #beforeHandlers?: Map<string, { handler: BeforeHandler; context: unknown }[]>;

  /** Registers a handler that is asked before the event takes place. */
  before(name: string, handler: BeforeHandler, context: unknown = this): this {
    this.#beforeHandlers ??= new Map();
    const handlers = this.#beforeHandlers.get(name) ?? [];
    this.#beforeHandlers.set(name, [...handlers, { handler, context }]);
    return this;
  }

  /** Asks every handler of the before-event; false when one of them objects. */
  triggerBefore(name: string, data?: unknown): boolean {
    const handlers = this.#beforeHandlers?.get(name) ?? [];
    return handlers.every(({ handler, context }) => handler.call(context, data) !== false);
  }

  offBefore(): void {
    this.#beforeHandlers = undefined;
  }
}
