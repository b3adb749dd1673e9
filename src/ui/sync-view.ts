import { app } from '../framework/app';
import { TarvoView, type TarvoViewOptions } from './tarvo-view';

/** A view that tells the others which show the same records what has changed, and hears it from them. */
export class SyncView extends TarvoView {
  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    app.syncableViewsManager.registerView(this);
    this.bindViewSyncListener();
  }

  protected override _dispose(): void {
    app.syncableViewsManager.unregisterView(this);
    this.unbindViewSyncListener();
    super._dispose();
  }

  override onAfterShow(): void {
    if (this.collection) app.syncAlertManager.hideSyncAlert();
    super.onAfterShow();
  }

  /** Called when the view starts and when it ends, for a view that listens to more. */
  bindViewSyncListener(): void {}

  unbindViewSyncListener(): void {}

  /** Hands data to every other view of this kind, on show or not. */
  publishSyncData(...data: unknown[]): void {
    app.syncableViewsManager.triggerViewSync(this, ...data);
  }

  /** Takes what another view has published. */
  receiveSyncData(..._data: unknown[]): void {}
}
