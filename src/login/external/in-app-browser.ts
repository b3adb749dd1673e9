import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { isWebAddress } from '../../framework/utils/urls';
import { callNative } from '../../plugins/native-bridge';
import type { PageOptions } from '../../plugins/platform-calls';

/**
 * Shows a page in the browser over the app until it is closed, and gives the address that it ended at, where the options
 * ask for that. Fails when the page can't be shown.
 */
export function showPage(url: string, options: Partial<PageOptions>): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    if (!isWebAddress(url)) throw new Error('This is no address of a page');
    // Some phones tell it the whole app instead of answering.
    app.events.once('childbrowser:error', reject);
    callNative('InAppBrowser', 'showWebPage', url, { showBtnSafari: false, ...options })
      .then(resolve, reject)
      .finally(() => app.events.off('childbrowser:error', reject));
  });
}

/** Has the browser forget who is signed in on its pages. */
export function clearStorage(isAborted?: true): void {
  callNative('InAppBrowser', 'clearStorage', isAborted).catch(logError);
}
