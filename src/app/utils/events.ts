import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import { capitalize } from '../../framework/utils';

/** An event of the page, the page library's or the browser's own. */
type AnyEvent = { type: string };

type Handler = (event: AnyEvent, ...extra: unknown[]) => unknown;

/** A view's event map: handlers, or names of the view's methods. */
type EventMap<Entry> = Record<string, Entry>;

/** The method that handles a component's action: "edit:view:save" is handled by "onEditViewSave". */
export function buildActionHandlerName(name: string): string {
  return `on${name.split(':').map(capitalize).join('')}`;
}

/**
 * A copy of an event map in which every handler whose key starts with the prefix passes its result through the
 * interceptor.
 */
export function injectEventInterceptor<Entry>(
  events: EventMap<Entry>,
  prefix: string,
  context: object,
  interceptor: (event: AnyEvent, result: unknown) => unknown,
): EventMap<Entry | Handler> {
  return mapValues(events, (entry, key) => {
    const handler = typeof entry === 'string' ? Reflect.get(context, entry) : entry;
    if (!key.startsWith(prefix) || typeof handler !== 'function') return entry;
    return (event: AnyEvent, ...extra: unknown[]) =>
      interceptor(event, handler.call(context, event, ...extra));
  });
}

/** Lets the device vibrate as the configuration has it for the event, and hands on the value. */
export function vibrateOnTap<Value>(event: AnyEvent, value: Value): Value {
  const duration = app.config.ui.vibrateOn[event.type];
  if (duration) app.deviceServices.vibrate(duration);
  return value;
}

type AnyClass = abstract new (...args: never[]) => unknown;

/** Whether the second class is derived from the first. */
export function isComponentChildOf(ancestor: AnyClass, descendant: AnyClass): boolean {
  return descendant.prototype instanceof ancestor;
}
