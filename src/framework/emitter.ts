import { Events } from 'backbone';

/** Anything that sends and hears events: `on`, `once`, `off`, `trigger`, `listenTo`, `stopListening`. */
export interface Emitter extends Events {}

// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the members come from the event library's mixin below
export class Emitter {}

Object.assign(Emitter.prototype, Events);

/** Ends all that a listener hears of a source, however that was bound. */
export function endListening(source: Emitter, listener: object): void {
  // The library would copy the handlers of every event even where there is nothing to end.
  const handlers: Record<string, { context?: unknown }[]> = Object(Reflect.get(source, '_events'));
  const isHeard = Object.values(handlers).some((each) => each.some(({ context }) => context === listener));
  if (isHeard) source.off(undefined, undefined, listener);
}
