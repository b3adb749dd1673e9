import { showErrorAlert } from '../../app/errors/error-alerts';
import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import type { PageOptions } from '../../plugins/platform-calls';
import { enterWith } from './enter';
import { clearStorage, showPage } from './in-app-browser';

declare global {
  interface Window {
    /** The browser over the app calls it when the server's page has signed the user in, or has failed to. */
    externalLoginComplete?: (tokens?: unknown, error?: unknown) => void;
  }
}

interface PageAnswer {
  tokens?: unknown;
  error?: unknown;
}

let isPageOpen = false;

/** Has the user sign in on a page of the server. Without an answer the user has closed it. */
export async function signInOnPage(url: string): Promise<void> {
  // Requests that are refused together all name the page.
  if (isPageOpen) return;
  isPageOpen = true;
  const { siteUrl } = app.config;
  try {
    const answer = await askPage(url);
    // A link may have named another server meanwhile, which must not get these tokens.
    if (!answer || app.config.siteUrl !== siteUrl) return;
    if (answer.error) showFailure(answer.error);
    else if (!(await enterWith(answer.tokens))) showFailure();
  } catch (error) {
    logError(`The page for signing in can't be shown: ${error}`);
    showFailure();
  } finally {
    isPageOpen = false;
  }
}

/** The page answers once, and only while it is open. */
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

/** Signs the user out on the page that the server has named for it. Without one the browser forgets the user. */
export async function signOutOnPage(siteUrl: string, url?: string): Promise<void> {
  if (url && isOnline()) await showPage(url, { ...getOptions(siteUrl), ssoLogout: true });
  else clearStorage();
}

function getOptions(korvelServerUrl: string): Partial<PageOptions> {
  return { korvelServerUrl, noCache: false, isPersistent: true };
}
