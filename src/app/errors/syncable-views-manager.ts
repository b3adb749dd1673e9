declare module '../../framework/app' {
  interface Services {
    syncableViewsManager: SyncableViewsManager;
  }
}

/** A view whose records may also be shown by other views. */
export interface SyncableView {
  readonly cid: string;
  receiveSyncData(...data: unknown[]): void;
}

/** Passes fresh data between screens that show the same records. */
export class SyncableViewsManager {
  /** Views by id, in the order in which they registered. */
  readonly #views = new Map<string, SyncableView>();

  registerView(view: SyncableView): void {
    this.#views.set(view.cid, view);
  }

  unregisterView(view: SyncableView): void {
    this.#views.delete(view.cid);
  }

  /** Passes data to every view except its source, if the source is a view. */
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

  // For extensions

  _reset(): void {
    this.#views.clear();
  }
}
