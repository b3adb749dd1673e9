import type { CloudDriveProvider } from '../../app/dashboards/cloud-drive-providers';
import { CloudDrive, type FolderOwner } from './cloud-drive';
import { notify, showProgress, tryWithNotice } from './drive-notices';

/** Copies a document, or all documents of a record, into the record's folder and shows the result. */
export function copyDocuments(
  provider: CloudDriveProvider,
  owner: FolderOwner,
  document?: FolderOwner,
): Promise<void> {
  return tryWithNotice(async () => {
    const drive = new CloudDrive(provider);
    const message = await showProgress('create', () => drive.copyDocuments(owner, document));
    notify(message || 'LBL_SAVED', 'success');
  });
}
