import { uniqueId } from 'lodash-es';
import { logError } from '../../app/logger';
import { askToTryAgain } from '../../app/utils/ask-to-try-again';
import { app } from '../../framework/app';
import { MissingFileError } from '../../framework/utils/app-files';

/** Covers the app while the user waits for something to load. */
export async function coverWhile<Result>(loading: Promise<Result>): Promise<Result> {
  const templateOptions = { spinner: true, additionalClass: 'overlay--late' };
  // The user may open another screen that has to load, too. Its overlay must not go with this one.
  const key = uniqueId('loading-');
  const uncover = () => app.overlayManager.hide(key);
  app.overlayManager.show(key, { templateOptions });
  // Don't block a user who has moved on to another screen.
  app.events.once('app:view:change', uncover);
  app.events.once('app:view:uncover', uncover);
  try {
    return await loading;
  } finally {
    app.events.off('app:view:change', uncover);
    app.events.off('app:view:uncover', uncover);
    uncover();
  }
}

/**
 * Loads until it works or the user gives up. Returns nothing then, when only a new page would help, or when the user has gone
 * to another screen.
 */
export async function loadPatiently<Result>(load: () => Promise<Result>): Promise<Result | undefined> {
  const isStillWanted = app.controller.layoutManager.watchShown();
  let isToBeRepeated = true;
  while (isToBeRepeated) {
    try {
      const result = await load();
      return isStillWanted() ? result : undefined;
    } catch (error) {
      logError(error);
      isToBeRepeated = isStillWanted() && (await askToRepeat(error)) && isStillWanted();
    }
  }
  return undefined;
}

async function askToRepeat(error: unknown): Promise<boolean> {
  const isMissing = error instanceof MissingFileError;
  const message = app.lang.get(isMissing ? error.message : 'ERROR_LOAD_SCREEN');
  if (isMissing && error.needsNewPage) {
    await app.dialogs.showAlert(message, { title: app.lang.get('ERR_GENERIC_TITLE') });
    return false;
  }
  return askToTryAgain(message);
}
