import type { CloudDriveProvider } from '../../app/dashboards/cloud-drive-providers';
import { app } from '../../framework/app';
import { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { checkFilesSent } from '../../offline/check-sent';
import { CloudDrive, type FolderOwner } from './cloud-drive';
import { notify, showProgress, tryWithNotice } from './drive-notices';

/** Copies a document, or all documents of a record if they are given as a list, into the record's folder and shows the result. */
export function copyDocuments(
  provider: CloudDriveProvider,
  owner: FolderOwner,
  subject: TarvoBean | BeanCollection,
): Promise<void> {
  const isList = subject instanceof BeanCollection;
  return tryWithNotice(async () => {
    const documents = isList ? await readAll(owner, subject) : [subject];
    if (!(await checkFilesSent(documents.map(({ id }) => String(id))))) return;
    const drive = new CloudDrive(provider);
    const message = await showProgress('create', () =>
      drive.copyDocuments(owner, isList ? undefined : subject),
    );
    if (message !== undefined) notify(message || 'LBL_SAVED', 'success');
  });
}

/** The server copies all documents of the record, also those that the list hasn't loaded or that its search leaves out. */
async function readAll({ module, id }: FolderOwner, { link }: BeanCollection): Promise<TarvoBean[]> {
  const record = app.data.createBean(module, { id });
  const documents = app.data.createRelatedCollection(record, link?.name ?? 'documents');
  const limit = app.config.massUpdate.fetchAllLimit;
  await documents.fetchAsync({ fields: ['id'], limit, message: null, params: { skipOfflineSave: true } });
  return documents.models;
}
