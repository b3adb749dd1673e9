import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/**
 * When "app:sync" fires, also calls the listeners for "app:sync.something". These can be removed by that name without
 * affecting other listeners.
 */
export function callNamespacedListeners(name: string, ...args: unknown[]): void {
  for (const listenedName of getListenedNames()) {
    if (listenedName.indexOf('.') === name.length && listenedName.startsWith(name))
      Reflect.apply(app.events.trigger, app.events, [listenedName, ...args]);
  }
}

/** The event library stores its listeners by name in `_events`. */
function getListenedNames(): string[] {
  return Object.keys(membersOf(Reflect.get(app.events, '_events')));
}
