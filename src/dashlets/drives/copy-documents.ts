import type { CloudDriveProvider } from '../../app/dashboards/cloud-drive-providers';
import { checkFilesSent } from '../../app/utils/unsent-changes';
import { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { CloudDrive, type FolderOwner } from './cloud-drive';
import { notify, showProgress, tryWithNotice } from './drive-notices';

/** Copies a document, or all documents of a record if they are given as a list, into the record's folder and shows the result. */
export function copyDocuments(
  provider: CloudDriveProvider,
  owner: FolderOwner,
  subject: TarvoBean | BeanCollection,
): Promise<void> {
  const isList = subject instanceof BeanCollection;
  const documents = isList ? subject.models : [subject];
  return tryWithNotice(async () => {
    if (!(await checkFilesSent(documents.map(({ id }) => String(id))))) return;
    const drive = new CloudDrive(provider);
    const message = await showProgress('create', () =>
      drive.copyDocuments(owner, isList ? undefined : subject),
    );
    notify(message || 'LBL_SAVED', 'success');
  });
}
