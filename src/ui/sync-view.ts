import { app } from '../framework/app';
import { TarvoView, type TarvoViewOptions } from './tarvo-view';

/** A view that exchanges changes with the other views of the same records. */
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

  /** Called when the view starts and when it ends. Subclasses that listen to more events override it. */
  bindViewSyncListener(): void {}

  unbindViewSyncListener(): void {}

  /** Sends data to all other views of this kind, visible or not. */
  publishSyncData(...data: unknown[]): void {
    app.syncableViewsManager.triggerViewSync(this, ...data);
  }

  /** Receives the data that another view has published. */
  receiveSyncData(..._data: unknown[]): void {}
}
