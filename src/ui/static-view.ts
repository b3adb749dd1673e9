import { TarvoView } from './tarvo-view';

/** A view without data of its own, so it has nothing to load. */
export class StaticView extends TarvoView {
  override loadData(): Promise<void> {
    return Promise.resolve();
  }
}
