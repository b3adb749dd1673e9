import { awaitHere } from '../../app/screens/await-here';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { getVisibleFields } from './conditions';

/** True if the record may have documents that the user can read. */
export function canHaveDocuments(view: ActionView, record: TarvoBean): boolean {
  const { docFields = {} } = view.modContextData?.[record.module] ?? {};
  const fields = getVisibleFields(view, record, Object.values(docFields));
  const isReadable = app.acl.hasAccessToModel('view', record);
  const isExportable = record.module !== 'Reports' || app.acl.hasAccessToModel('export', record);
  return isReadable && isExportable && record.canHaveDocuments(fields);
}

/** Finds the record's documents and opens one. This needs requests, so the button shows the progress. */
export async function openDocuments(view: ActionView, record: TarvoBean): Promise<void> {
  if (record.docsLoading) {
    warn('LBL_LOADING_FILES');
    return;
  }
  const loading = record.getDocuments();
  view._renderActionButtons?.();
  const documents = await awaitHere(loading);
  view._renderActionButtons?.();
  view.closeContextMenu?.();
  if (documents?.length) app.deviceServices.openDoc(documents);
  // Without a connection, only the files on the device are known.
  else if (documents && checkConnection('action_btn_alert')) warn('ERR_NO_DOCS');
}

function warn(label: string): void {
  app.alert.show('action_btn_alert', { level: 'warning', messages: app.lang.get(label), autoClose: true });
}
