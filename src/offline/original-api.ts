import { isFunction, mapValues, once } from 'lodash-es';
import type { RequestHandle } from '../framework/api/record-requests';
import { app } from '../framework/app';
import { OfflineError } from './storage/offline-error';

/** Where the callbacks are among the arguments of a request. For all others, they are the fourth. */
const CALLBACKS_AT: Record<string, number> = { search: 1, ping: 1, records: 4, relationships: 4 };

/**
 * For extensions: sends a request to the server directly, without the records on the device. "read" is any request, with
 * the arguments of `app.api.call`. Without offline mode, nothing is sent. Then, and if offline mode ends before the answer
 * comes, the request fails with `OfflineDisabledError`.
 */
export function callOriginalApi(method: string, args: unknown[]): RequestHandle | undefined {
  const place = CALLBACKS_AT[method] ?? 3;
  const callbacks = Object(args[place]) as Record<string, unknown>; // checked before each call
  const refuse = once(() => {
    if (isFunction(callbacks.error)) callbacks.error(OfflineError.OfflineDisabledError);
  });
  if (!app.offlineEnabled) {
    refuse();
    return undefined;
  }
  const guarded = mapValues(callbacks, (callback) =>
    isFunction(callback)
      ? (...answer: unknown[]) => (app.offlineEnabled ? callback(...answer) : refuse())
      : callback,
  );
  const { api } = app;
  const target = method in api.serverRequests ? api.serverRequests : api;
  const request = Reflect.get(target, method === 'read' ? 'call' : method);
  return Reflect.apply(request, target, Object.assign([...args], { [place]: guarded }));
}
