import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import { membersOf } from '../../framework/utils/members';
import { hideSplashScreen } from '../device/splash-screen';
import template from './start-failure.hbs';

/**
 * Says on the page itself that the app can't start, with another try as the way out. Services may be missing, so
 * this needs none but the texts that the app ships.
 */
export function showStartFailure(error: unknown): void {
  const page = document.querySelector('#tarvo') ?? document.body;
  const message = getReason(error) ?? getText('ERR_INTERNAL_ERR_MSG');
  const texts = { title: getText('ERR_GENERIC_TITLE'), message, retryLabel: getText('LBL_TRY_AGAIN') };
  page.insertAdjacentHTML('beforeend', render(template, texts));
  page.querySelector('.start-failure button')?.addEventListener('click', () => location.reload());
  hideSplashScreen();
}

/** A store that can't be opened says why in words for the user. */
function getReason(error: unknown): string | undefined {
  const { message } = membersOf(membersOf(error).cause);
  return typeof message === 'string' ? message : undefined;
}

function getText(label: string): string {
  return app.baseMetadata.app_strings?.[label] ?? label;
}
