/*
 * Opens web pages for the app, either in another tab or in a frame over the page. Sign-in and
 * sign-out use the frame: after a load the address is checked, and the dialog closes when the task
 * is finished. The close event, from there or from the Done button, is the one place that settles
 * the promise.
 */
import type { PageOptions } from '../src/plugins/platform-calls.ts';
import { leaveAppFor } from './app-switch.ts';
import { openTab } from './other-apps.ts';
import type { Answers } from './stand-in-phone.ts';

/**
 * The browser over the app. Sign-in and sign-out pages are shown in a frame, so that their redirects can be followed.
 */
export const inAppBrowser: Answers['InAppBrowser'] = {
  showWebPage(url, options) {
    if (options.idmLogin || options.ssoLogin || options.ssoLogout)
      return leaveAppFor(() => showFrame(url, options));
    openTab(url);
    return undefined;
  },
  clearStorage() {
    // A cookie is removed by setting it again with an age of 0: a=1 becomes a=; max-age=0.
    for (const cookie of document.cookie.split('; ')) {
      // biome-ignore lint/suspicious/noDocumentCookie: the Cookie Store API only exists on secure pages
      document.cookie = `${cookie.split('=')[0]}=; max-age=0; path=/`;
    }
  },
};

/** Closes the page when it has finished its task, or when the user closes it. */
function showFrame(url: string, options: PageOptions): Promise<string | undefined> {
  const dialog = document.createElement('dialog');
  dialog.ariaLabel = new URL(url).host;
  dialog.style.cssText = `background: var(--page); border: 0; color: inherit; flex-direction: column; height: 100%;
    margin: 0; max-height: none; max-width: none; padding: 0; width: 100%`;
  dialog.innerHTML = `<form method="dialog" style="align-items: center; border-block-end: 1px solid var(--line);
      display: flex; gap: 16px; height: var(--header-height); padding-inline: 16px">
    <button style="color: var(--accent); font-weight: 600; min-height: var(--touch)">Done</button>
    <span class="ellipsis" style="color: var(--quiet)"></span></form>
    <iframe title="Page" style="border: 0; flex: 1"></iframe>`;
  const frame = dialog.querySelector('iframe');
  const name = dialog.querySelector('span');
  if (!frame || !name) throw new Error('The browser has no frame');
  name.textContent = new URL(url).host;
  frame.src = url;
  document.body.append(dialog);
  dialog.showModal();
  // Set after opening, because an inline display would show even a closed dialog.
  dialog.style.display = 'flex';
  return new Promise((resolve) => {
    let result: string | undefined;
    frame.addEventListener('load', () => {
      // The browser only lets the address be read when the frame shows a page of the app's own
      // origin.
      const address = frame.contentWindow?.location.href ?? '';
      if (!isDone(address, options)) return;
      result = address;
      dialog.close();
    });
    dialog.addEventListener('close', () => {
      dialog.remove();
      // The address is only for idmLogin, and stays undefined if the user closed the page first.
      // After ssoLogin, the tokens have already gone to externalLoginComplete.
      resolve(options.idmLogin && result);
    });
  });
}

function isDone(address: string, { idmAuthRedirectUri, ssoLogin, ssoLogout }: PageOptions): boolean {
  if (idmAuthRedirectUri) return address.startsWith(idmAuthRedirectUri);
  const tokens = new URLSearchParams(new URL(address).hash.slice(1));
  // With ssoLogin alone, a page without an access_token stays open. With ssoLogout, the first
  // address that can be read ends the task.
  if (!ssoLogin || !tokens.has('access_token')) return Boolean(ssoLogout);
  window.externalLoginComplete?.(Object.fromEntries(tokens));
  return true;
}
