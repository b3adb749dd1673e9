import { uniqueId } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';

/** Covers the app while the user waits for something to load. */
export async function coverWhile<Result>(loading: Promise<Result>): Promise<Result> {
  const templateOptions = { spinner: true, additionalClass: 'overlay--late' };
  // The user may open another screen that has to load, too. Its overlay must not go with this one.
  const key = uniqueId('loading-');
  const uncover = () => app.overlayManager.hide(key);
  app.overlayManager.show(key, { templateOptions });
  // Don't block a user who has moved on to another screen.
  app.events.once('app:view:change', uncover);
  try {
    return await loading;
  } finally {
    app.events.off('app:view:change', uncover);
    uncover();
  }
}

/** Loads until it works or the user gives up. Returns nothing then, or when the user has gone to another screen. */
export async function loadPatiently<Result>(load: () => Promise<Result>): Promise<Result | undefined> {
  const { history } = app.navigation;
  const step = history.getCurrentStep();
  const isStillWanted = () => history.getCurrentStep() === step;
  do {
    try {
      const result = await load();
      return isStillWanted() ? result : undefined;
    } catch (error) {
      logError(error);
    }
  } while (isStillWanted() && (await askToRepeat()) && isStillWanted());
  return undefined;
}

function askToRepeat(): Promise<boolean> {
  return app.dialogs.showConfirm(app.lang.get('ERROR_LOAD_SCREEN'), {
    title: app.lang.get('ERR_GENERIC_TITLE'),
    buttonLabels: [app.lang.get('LBL_CANCEL_BUTTON_LABEL'), app.lang.get('LBL_TRY_AGAIN')],
  });
}
