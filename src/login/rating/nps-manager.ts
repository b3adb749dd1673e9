import { logError } from '../../app/logger';
import { awaitHere } from '../../app/screens/await-here';
import type { ScreenChange } from '../../app/screens/controller';
import { Stores } from '../../app/stores/settings-store';
import { app } from '../../framework/app';
import { exclusive } from '../../framework/utils/exclusive';
import { callNative, hasNativeBridge } from '../../plugins/native-bridge';
import { beginRule, isRatingDue, isStoreAddress } from './rating-schedule';

declare module '../../framework/app' {
  interface Services {
    npsManager: NpsManager;
  }
}

declare module '../../app/stores/settings-store' {
  interface GeneralSettings {
    /** 1 after an update of the app, until the next sign-in. */
    kAppUpdated?: number;
  }
}

const UPDATED = { store: Stores.SETTINGS, name: 'kAppUpdated' } as const;

/** Asks users from time to time how they like the app. */
export class NpsManager {
  #resumedAt?: number;
  #storeUrl?: string;

  init(): void {
    if (!app.config.nps.enabled) return;
    app.on('app:login:success', this.#onLogin);
    app.on('app:upgraded', () => app.settingsStore.setSetting({ ...UPDATED, value: 1 }));
    app.on('app:view:change', this.#onViewChange);
    this.#findStore().catch(logError);
  }

  onAppPause(): void {
    const { enabled, sessionLength } = app.config.nps;
    const visit = this.#resumedAt === undefined ? 0 : Date.now() - this.#resumedAt;
    if (enabled && app.api.isAuthenticated() && visit > sessionLength * 1000) this.incrementNpsSessionCount();
  }

  onAppResume(): void {
    this.#resumedAt = Date.now();
  }

  incrementNpsSessionCount(): void {
    const { kSessionCount = 0 } = app.loginManager.getSetting();
    app.loginManager.setSetting({ kSessionCount: kSessionCount + 1 });
  }

  /** Returns whether it is time to ask the signed-in user. */
  checkNpsTriggerCriteria(): boolean {
    return isRatingDue(app.loginManager.getSetting(), app.config.nps.attemptCriteria, Date.now());
  }

  /**
   * Starts counting at the first sign-in. After an update, restarts the count for users who have never given a rating.
   */
  #onLogin = (): void => {
    const { kAttemptIndex, kLastFeedbackSubmitDate } = app.loginManager.getSetting();
    const isUpdated = app.settingsStore.getSetting(UPDATED) === 1;
    if (kAttemptIndex === undefined || (isUpdated && !kLastFeedbackSubmitDate)) {
      this.#begin(0);
      app.settingsStore.setSetting({ ...UPDATED, value: 0 });
    }
    this.incrementNpsSessionCount();
  };

  #begin(index: number): void {
    const last = app.config.nps.attemptCriteria.length - 1;
    app.loginManager.setSetting(beginRule(Math.min(index, last), Date.now()));
  }

  async #findStore(): Promise<void> {
    if (!hasNativeBridge()) return;
    const address = String(await callNative('DeviceInfo', 'getNativeParam', 'appDownloadUrl'));
    if (isStoreAddress(address, app.platform.ios)) this.#storeUrl = address;
  }

  readonly #onViewChange = exclusive(async ({ root }: ScreenChange): Promise<void> => {
    if (root !== 'Search' || !this.checkNpsTriggerCriteria()) return;
    // If the question can't be loaded now, it comes another time.
    const area = await awaitHere(app.areas.load('rating'));
    area?.RatingActionSheetView.show({
      storeUrl: this.#storeUrl,
      onSelect: () => {
        app.loginManager.setSetting({ kLastFeedbackSubmitDate: Date.now() });
        this.#begin(Number.POSITIVE_INFINITY);
      },
      onRateAppSelect: () => app.deviceServices.openUrl(this.#storeUrl ?? ''),
      onCancel: () => this.#begin((app.loginManager.getSetting().kAttemptIndex ?? 0) + 1),
    });
  });
}
