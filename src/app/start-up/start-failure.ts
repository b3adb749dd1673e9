import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import { membersOf } from '../../framework/utils/members';
import { hideSplashScreen } from '../device/splash-screen';
import template from './start-failure.hbs';

/**
 * Tells the user that the app can't start, and offers to try again. Services may be missing at this point, so this only
 * uses the built-in texts.
 */
export function showStartFailure(error: unknown): void {
  const page = document.querySelector('#tarvo') ?? document.body;
  const message = getReason(error) ?? getText('ERR_INTERNAL_ERR_MSG');
  const texts = { title: getText('ERR_GENERIC_TITLE'), message, retryLabel: getText('LBL_TRY_AGAIN') };
  page.insertAdjacentHTML('beforeend', render(template, texts));
  page.querySelector('.start-failure button')?.addEventListener('click', () => location.reload());
  hideSplashScreen();
}

/** Returns the reason if the error has a text for the user, as when a store can't be opened. */
function getReason(error: unknown): string | undefined {
  const { message } = membersOf(membersOf(error).cause);
  return typeof message === 'string' ? message : undefined;
}

function getText(label: string): string {
  return app.baseMetadata.app_strings?.[label] ?? label;
}
