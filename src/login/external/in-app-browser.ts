import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { isWebAddress } from '../../framework/utils/urls';
import { callNative } from '../../plugins/native-bridge';
import type { PageOptions } from '../../plugins/platform-calls';

/**
 * Shows a page in the in-app browser until the user closes it. Returns the last address if the options ask for it.
 * Throws an error if the page can't be shown.
 */
export function showPage(url: string, options: Partial<PageOptions>): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    if (!isWebAddress(url)) throw new Error('This is no address of a page');
    // Some phones report the error as an app event and don't call back.
    app.events.once('childbrowser:error', reject);
    callNative('InAppBrowser', 'showWebPage', url, { showBtnSafari: false, ...options })
      .then(resolve, reject)
      .finally(() => app.events.off('childbrowser:error', reject));
  });
}

/** Clears the cookies and storage of the in-app browser, so that no user stays signed in there. */
export function clearStorage(isAborted?: true): void {
  callNative('InAppBrowser', 'clearStorage', isAborted).catch(logError);
}
