import type { SyncSettings } from '../../framework/records/sync-options';

declare module '../../framework/app' {
  interface Services {
    syncAlertManager: SyncAlertManager;
  }
}

/** What the alerts need to know of the record or collection that is loaded or saved. */
export interface SyncAlertTarget {
  /** The device can't answer its reads. */
  offlineReadDisabled?: boolean;
  /** Texts of its own in place of the common ones, by state and method. */
  syncLabels?: { inProgress?: Record<string, string>; finished?: Record<string, string> };
}

/** Options of the request as they matter to the alerts. */
export interface SyncAlertOptions extends SyncSettings {
  requestFinished?: boolean;
  /** Text in place of the common one; null for none. */
  message?: string | null;
  hasCustomSuccessAlert?: boolean;
  backgroundSync?: boolean;
  backgroundFetch?: boolean;
}

type SyncAlertArguments = [method: string, target?: SyncAlertTarget, options?: SyncAlertOptions];

/** Tells the user that something is being loaded, saved or deleted, and covers the app meanwhile. */
export class SyncAlertManager {
  init(): void {}

  onSyncStart(..._request: SyncAlertArguments): void {}

  onSyncSuccess(..._request: SyncAlertArguments): void {}

  onSyncError(_method: string): void {}

  /** Shows how a request stands: running, or finished. */
  showSyncAlert(..._request: SyncAlertArguments): void {}

  hideSyncAlert(): void {}

  /** Changes the text of the alert on show. */
  updateCurrent(..._request: SyncAlertArguments): void {}

  showOverlay(): void {}

  hideOverlay(): void {}

  /** Shows one alert for a batch of requests, until `resume`. */
  pause(..._request: SyncAlertArguments): void {}

  resume(_method: string, _target?: SyncAlertTarget, _failure?: unknown, _options?: SyncAlertOptions): void {}
}
