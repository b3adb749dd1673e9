import { TarvoView } from './tarvo-view';

/** A view without data of its own: there is nothing to load. */
export class StaticView extends TarvoView {
  override loadData(): Promise<void> {
    return Promise.resolve();
  }
}
