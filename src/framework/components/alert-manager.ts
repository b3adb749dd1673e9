import $ from 'jquery';
import { castArray, isEqual } from 'lodash-es';
import { app } from '../app';
import type { AlertView } from './alert-view';

declare module '../app' {
  interface Services {
    alert: AlertManager;
  }
}

export type AlertLevel = 'success' | 'info' | 'warning' | 'error' | 'load' | 'confirmation';

/** What an alert shows, and for how long. The alert component gets all other options too. */
export interface AlertOptions {
  level?: AlertLevel;
  title?: string;
  messages?: string | string[];
  /** Lines below the messages. If there are many, the user scrolls them. */
  list?: string[];
  /** The user can copy the lines of the list. Only the button closes the alert, and not a tap on a text. */
  isForCopying?: boolean;
  /** A link below the messages. */
  link?: { text: string; href: string };
  /** The alert closes by itself after a while. */
  autoClose?: boolean;
  /** Milliseconds until the alert closes. */
  autoCloseDelay?: number;
  onAutoClose?: (key: string) => void;
  /** The user has closed the alert. */
  onClosed?: () => void;
  /** Milliseconds for which opening other screens doesn't close the alert. */
  readingTime?: number;
  /** Address of the screen that the alert belongs to. It isn't shown on other screens. */
  pageHash?: string;
  /** In offline mode, alerts with the same uid are only shown once, until `showAgain` is called. */
  uid?: string;
  /** Shows the alert even if it was shown before. */
  forceAlert?: boolean;
  /** Options of the request that caused the alert. */
  requestOptions?: { params?: { skipOfflineRead?: unknown } };
  /** Replaces an existing alert with the same key, even if its messages are the same. */
  forceUpdate?: boolean;
  /** Keeps the alert when all alerts are dismissed. */
  preventDismissAll?: boolean;
  [member: string]: unknown;
}

/** Shows short messages at the top of the screen. Each has a key. */
export class AlertManager {
  /** True while a confirmation is open. It blocks all other alerts. */
  preventAnyAlert = false;
  $alerts: JQuery = $();
  readonly #alerts = new Map<string, AlertView>();
  readonly #shownUids = new Set<string>();

  /** Finds the container of the alerts on the page, and the alerts that the page already contains. */
  init(): void {
    const $own = $(document)
      .find(app.config.alertsEl ?? '')
      .first();
    this.$alerts = $own.length ? $own : $('#alerts');
    for (const [index, el] of this.$alerts.find('.alert-wrapper').get().entries()) {
      this._create(`init-${index}`, { el });
    }
    const [container] = this.$alerts;
    if (container) new ResizeObserver(() => this.#makeRoom(container)).observe(container);
  }

  /** Alerts that stay would cover the last button of a screen. With this, its end can be scrolled above them. */
  #makeRoom({ offsetHeight }: HTMLElement): void {
    const isLasting = [...this.#alerts.values()].some(
      ({ level, options }) => level !== 'load' && !options.autoClose,
    );
    const { classList, style } = document.body;
    classList.toggle('has-lasting-alerts', isLasting);
    if (isLasting) style.setProperty('--alerts-height', `${offsetHeight}px`);
  }

  /** Shows an alert. Returns null if it may not be shown now or on this screen. */
  show(key: string, options: AlertOptions = {}): AlertView | null {
    if (this.#isOfOtherScreen(options) || this.#isRepeated(options)) return null;
    if (this.#isReplaced(key, options)) this.dismiss(key);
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

  /**
   * Other messages replace those of an existing alert. Otherwise, the user would read the cause of an earlier failure.
   * While a confirmation is open, the alert stays: dismissing it would let all alerts through.
   */
  #isReplaced(key: string, { forceUpdate, messages }: AlertOptions): boolean {
    const shown = this.get(key);
    const isOther = messages !== undefined && !isEqual(castArray(messages), shown?.options.messages);
    return Boolean(shown && (forceUpdate || (isOther && !this.preventAnyAlert)));
  }

  #isRepeated({ uid, forceAlert, requestOptions }: AlertOptions): boolean {
    if (!uid || !app.offlineEnabled) return false;
    const wasShown = this.#shownUids.has(uid);
    this.#shownUids.add(uid);
    return wasShown && !forceAlert && !requestOptions?.params?.skipOfflineRead;
  }

  /** Counts an alert as shown, because another one has already told the user the same. */
  markShown(uid: string): void {
    this.#shownUids.add(uid);
  }

  /** Allows an alert to be shown once more, because the situation that it reports has ended and may start again. */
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

  /** Removes an alert. Also ends the blocking of alerts by a confirmation. */
  dismiss(key: string): void {
    this.preventAnyAlert = false;
    this.get(key)?.dispose();
    this.#alerts.delete(key);
  }

  /** Dismisses all alerts, or all alerts of one level. */
  dismissAll(level?: AlertLevel): void {
    for (const alert of this.#alerts.values()) {
      const isMeant = !level || alert.level === level;
      if (isMeant && !alert.options.preventDismissAll) this.dismiss(alert.key);
    }
  }

  /** Dismisses the alerts that report a result: successes and errors. */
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
