import { awaitHere } from '../../app/screens/await-here';
import { app } from '../../framework/app';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';

/** Shares a link to a record. Its screen may still be loading the name, which the text contains. */
export async function shareRecord(_card: ActionView, record: TarvoBean): Promise<void> {
  if (getRecordName(record)) {
    app.deviceServices.shareRecord(record);
    return;
  }
  const named = app.data.createBean(record.module, { id: record.id });
  if (await awaitHere(named.fetchAsync())) app.deviceServices.shareRecord(named);
}
