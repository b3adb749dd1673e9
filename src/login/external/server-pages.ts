import { showErrorAlert } from '../../app/errors/error-alerts';
import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { exclusive } from '../../framework/utils/exclusive';
import { membersOf } from '../../framework/utils/members';
import type { PageOptions } from '../../plugins/platform-calls';
import { enterWith } from './enter';
import { clearStorage, showPage } from './in-app-browser';

declare global {
  interface Window {
    /** Called by the in-app browser when the user has signed in on the server's page, or the sign-in has failed. */
    externalLoginComplete?: (tokens?: unknown, error?: unknown) => void;
  }
}

interface PageAnswer {
  tokens?: unknown;
  error?: unknown;
}

/**
 * Lets the user sign in on a page of the server. Several requests can fail at the same time, and each response names the
 * page, but it must only open once. There is no response if the user closes the page.
 */
export const signInOnPage = exclusive(async (url: string) => {
  const { siteUrl } = app.config;
  try {
    const answer = await askPage(url);
    // A link may have changed the server in the meantime. The new server must not get these tokens.
    if (!answer || app.config.siteUrl !== siteUrl) return;
    if (answer.error) showFailure(answer.error);
    else if (!(await enterWith(answer.tokens))) showFailure();
  } catch (error) {
    logError(`The page for signing in can't be shown: ${error}`);
    showFailure();
  }
});

/** Only accepts one response, and only while the page is open. */
function askPage(url: string): Promise<PageAnswer | undefined> {
  return new Promise((resolve, reject) => {
    window.externalLoginComplete = (tokens, error) => resolve({ tokens, error });
    showPage(url, { ...getOptions(app.config.siteUrl), ssoLogin: true }).then(
      () => resolve(undefined),
      reject,
    );
  });
}

function showFailure(error?: unknown): void {
  const status = Number(membersOf(error).status);
  if (status) app.error.handleStatusCodesFallback(new HttpError({ xhr: { status } }));
  else showErrorAlert('idm_get_token_error', 'ERR_MOBILE_NO_TOKENS');
}

/** Signs the user out on the page that the server has named. Without a page, clears the in-app browser. */
export async function signOutOnPage(siteUrl: string, url?: string): Promise<void> {
  if (url && isOnline()) await showPage(url, { ...getOptions(siteUrl), ssoLogout: true });
  else clearStorage();
}

function getOptions(korvelServerUrl: string): Partial<PageOptions> {
  return { korvelServerUrl, noCache: false, isPersistent: true };
}
