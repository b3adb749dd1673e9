import { app } from '../../framework/app';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** Asks the user to confirm, then deletes a record or only its link to the list's parent record. */
export async function deleteItem(record: TarvoBean, isUnlink: boolean): Promise<void> {
  const question = isUnlink ? 'LBL_MOBILE_UNLINK_CONFIRM' : 'LBL_MOBILE_DELETE_CONFIRM';
  const text = app.lang.get(question, record.module);
  const title = getRecordName(record) || undefined;
  const action = app.lang.get(isUnlink ? 'LBL_UNLINK_BUTTON' : 'LBL_DELETE_BUTTON');
  const isConfirmed = await app.dialogs.showConfirm(text, { title, action, isDestructive: true });
  // Keep the item until the server has confirmed.
  if (isConfirmed) record.destroy({ relate: isUnlink, wait: true });
}
