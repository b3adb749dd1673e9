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

/** The phone's names for the states of a call. */
export const CallState = { IDLE: 'IDLE', DIALING: 'DIALING', CONNECTED: 'CONNECTED' } as const;

/** A call as the phone reports it. */
export interface ReportedCall {
  id?: string;
  state: string;
}

const CALL_LOG = { store: 'settings', name: 'callLog' } as const;

/** Calls from these modules aren't calls to customers, so they aren't logged. */
const MODULES_WITHOUT_LOG = ['Employees', 'Calls'];

/** The values that a report adds to the stored call, by state. Other states are ignored. */
const REPORTS: Record<string, (call: ReportedCall) => Partial<CallRecord>> = {
  [CallState.DIALING]: ({ id, state }) => ({ id, state, direction: 'Outbound', ...startNow() }),
  [CallState.CONNECTED]: ({ state }) => ({ state }),
  [CallState.IDLE]: ({ id, state }) => ({ id, state, endedOn: Date.now() }),
};

/** Follows calls made from the app, and offers to log each one when it is over. */
export class Telephony {
  readonly _callModule = 'Calls';
  #waiting?: AbortController;
  /** The user has left the app since the last call was started. */
  #hasLeft = false;

  callPhone(number: string, origin: CallOrigin = {}): void {
    this.#hasLeft = false;
    // Only phones report the start of the call later, so set it here for other devices.
    this.setCallLog({ phone: number, ...origin, ...(!app.platform.phone && startNow()) });
    if (!app.isNative) this.bindCallEnd();
    app.deviceServices._callPhone(number);
  }

  /** Handles a report from the phone. Only the first call counts. An empty report means that the last call is over. */
  callStateChanged([report]: ReportedCall[]): void {
    const call = this.getCallLog();
    const change = report ? REPORTS[report.state]?.(report) : { endedOn: Date.now() };
    if (!call || !change) return;
    this.setCallLog({ ...call, ...change });
    if (change.endedOn) this.onAppResume();
  }

  /** In a browser, the call counts as over when the user returns to the page. */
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

  // The stored call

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

  // Logging the call

  onAppPause(): void {
    this.#hasLeft = true;
  }

  /** Offers once to log a call that is over. */
  onAppResume(): void {
    const call = this.getCallLog();
    if (!app.isSynced || !call) return;
    // The user may return during a call. Android phones report its end, so wait for that.
    const { android, phone } = app.platform;
    if (app.isNative && android && phone && call.state !== CallState.IDLE) return;
    // The phone's list of numbers can be a screen of its own, from which the app returns after the call was started.
    if (app.isNative && !call.endedOn && !this.#hasLeft) return;
    // Don't ask again, whatever the user answers.
    this.clearCallLog();
    if (call.started && this._canLogCall(call)) this.#offer({ endedOn: Date.now(), ...call });
  }

  /** Some users take notes during the call. */
  async #offer(call: CallRecord): Promise<void> {
    await app.interruptions.untilFree();
    if (!app.api.isAuthenticated()) return;
    if (await app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_LOG_CALL_CONFIRM'))) this.logCall(call);
  }

  _canLogCall({ parentModule = '', parentModelId }: CallRecord): boolean {
    const isOwnNumber = parentModule === 'Users' && parentModelId === app.user.get('id');
    const canCreate =
      app.metadata.getModule(this._callModule) && app.acl.hasAccess('create', this._callModule);
    return Boolean(canCreate) && !isOwnNumber && !MODULES_WITHOUT_LOG.includes(parentModule);
  }

  /** Opens the form for a new call, filled with the details of this one. */
  logCall(call: CallRecord): void {
    app.controller.openFromOutside(buildCallRoute(call));
  }
}

function startNow(): Partial<CallRecord> {
  return { started: true, startedOn: Date.now() };
}
