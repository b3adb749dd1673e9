declare module '../../framework/app' {
  interface Services {
    syncableViewsManager: SyncableViewsManager;
  }
}

/** A view that shows records which others may show as well. */
export interface SyncableView {
  readonly cid: string;
  receiveSyncData(...data: unknown[]): void;
}

/** Lets the screens that show the same records hand each other fresh data. */
export class SyncableViewsManager {
  /** By their ids, in the order in which they registered. */
  readonly #views = new Map<string, SyncableView>();

  registerView(view: SyncableView): void {
    this.#views.set(view.cid, view);
  }

  unregisterView(view: SyncableView): void {
    this.#views.delete(view.cid);
  }

  /** Hands data to every view but the one that it comes from, if it comes from a view. */
  triggerViewSync(source: SyncableView | undefined, ...data: unknown[]): void {
    for (const view of this._getSyncableViews()) {
      if (this.shouldSync(view, source)) view.receiveSyncData(...data);
    }
  }

  shouldSync(view: SyncableView, source?: SyncableView): boolean {
    return view !== source;
  }

  _getSyncableViews(): SyncableView[] {
    return [...this.#views.values()];
  }

  _reset(): void {
    this.#views.clear();
  }
}
