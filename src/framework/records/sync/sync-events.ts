import type { HttpError } from '../../api/http-error';
import type { RequestHandle, RequestMethod } from '../../api/record-requests';
import { app } from '../../app';
import type { AbortedRequest, SyncOptions } from '../sync-options';
import type { SyncTarget } from './query-parameters';

type SyncEvent<Detail extends unknown[] = []> = [
  method: RequestMethod,
  target: SyncTarget,
  options: SyncOptions,
  ...detail: Detail,
];

/** The events for the stages of a load or save. */
interface SyncEvents {
  'data:sync:start': SyncEvent;
  'data:sync:success': SyncEvent<[request: RequestHandle]>;
  'data:sync:error': SyncEvent<[error: HttpError]>;
  'data:sync:complete': SyncEvent<[request: RequestHandle]>;
  'data:sync:abort': SyncEvent<[request: AbortedRequest]>;
}

export const SYNC_EVENTS = [
  'data:sync:start',
  'data:sync:success',
  'data:sync:error',
  'data:sync:complete',
  'data:sync:abort',
] as const satisfies (keyof SyncEvents)[];

declare module '../../event-hub' {
  interface AppEvents extends SyncEvents {}
}

/**
 * Fires the app-wide event, then the event of the record or collection. On success there is only the first one, because
 * the data itself changes.
 */
export function announceSync<Name extends keyof SyncEvents>(name: Name, ...details: SyncEvents[Name]): void {
  const [method, target, ...rest] = details;
  app.data.trigger(name, ...details);
  if (name !== 'data:sync:success') target.trigger(name, method, ...rest);
}
