import { Events } from 'backbone';

/** Sends and receives events: `on`, `once`, `off`, `trigger`, `listenTo`, `stopListening`. */
export interface Emitter extends Events {}

// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the members come from the event library's mixin below
export class Emitter {}

Object.assign(Emitter.prototype, Events);

/** Removes all handlers of a listener from a source, whichever way they were added. */
export function endListening(source: Emitter, listener: object): void {
  // Remove them by event name: without one, the event library copies the handlers of all events, which is slow when a
  // screen closes.
  const handlers: Record<string, { context?: unknown }[]> = Reflect.get(source, '_events') ?? {};
  const isOwn = ({ context }: { context?: unknown }) => context === listener;
  for (const name in handlers) if (handlers[name]?.some(isOwn)) source.off(name, undefined, listener);
}
