import { forgetRecord } from '../../app/utils/records';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** Deletes a record, or only its link to the one that a list belongs to, when the user confirms it. */
export async function deleteItem(record: TarvoBean, isUnlink: boolean): Promise<void> {
  const question = isUnlink ? 'LBL_MOBILE_UNLINK_CONFIRM' : 'LBL_MOBILE_DELETE_CONFIRM';
  const text = app.lang.get(question, record.module);
  const title = getRecordName(record) || undefined;
  const action = app.lang.get(isUnlink ? 'LBL_UNLINK_BUTTON' : 'LBL_DELETE_BUTTON');
  const isConfirmed = await app.dialogs.showConfirm(text, { title, action, isDestructive: true });
  const error = (_record: TarvoBean, { isGone }: HttpError) => {
    // Somebody else was faster.
    if (isGone) forgetRecord(record);
  };
  // The item stays until the server has agreed.
  if (isConfirmed) record.destroy({ relate: isUnlink, wait: true, error });
}
