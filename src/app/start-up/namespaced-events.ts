import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/**
 * Also calls those who listen under "app:sync.something" when "app:sync" fires. They can leave the hub by that
 * name without touching anybody else.
 */
export function callNamespacedListeners(name: string, ...args: unknown[]): void {
  for (const listenedName of getListenedNames()) {
    if (listenedName.indexOf('.') === name.length && listenedName.startsWith(name))
      Reflect.apply(app.events.trigger, app.events, [listenedName, ...args]);
  }
}

/** The event library keeps its listeners by name there. */
function getListenedNames(): string[] {
  return Object.keys(membersOf(Reflect.get(app.events, '_events')));
}
