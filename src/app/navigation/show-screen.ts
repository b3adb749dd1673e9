import { app } from '../../framework/app';
import { logError } from '../logger';
import { getViewPlaces } from '../screens/layout-definitions';
import type { ScreenOptions } from '../screens/screen-options';
import { showLoadFailure } from './error-screen';
import type { StepRecord } from './step-record';

/** Shows the screen of a step, immediately if its code is already loaded. */
export function showScreen(step: StepRecord, screen: ScreenOptions): void {
  const places = getViewPlaces(screen);
  if (app.areas.hasLoaded(places)) {
    app.controller._loadScreen(screen);
    return;
  }
  const isWanted = () => app.navigation.history.getCurrentStep() === step;
  app.areas.loadScreen(places).then(
    () => isWanted() && app.controller._loadScreen(screen),
    (error) => {
      logError(error);
      if (isWanted()) showLoadFailure();
    },
  );
}
