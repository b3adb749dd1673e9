import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import { MissingFileError } from '../../framework/utils/app-files';
import { membersOf } from '../../framework/utils/members';
import { hideSplashScreen } from '../device/splash-screen';
import template from './start-failure.hbs';

/** The device's storage can't be used, for the reason that the phone gives, if it gives one. */
export class StorageError extends Error {
  constructor(error?: unknown) {
    super("The device's storage is not available", { cause: membersOf(error).cause });
  }
}

/**
 * Tells the user that the app can't start, and offers to try again. Services may be missing at this point, so this only
 * uses the built-in texts.
 */
export function showStartFailure(error: unknown): void {
  hideStartFailure();
  const page = document.querySelector('#tarvo') ?? document.body;
  const texts = {
    title: getText('ERR_GENERIC_TITLE'),
    message: explain(error),
    retryLabel: getText('LBL_TRY_AGAIN'),
  };
  page.insertAdjacentHTML('beforeend', render(template, texts));
  page.querySelector('.start-failure button')?.addEventListener('click', () => location.reload());
  hideSplashScreen();
}

export function hideStartFailure(): void {
  document.querySelector('.start-failure')?.remove();
}

function explain(error: unknown): string {
  // Some apps load public metadata first, which needs a connection.
  if (error instanceof HttpError && !error.status) return getText('ERR_MOBILE_CONNECTION_FAILED');
  if (error instanceof MissingFileError) return getText(error.message);
  if (!(error instanceof StorageError)) return getText('ERR_INTERNAL_ERR_MSG');
  const { message = '' } = membersOf(error.cause);
  return `${getText('ERR_MOBILE_STORAGE_UNAVAILABLE')} ${message}`.trim();
}

function getText(label: string): string {
  return app.baseMetadata.app_strings?.[label] ?? label;
}
