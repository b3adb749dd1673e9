import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import { isConnectivityError } from '../../offline/requests/failures';

/**
 * Asks the server for possible duplicates of a new record, and the user whether to save it anyway. Returns true if it
 * can be saved. If the record was already stored but the response was lost, it isn't listed as its own duplicate.
 */
export async function confirmDuplicates(record: TarvoBean, newId: string): Promise<boolean> {
  const { module } = record;
  const duplicates = (await findSimilar(record, newId)).filter(({ id }) => id !== newId);
  if (!duplicates.length) return true;
  const found = app.lang.get('LBL_DUPLICATES_FOUND', module, { duplicateCount: duplicates.length });
  const [first = '', ...rest] = app.lang.get('LBL_IGNORE_DUPLICATE_AND_SAVE', module);
  const question = `${first.toUpperCase()}${rest.join('').toLowerCase()}?`;
  // Nothing is being saved while the user is deciding.
  app.syncAlertManager.hideSyncAlert();
  const isWanted = await app.dialogs.showConfirm(`${found} ${question}`, {
    action: app.lang.get('LBL_SAVE_BUTTON_LABEL'),
  });
  if (isWanted) app.syncAlertManager.showSyncAlert('update', record);
  return isWanted;
}

async function findSimilar(record: TarvoBean, newId: string): Promise<Attributes[]> {
  const data = { ...record.toJSON(), id: newId };
  const apiOptions = { timeout: app.offline?.layers?.server.patience };
  try {
    const answer = await app.data.syncAsync({
      loader: { method: 'create', url: app.api.buildURL(record.module, 'duplicateCheck'), data, apiOptions },
      alerts: { loading: false, success: false, error: () => '', method: 'read' },
    });
    return recordsOf(answer);
  } catch (error) {
    // The server can't be reached, but the device can still store the record.
    if (app.offlineEnabled && isConnectivityError(error)) return [];
    if (error instanceof HttpError) app.error.handleHttpError(error);
    throw error;
  }
}
