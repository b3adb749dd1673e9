import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';
import { logProd } from '../logger';

/** Leaves the first screen time to render. */
const DELAY = 500;

/** Hides the phone's splash screen, which covers the page from the start. */
export function hideSplashScreen(): void {
  if (!app.isNative) return;
  setTimeout(() => {
    callNative('SplashScreen', 'hide').catch(() => {});
    logProd('Tarvo app init complete');
  }, DELAY);
}
