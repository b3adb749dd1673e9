/*
 * Shows the address from the dashlet's settings in a frame, and finishes loading once the frame
 * reports its load event.
 */
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { DashletView } from '../base/dashlet-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    webpage: typeof WebPageDashlet;
  }
}

/** A web page in a sandboxed frame. */
export class WebPageDashlet extends DashletView {
  override showsRecords = false;
  override template = 'webpage';

  override loadData(): Promise<void> {
    return this.loadContent(
      () => this.#open(),
      () => true,
    );
  }

  async #open(): Promise<boolean> {
    const frame = this.el.querySelector('iframe');
    // A relative address is resolved against the site's URL, or the current page if there is none.
    // The protocol is checked on the result.
    const address = new URL(String(this.settings.url), app.config.siteUrl || window.location.href);
    if (!frame || !['http:', 'https:'].includes(address.protocol)) {
      throw new Error(`Not a page of the web: ${address}`);
    }
    // Offline, the frame would stay empty without an error.
    if (!isOnline()) throw new Error('A page of the web takes a connection');
    await new Promise((resolve) => {
      // The listener comes first, so that it can't miss the load that setting the address starts.
      frame.addEventListener('load', resolve, { once: true });
      frame.src = address.href;
    });
    return true;
  }
}
