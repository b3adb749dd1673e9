import { logError } from '../app/logger';
import { app } from '../framework/app';
import { answerInTime } from '../framework/utils/answer-in-time';

/**
 * Deletes the copies of records that can be seen on the phone without signing in, or that have no use until then. The user has
 * signed out, so nobody may see them any more.
 */
export async function forgetCopies(): Promise<void> {
  app.deviceServices.removeCachedDoc();
  const deletions = [
    app.callerId?.reset({ isHardReset: true, isForced: true }),
    app.tarvo.stores.dashlets?.cutAll(),
    app.localFileStore.clearViewerCache(),
  ];
  await Promise.all(deletions.map((deletion) => answerInTime(Promise.resolve(deletion)).catch(logError)));
}
