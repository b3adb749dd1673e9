import type { CallOrigin } from './call-origin';

/** How a call is doing, in the phone's words. */
export const CallState = { IDLE: 'IDLE', DIALING: 'DIALING', CONNECTED: 'CONNECTED' } as const;

/** What the app knows of the call that was started last. Times are milliseconds. */
export interface CallRecord extends CallOrigin {
  phone: string;
  id?: string;
  state?: string;
  direction?: string;
  started?: boolean;
  startedOn?: number;
  endedOn?: number;
}

/** A call as the phone reports it. */
export interface ReportedCall {
  id?: string;
  state: string;
}

/** Follows the calls that are made from the app, and offers to log each of them when it is over. */
export class Telephony {
  callPhone(_number: string, _origin: CallOrigin = {}): void {}
  callStateChanged(_calls: ReportedCall[]): void {}
  getCallLog(): CallRecord | undefined {
    return undefined;
  }
  setCallLog(_call?: CallRecord): void {}
  clearCallLog(): void {}
  onAppResume(): void {}
  logCall(_call: CallRecord): void {}
}
