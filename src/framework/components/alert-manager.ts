import $ from 'jquery';
import { castArray } from 'lodash-es';
import { app } from '../app';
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
  /** Leads on, below the messages. */
  link?: { text: string; href: string };
  /** The alert closes by itself after a while. */
  autoClose?: boolean;
  /** Milliseconds until then. */
  autoCloseDelay?: number;
  onAutoClose?: (key: string) => void;
  /** Address of the screen that the alert belongs to: it isn't shown on another one. */
  pageHash?: string;
  /** While the app can work without a connection, an alert with this mark is shown once: see `showAgain`. */
  uid?: string;
  /** Shows it again all the same. */
  forceAlert?: boolean;
  /** Options of the request that the alert is about. */
  requestOptions?: { params?: { skipOfflineRead?: unknown } };
  /** Replaces an alert of the same key; otherwise the first one keeps its texts. */
  forceUpdate?: boolean;
  /** The alert stays when all alerts are dismissed. */
  preventDismissAll?: boolean;
  [member: string]: unknown;
}

/** Shows short messages at the top of the screen, each under a key. */
export class AlertManager {
  /** True while a confirmation is on show: it lets no other alert through. */
  preventAnyAlert = false;
  $alerts: JQuery = $();
  readonly #alerts = new Map<string, AlertView>();
  readonly #shownUids = new Set<string>();

  /** Finds the alerts' place on the page, and takes over the alerts that the page came with. */
  init(): void {
    this.$alerts = $('#alerts');
    for (const [index, el] of this.$alerts.find('.alert-wrapper').get().entries()) {
      this._create(`init-${index}`, { el });
    }
  }

  /** Shows an alert; gives nothing when it isn't to be shown here and now. */
  show(key: string, options: AlertOptions = {}): AlertView | null {
    if (this.#isOfOtherScreen(options) || this.#isRepeated(options)) return null;
    if (options.forceUpdate && this.get(key)) this.dismiss(key);
    if (!this.$alerts.length || this.preventAnyAlert) return null;
    const { level = 'info', messages = [] } = options;
    if (level === 'confirmation') this.#clearForConfirmation();
    const alert = this.get(key) ?? this._create(key, { ...options, level, messages: castArray(messages) });
    alert.level = level;
    if (options.autoClose) this._setAutoCloseTimer(alert, options.onAutoClose, options.autoCloseDelay);
    alert.render();
    return alert;
  }

  #isOfOtherScreen({ pageHash }: AlertOptions): boolean {
    return pageHash !== undefined && toRoute(pageHash) !== toRoute(location.hash);
  }

  #isRepeated({ uid, forceAlert, requestOptions }: AlertOptions): boolean {
    if (!uid || !app.offlineEnabled) return false;
    const wasShown = this.#shownUids.has(uid);
    this.#shownUids.add(uid);
    return wasShown && !forceAlert && !requestOptions?.params?.skipOfflineRead;
  }

  /** An alert with this mark is shown once more: what it tells has ended, and can begin again. */
  showAgain(uid: string): void {
    this.#shownUids.delete(uid);
  }

  #clearForConfirmation(): void {
    this.dismissAll();
    this.preventAnyAlert = true;
  }

  _create(key: string, options: AlertOptions): AlertView {
    const AlertClass = app.componentRegistry.getViewClass('alert') ?? app.view.AlertView;
    const alert = new AlertClass(options).init();
    alert.key = key;
    this.#alerts.set(key, alert);
    this.$alerts.prepend(alert.el);
    return alert;
  }

  _setAutoCloseTimer(
    alert: AlertView,
    onAutoClose?: (key: string) => void,
    delay = app.config.ui.alertAutoCloseDelay,
  ): void {
    clearTimeout(alert.timerId);
    alert.timerId = setTimeout(() => {
      onAutoClose?.(alert.key);
      this.dismiss(alert.key);
    }, delay);
  }

  /** Takes an alert away. Also lets alerts through again that a confirmation held back. */
  dismiss(key: string): void {
    this.preventAnyAlert = false;
    this.get(key)?.dispose();
    this.#alerts.delete(key);
  }

  /** Dismisses every alert, or every alert of one level. */
  dismissAll(level?: AlertLevel): void {
    for (const alert of this.#alerts.values()) {
      const isMeant = !level || alert.level === level;
      if (isMeant && !alert.options.preventDismissAll) this.dismiss(alert.key);
    }
  }

  /** Dismisses the alerts that report how something ended: the successes and the errors. */
  dismissAlerts(): void {
    this.dismissAll('success');
    this.dismissAll('error');
  }

  get(key: string): AlertView | undefined {
    return this.#alerts.get(key);
  }

  getAll(): ReadonlyMap<string, AlertView> {
    return this.#alerts;
  }
}

function toRoute(address: string): string {
  return address.replace(/^#/, '');
}
