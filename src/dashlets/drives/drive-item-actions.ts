import { app } from '../../framework/app';
import { downloadFile } from '../../plugins/download-file';
import { letServerCreate } from '../../views/actions/let-server-create';
import type { CloudDrive, DriveItem, FolderOwner } from './cloud-drive';
import { notify, showProgress } from './drive-notices';

interface Subject {
  drive: CloudDrive;
  item: DriveItem;
  /** The record whose folder is open. */
  owner: FolderOwner;
}

/** An action on a file or folder of a drive. */
export interface DriveItemAction {
  label: string;
  isVisible?(item: DriveItem): boolean;
  /** Returns true if the folder has changed. */
  run(subject: Subject): Promise<unknown>;
  isDestructive?: boolean;
}

const isFile = ({ isFolder }: DriveItem): boolean => !isFolder;

const canCreateDocuments = (): boolean =>
  ['access', 'edit', 'list'].every((right) => app.acl.hasAccess(right, 'Documents'));

const itemActions: DriveItemAction[] = [
  { label: 'LBL_DRIVE_SHARE_LINK', run: shareLink },
  { label: 'LBL_DOWNLOAD_DRIVE_FILE', isVisible: isFile, run: download },
  {
    label: 'LBL_CREATE_KORVEL_DOCUMENT',
    isVisible: (item) => isFile(item) && canCreateDocuments(),
    run: createDocument,
  },
  { label: 'LBL_DELETE', run: deleteItem, isDestructive: true },
];

export function getCloudDriveActions(item: DriveItem): DriveItemAction[] {
  return itemActions.filter(({ isVisible }) => isVisible?.(item) ?? true);
}

async function shareLink({ drive, item }: Subject): Promise<void> {
  const url = drive.rules.hasLinks ? item.webViewLink : await showProgress('read', () => drive.share(item));
  if (url) app.deviceServices.shareUrl(url, { subject: '', body: item.name });
}

async function download({ drive, item }: Subject): Promise<void> {
  if (item.downloadUrl) {
    await downloadFile(item.downloadUrl);
    return;
  }
  const content = await showProgress('read', () => drive.download(item));
  const fileName = item.name || 'unknown';
  const file = app.isNative
    ? await app.localFileStore.saveFile({ fileName, content, useCacheFolder: true })
    : undefined;
  const document = {
    // The viewer deletes the file with this name. That of the drive can lead to another folder.
    filename: file?.name ?? fileName,
    file_mime_type: content.type,
    fsEntry: file ?? content,
    deleteOnClose: true,
    fieldName: '',
  };
  await app.deviceServices.openDoc([{ [fileName]: document }]);
}

async function createDocument({ drive, item, owner }: Subject): Promise<void> {
  const isCreated = await letServerCreate({
    module: 'Documents',
    name: `document ${drive.type} ${item.id} ${owner.id}`,
    send: () => showProgress('create', () => drive.createDocument(item, owner)).then(() => true),
  });
  if (isCreated) notify('LBL_DRIVE_DOCUMENT_CREATED', 'success');
}

async function deleteItem({ drive, item }: Subject): Promise<boolean> {
  const action = app.lang.get('LBL_DELETE');
  const question = app.lang.get('LBL_DRIVE_DELETE_CONFIRM');
  const isWanted = await app.dialogs.showConfirm(question, { title: item.name, action, isDestructive: true });
  if (isWanted) await showProgress('delete', () => drive.delete(item));
  return isWanted;
}
