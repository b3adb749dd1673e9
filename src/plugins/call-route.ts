import type { CallOrigin } from './call-origin';

/** What the app knows of the call that was started last. Times are milliseconds. */
export interface CallRecord extends CallOrigin {
  phone: string;
  /** The phone's own id of the call. */
  id?: string;
  state?: string;
  direction?: string;
  started?: boolean;
  startedOn?: number;
  endedOn?: number;
}

/** The address at which a call that took place is logged. The route knows what a missing value is written as. */
export function buildCallRoute(call: CallRecord): string {
  const { startedOn = 0, endedOn = startedOn, parentModelName } = call;
  const { hours, minutes } = getDuration((endedOn - startedOn) / 1000);
  // Only a record that has calls of its own can take this one.
  const { parentModule, parentModelId, link }: CallOrigin = call.link ? call : {};
  const values = {
    direction: call.direction,
    start_date: new Date(startedOn).toISOString(),
    duration_hours: hours,
    duration_minutes: minutes,
    status: 'Held',
    log_call: true,
    parent_id: parentModelId,
    // A record can lose its name, and the address has no place for an empty one.
    parent_name: parentModelName ? encodeURIComponent(parentModelName) : undefined,
    parent_type: parentModule,
    link,
  };
  return `createCall?${Object.entries(values).flat().map(String).join('/')}`;
}

/** A call counts as one minute at least, and a full hour as 60 minutes. */
function getDuration(seconds: number): { hours: number; minutes: number } {
  const minutes = Math.max(1, seconds / 60);
  return minutes > 60 ? { hours: Math.floor(minutes / 60), minutes: minutes % 60 } : { hours: 0, minutes };
}
