import { getOfflineStatusClass } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import { describeStatus, type StatusMessage } from './describe-status';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    offline: typeof OfflineStatusView;
  }
}

/** Shows the state of the records on the device, the switch for offline mode, and links to the details. */
export class OfflineStatusView extends StaticView {
  override _stringType = 'offline';
  override template = 'offline';
  override className = 'offline-screen scroll';
  readonly isDeveloperMode = app.config.offline.debug.render;
  readonly isEncrypted = Boolean(app.cache.get('offline:encrypted'));

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'change #always-offline-toggle': () => this.#toggleAlwaysOffline(), ...own });
  }

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'offline:status:update': () => this.#updateStatus() };
  }

  // For the template

  get isAlwaysOffline(): boolean {
    return Boolean(app.offline?.explicitlyOffline);
  }

  get offlineStatusClass(): string {
    return getOfflineStatusClass();
  }

  get offlineMessage(): StatusMessage {
    return describeStatus();
  }

  /** Doesn't render the rest of the screen, because the user may be using it. */
  #updateStatus(): void {
    this.$('.offline-statusbar').html(app.template.render('offline-statusbar', this));
    // The app also asks the user, over any screen, whether to go back online.
    this.$('#always-offline-toggle').prop('checked', this.isAlwaysOffline);
  }

  #toggleAlwaysOffline(): void {
    const { offline } = app;
    if (!offline) return;
    offline.explicitlyOffline = !this.isAlwaysOffline;
    if (this.isAlwaysOffline) offline.setReconnectPromptDateSetting();
    this.#updateStatus();
  }
}
