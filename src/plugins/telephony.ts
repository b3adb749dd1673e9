import { app } from '../framework/app';
import type { CallOrigin } from './call-origin';
import { buildCallRoute, type CallRecord } from './call-route';

declare module '../framework/app' {
  interface Services {
    telephony: Telephony;
  }
}

declare module '../app/stores/settings-store' {
  interface GeneralSettings {
    callLog?: CallRecord;
  }
}

/** How a call is doing, in the phone's words. */
export const CallState = { IDLE: 'IDLE', DIALING: 'DIALING', CONNECTED: 'CONNECTED' } as const;

/** A call as the phone reports it. */
export interface ReportedCall {
  id?: string;
  state: string;
}

const CALL_LOG = { store: 'settings', name: 'callLog' } as const;

/** Nobody who is called from there is a customer. */
const MODULES_WITHOUT_LOG = ['Employees', 'Calls'];

/** What a report adds to the record of the call, by state; others are of no interest. */
const REPORTS: Record<string, (call: ReportedCall) => Partial<CallRecord>> = {
  [CallState.DIALING]: ({ id, state }) => ({ id, state, direction: 'Outbound', ...startNow() }),
  [CallState.CONNECTED]: ({ state }) => ({ state }),
  [CallState.IDLE]: ({ id, state }) => ({ id, state, endedOn: Date.now() }),
};

/** Follows the calls that are made from the app, and offers to log each of them when it is over. */
export class Telephony {
  readonly _callModule = 'Calls';
  #waiting?: AbortController;

  callPhone(number: string, origin: CallOrigin = {}): void {
    // Only a phone tells later how the call is doing.
    this.setCallLog({ phone: number, ...origin, ...(!app.platform.phone && startNow()) });
    if (!app.isNative) this.bindCallEnd();
    app.deviceServices._callPhone(number);
  }

  /** Takes a report of the phone; only the first call counts. Without any call the last one is over. */
  callStateChanged([report]: ReportedCall[]): void {
    const call = this.getCallLog();
    const change = report ? REPORTS[report.state]?.(report) : { endedOn: Date.now() };
    if (!call || !change) return;
    this.setCallLog({ ...call, ...change });
    if (change.endedOn) this.onAppResume();
  }

  /** In a browser the call is over when the user is back at the page. */
  bindCallEnd(): void {
    const { android, ios } = app.platform;
    this.callStateChanged([{ state: CallState.DIALING }]);
    this.#waiting?.abort();
    const waiting = new AbortController();
    this.#waiting = waiting;
    const onReturn = () => {
      if (!this._pageIsVisible()) return;
      waiting.abort();
      this.onAppResume();
    };
    if (android) document.addEventListener('visibilitychange', onReturn, waiting);
    else if (ios) window.addEventListener('pageshow', onReturn, waiting);
  }

  _pageIsVisible(): boolean {
    return !document.hidden;
  }

  // The record of the call

  getCallLog(): CallRecord | undefined {
    return app.settingsStore.getSetting(CALL_LOG);
  }

  setCallLog(call?: CallRecord): void {
    if (call) app.settingsStore.setSetting({ ...CALL_LOG, value: call });
    else app.settingsStore.removeSetting(CALL_LOG);
  }

  clearCallLog(): void {
    this.setCallLog();
  }

  // Logging it

  onAppPause(): void {}

  /** Offers to log a call that is over, once. */
  onAppResume(): void {
    const call = this.getCallLog();
    if (!app.isSynced || !call) return;
    // An Android phone reports the end of the call, which may still go on.
    const { android, phone } = app.platform;
    if (app.isNative && android && phone && call.state !== CallState.IDLE) return;
    // Whatever the answer will be, nobody asks again.
    this.clearCallLog();
    if (call.started && this._canLogCall(call)) this.#offer({ endedOn: Date.now(), ...call });
  }

  async #offer(call: CallRecord): Promise<void> {
    if (await app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_LOG_CALL_CONFIRM'))) this.logCall(call);
  }

  _canLogCall({ parentModule = '', parentModelId }: CallRecord): boolean {
    const isOwnNumber = parentModule === 'Users' && parentModelId === app.user.get('id');
    const canCreate =
      app.metadata.getModule(this._callModule) && app.acl.hasAccess('create', this._callModule);
    return Boolean(canCreate) && !isOwnNumber && !MODULES_WITHOUT_LOG.includes(parentModule);
  }

  /** Opens the form for a new call with what is known of this one. */
  logCall(call: CallRecord): void {
    app.controller.navigate(buildCallRoute(call));
  }
}

function startNow(): Partial<CallRecord> {
  return { started: true, startedOn: Date.now() };
}
