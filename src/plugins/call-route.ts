import type { CallOrigin } from './call-origin';

/** The last call that was started in the app. Times are in milliseconds. */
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

/** The route of the form that logs a call. The route itself defines how missing values are written. */
export function buildCallRoute(call: CallRecord): string {
  const { startedOn = 0, endedOn = startedOn, parentModelName } = call;
  const { hours, minutes } = getDuration((endedOn - startedOn) / 1000);
  // Only a record with a link to calls can be the parent of this one.
  const { parentModule, parentModelId, link }: CallOrigin = call.link ? call : {};
  const values = {
    direction: call.direction,
    start_date: new Date(startedOn).toISOString(),
    duration_hours: hours,
    duration_minutes: minutes,
    status: 'Held',
    log_call: true,
    parent_id: parentModelId,
    // The record may have no name, and the route can't contain an empty part.
    parent_name: parentModelName ? encodeURIComponent(parentModelName) : undefined,
    parent_type: parentModule,
    link,
  };
  return `createCall?${Object.entries(values).flat().map(String).join('/')}`;
}

/** A call counts as at least one minute. Full hours are written as 60 minutes. */
function getDuration(seconds: number): { hours: number; minutes: number } {
  const minutes = Math.max(1, seconds / 60);
  return minutes > 60 ? { hours: Math.floor(minutes / 60), minutes: minutes % 60 } : { hours: 0, minutes };
}
