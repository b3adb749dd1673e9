import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Asks the server for records that may be the same as a new one, and the user whether to save it all the same; true
 * when it can be saved. A record that was stored although its answer got lost isn't its own duplicate.
 */
export async function confirmDuplicates(record: TarvoBean, newId: string): Promise<boolean> {
  const { module } = record;
  const answer = await app.data.syncAsync<{ records?: Attributes[] }>({
    loader: {
      method: 'create',
      url: app.api.buildURL(module, 'duplicateCheck'),
      data: { ...record.toJSON(), id: newId },
    },
    alerts: { loading: false, success: false },
  });
  const duplicates = (answer?.records ?? []).filter(({ id }) => id !== newId);
  if (!duplicates.length) return true;
  const found = app.lang.get('LBL_DUPLICATES_FOUND', module, { duplicateCount: duplicates.length });
  const [first = '', ...rest] = app.lang.get('LBL_IGNORE_DUPLICATE_AND_SAVE', module);
  const question = `${first.toUpperCase()}${rest.join('').toLowerCase()}?`;
  // Nothing is being saved until the user has answered.
  app.syncAlertManager.hideSyncAlert();
  const isWanted = await app.dialogs.showConfirm(`${found} ${question}`, {
    action: app.lang.get('LBL_SAVE_BUTTON_LABEL'),
  });
  if (isWanted) app.syncAlertManager.showSyncAlert('update', record);
  return isWanted;
}
