import type { AlertView } from './alert-view';

declare module '../app' {
  interface Services {
    alert: AlertManager;
  }
}

export type AlertLevel = 'success' | 'info' | 'warning' | 'error' | 'load' | 'confirmation';

/** What an alert shows and how long. Further members reach the alert itself. */
export interface AlertOptions {
  level?: AlertLevel;
  title?: string;
  messages?: string | string[];
  /** Closes the alert after a while. */
  autoClose?: boolean;
  /** Milliseconds until then. */
  autoCloseDelay?: number;
  onAutoClose?: (key: string) => void;
  /** Address of the screen that the alert belongs to: it isn't shown on another one. */
  pageHash?: string;
  /** Without a connection, an alert with this mark is shown once. */
  uid?: string;
  /** Shows it again all the same. */
  forceAlert?: boolean;
  requestOptions?: { params?: Record<string, unknown> };
  /** Replaces an alert of the same key; otherwise the first one keeps its texts. */
  forceUpdate?: boolean;
  /** The alert stays when all alerts are dismissed. */
  preventDismissAll?: boolean;
  [member: string]: unknown;
}

export interface DismissOptions {
  /** False takes the alert away at once. */
  animate?: boolean;
}

/** Shows short messages at the top of the screen, each under a key. */
export declare class AlertManager {
  init(): void;
  /** The alert, or nothing when it isn't to be shown here and now. */
  show(key: string, options?: AlertOptions): AlertView | null;
  dismiss(key: string, options?: DismissOptions): void;
  /** Dismisses every alert, or every alert of one level. */
  dismissAll(level?: AlertLevel, options?: DismissOptions): void;
  /** Dismisses what reports the end of something: successes and errors. */
  dismissAlerts(): void;
  get(key: string): AlertView | undefined;
  getAll(): Map<string, AlertView>;
}
