import { Events } from 'backbone';

/** Anything that sends and hears events: `on`, `once`, `off`, `trigger`, `listenTo`, `stopListening`. */
export interface Emitter extends Events {}

// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the members come from the event library's mixin below
export class Emitter {}

Object.assign(Emitter.prototype, Events);

/** Ends all that a listener hears of a source, however that was bound. */
export function endListening(source: Emitter, listener: object): void {
  // Without a name the library would copy the handlers of every event, which adds up when a screen ends.
  const handlers: Record<string, { context?: unknown }[]> = Reflect.get(source, '_events') ?? {};
  const isOwn = ({ context }: { context?: unknown }) => context === listener;
  for (const name in handlers) if (handlers[name]?.some(isOwn)) source.off(name, undefined, listener);
}
