import { app } from '../../framework/app';
import { logError } from '../logger';
import { getViewPlaces } from '../screens/layout-definitions';
import type { ScreenOptions, ViewPlace } from '../screens/screen-options';
import { showLoadFailure } from './error-screen';
import { readAddress } from './screen-address';
import { getStartScreen } from './start-screen';
import type { StepRecord } from './step-record';

/**
 * Shows the screen of a step, immediately if its code is already loaded, and then opens others on top of it again. Links wait
 * until all have returned, so that the app can ask about what the user has entered there.
 */
export function showScreen(step: StepRecord, screen: ScreenOptions): void {
  const admitLinks = app.navigation.history.isReturning ? app.interruptions.hold() : undefined;
  open(step, screen).finally(admitLinks);
}

async function open(step: StepRecord, screen: ScreenOptions): Promise<void> {
  const { history } = app.navigation;
  const places = getViewPlaces(screen);
  if (!app.areas.hasLoaded(places)) {
    const isLoaded = await load(places);
    if (history.getCurrentStep() !== step) return;
    if (!isLoaded) {
      showLoadFailure();
      return;
    }
  }
  try {
    app.controller._loadScreen(screen);
  } catch (error) {
    leaveBroken(step);
    throw error;
  }
  await history.openAgain();
}

/**
 * A screen that fails while it opens would leave the user on an empty page, after each start if they had entered something
 * there. They go on at the start screen instead, and the draft waits.
 */
function leaveBroken(step: StepRecord): void {
  step.updateUrlOnly = true;
  app.controller.layoutManager._clean({ disposeAll: true });
  if (step.url === readAddress(getStartScreen()).url) showLoadFailure();
  else app.controller.navigateToDefaultView();
}

function load(places: ViewPlace[]): Promise<boolean> {
  return app.areas.loadScreen(places).then(
    () => true,
    (error) => {
      logError(error);
      return false;
    },
  );
}
