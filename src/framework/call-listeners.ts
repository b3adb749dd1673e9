import { callAndGoOn, callSafely } from './call-safely';
import type { Emitter } from './emitter';

interface Listener {
  callback(...args: unknown[]): unknown;
  context?: unknown;
  /** What `this` is for the callback. */
  ctx: unknown;
}

/**
 * Triggers an event that extensions listen to, too. When a listener fails, its error is logged, and the others still
 * run. Only those with the context `owner`, which the app itself relies on, let the event fail.
 */
export function callListeners(
  source: Emitter,
  owner: object | undefined,
  name: string,
  args: unknown[],
): void {
  forEachListener(source, name, args, ({ callback, context, ctx }, values) => {
    const call = () => callback.apply(ctx, values);
    if (owner && context === owner) call();
    else callSafely(`A listener of "${name}"`, call);
  });
}

/**
 * Triggers an event of a record or a list. When a listener fails, the others still run, and the record gets its other
 * values. Most listeners are the app's own screens, so the error is thrown later and reported like any other.
 */
export function callRecordListeners(source: Emitter, name: string, args: unknown[]): void {
  forEachListener(source, name, args, ({ callback, ctx }, values) => {
    callAndGoOn(() => callback.apply(ctx, values));
  });
}

/** Visits the listeners that an event has when it is triggered. */
function forEachListener(
  source: Emitter,
  name: string,
  args: unknown[],
  visit: (listener: Listener, args: unknown[]) => void,
): void {
  // The event library stores its listeners by name in `_events`.
  const listeners: Record<string, Listener[] | undefined> = Reflect.get(source, '_events') ?? {};
  // Like the event library, takes several names, separated by spaces.
  for (const each of name.split(' ')) {
    const { [each]: own = [], all = [] } = listeners;
    const toAll = [...all];
    for (const listener of [...own]) visit(listener, args);
    for (const listener of toAll) visit(listener, [each, ...args]);
  }
}
