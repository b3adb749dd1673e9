import { app } from '../../framework/app';
import { logError } from '../logger';

/**
 * Waits for what the user wants to go on with, such as a record to open. Returns nothing if they have gone to another screen
 * meanwhile, or if it fails: a failed request has already told them. What has to happen in any case is a part of the promise.
 */
export async function awaitHere<Result>(waiting: Promise<Result>): Promise<Result | undefined> {
  const isOnShow = app.controller.layoutManager.watchShown();
  try {
    const result = await waiting;
    return isOnShow() ? result : undefined;
  } catch (error) {
    logError(error);
    return undefined;
  }
}
