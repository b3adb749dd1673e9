import { callSafely } from './call-safely';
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
  // The event library stores its listeners by name in `_events`.
  const listeners: Record<string, Listener[] | undefined> = Reflect.get(source, '_events') ?? {};
  const { [name]: own = [], all = [] } = listeners;
  const calls = [
    ...own.map((listener) => ({ listener, args })),
    ...all.map((listener) => ({ listener, args: [name, ...args] })),
  ];
  for (const { listener, args } of calls) {
    const call = () => listener.callback.apply(listener.ctx, args);
    if (owner && listener.context === owner) call();
    else callSafely(`A listener of "${name}"`, call);
  }
}
