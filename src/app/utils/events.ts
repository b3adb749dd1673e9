import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';
import { capitalize } from '../../framework/utils';

/** An event from the page library or the browser. */
type AnyEvent = { type: string };

type Handler = (event: AnyEvent, ...extra: unknown[]) => unknown;

/** A view's event map: event to handler, or to the name of a method. */
type EventMap<Entry> = Record<string, Entry>;

/** Returns the name of the method that handles an action. "edit:view:save" is handled by "onEditViewSave". */
export function buildActionHandlerName(name: string): string {
  return `on${name.split(':').map(capitalize).join('')}`;
}

/** Copies an event map. Handlers whose key starts with the prefix pass their result through the interceptor. */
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

/** Vibrates if the configuration says so for the event, and returns the value unchanged. */
export function vibrateOnTap<Value>(event: AnyEvent, value: Value): Value {
  const duration = app.config.ui.vibrateOn[event.type];
  if (duration) app.deviceServices.vibrate(duration);
  return value;
}

type AnyClass = abstract new (...args: never[]) => unknown;

/** Returns whether the second class extends the first. */
export function isComponentChildOf(ancestor: AnyClass, descendant: AnyClass): boolean {
  return descendant.prototype instanceof ancestor;
}
