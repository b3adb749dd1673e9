import { app } from '../../framework/app';
import { logError } from '../logger';
import { getViewPlaces } from '../screens/layout-definitions';
import type { ScreenOptions } from '../screens/screen-options';
import { showLoadFailure } from './error-screen';
import type { StepRecord } from './step-record';

/** Shows the screen of a step, immediately if its code is already loaded, and then opens others on top of it again. */
export function showScreen(step: StepRecord, screen: ScreenOptions): void {
  const places = getViewPlaces(screen);
  const show = () => {
    app.controller._loadScreen(screen);
    app.navigation.history.openAgain().catch(logError);
  };
  if (app.areas.hasLoaded(places)) {
    show();
    return;
  }
  const isWanted = () => app.navigation.history.getCurrentStep() === step;
  app.areas.loadScreen(places).then(
    () => isWanted() && show(),
    (error) => {
      logError(error);
      if (isWanted()) showLoadFailure();
    },
  );
}
