import { TarvoView } from './tarvo-view';

declare module '../framework/components/view-manager' {
  interface ViewManager {
    /** A base class for extensions. */
    StaticView: typeof StaticView;
  }
}

/** A view without data of its own, so it has nothing to load. */
export class StaticView extends TarvoView {
  override loadData(): Promise<void> {
    return Promise.resolve();
  }
}
