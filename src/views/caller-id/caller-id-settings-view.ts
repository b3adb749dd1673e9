import { logError } from '../../app/logger';
import { checkConnection, isOnline } from '../../app/utils/connection';
import { DateTimeComboField } from '../../fields/datetimecombo/date-time-combo-field';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'callerid-settings': typeof CallerIdSettingsView;
  }
}

const ALERT = 'callerid_settings';

/** Shows how many callers the phone can identify, and lets the user sync them again. */
export class CallerIdSettingsView extends StaticView {
  override _stringType = 'callerid-settings';
  override template = 'callerid-settings';
  override className = 'callerid scroll';
  isEnabled = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .callerid-sync': this.syncData,
      'click .callerid-open_settings': openPhoneSettings,
      ...own,
    });
  }

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    this.updateEnabledStatus();
  }

  override bindGlobalEvents(): void {
    super.bindGlobalEvents();
    app.events.on('callerid:sync:start', this.#showProgress, this);
    app.events.on('callerid:sync:complete', this.#showProgress, this);
    app.events.on('offline:status:update', this.#showProgress, this);
  }

  override unbindGlobalEvents(): void {
    super.unbindGlobalEvents();
    app.events.off(null, null, this);
  }

  /** The user may be returning from the phone's settings. */
  override onAppResume(): void {
    super.onAppResume();
    this.updateEnabledStatus();
  }

  get isSyncing(): boolean {
    return app.callerId?.status === 'started';
  }

  /** The sync continues by itself when the connection returns. */
  get isWaiting(): boolean {
    return this.isSyncing && !isOnline();
  }

  get isSyncError(): boolean {
    return app.callerId?.status === 'error';
  }

  get lastSync(): string {
    const date = app.callerId?.syncDate;
    return date ? app.date.format(new Date(date), DateTimeComboField.tsFormat) : app.lang.get('LBL_NEVER');
  }

  get settingsHint(): string {
    const label = app.platform.ios
      ? 'LBL_CALLER_ID_SETTINGS_HINT_IOS'
      : 'LBL_CALLER_ID_SETTINGS_HINT_ANDROID';
    return app.lang.get(label, undefined, { brandName: app.config.brandName });
  }

  async updateEnabledStatus(): Promise<void> {
    const isEnabled = Boolean(await app.callerId?.isEnabled());
    if (isEnabled === this.isEnabled) return;
    this.isEnabled = isEnabled;
    this.#showProgress();
  }

  syncData(): void {
    if (this.isSyncing) return;
    if (!this.isEnabled) {
      app.alert.show(ALERT, {
        level: 'warning',
        messages: app.lang.get('LBL_CALLER_ID_NOT_ENABLED'),
        autoClose: true,
      });
      return;
    }
    const labels = ['LBL_CALLER_ID_FETCH_ALL', 'LBL_CALLER_ID_FETCH_NEW'].map((label) => app.lang.get(label));
    app.dialogs.showActionSheet(labels, {
      onSelectCb: (index) => (index === 0 ? fetchAll() : fetchNew()).catch(logError),
    });
  }

  #showProgress(): void {
    if (!this.disposed) this.render();
  }
}

async function fetchAll(): Promise<void> {
  // Otherwise the phone would name no callers until the connection is back.
  if (!checkConnection(ALERT)) return;
  await app.callerId?.reset({ isForced: true });
  await app.callerId?.synchronize();
}

async function fetchNew(): Promise<void> {
  await app.callerId?.synchronize({ isUpdate: true });
}

function openPhoneSettings(event: JQuery.ClickEvent): void {
  event.preventDefault();
  app.deviceServices.openSystemSettings({
    application: app.deviceServices.ExternalApplicationTypes.CALLER_ID,
  });
}
