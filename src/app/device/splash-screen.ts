import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';
import { logProd } from '../logger';

/** The first screen needs a moment to be drawn. */
const DELAY = 500;

/** Uncovers the page, which the phone covers with its splash screen from the start. */
export function hideSplashScreen(): void {
  if (!app.isNative) return;
  setTimeout(() => {
    callNative('SplashScreen', 'hide').catch(() => {});
    logProd('Tarvo app init complete');
  }, DELAY);
}
