import { logError } from '../../app/logger';
import { identifyFile } from '../../app/utils/identify-file';
import { app } from '../../framework/app';
import type { TarvoField } from '../base/tarvo-field';

/** A file that another app shared with this one. */
export interface ImportedFileInfo {
  /** The location of the file on the device. */
  fileUrl?: string;
  /** The name for the file. */
  fileName?: string;
  fileMimeType?: string;
  /** The name of the phone's temporary copy. */
  filename?: string;
}

/** Passes the file to a field, which checks it. Deletes the phone's copy in any case. */
export async function importFile(
  field: TarvoField,
  info: ImportedFileInfo,
  take: (file: File) => Promise<unknown>,
): Promise<void> {
  const { fileUrl, filename } = info;
  try {
    if (!fileUrl || !app.acl.hasAccessToModel('edit', field.model, field.name)) return;
    const file = await readOrTell(info);
    if (file) await take(file);
  } finally {
    app.deviceServices.removeCachedDoc([{ filename }]);
  }
}

export async function fetchFile({
  fileUrl = '',
  fileName = '',
  fileMimeType: type,
}: ImportedFileInfo): Promise<File> {
  const content = await (await fetch(fileUrl)).blob();
  return identifyFile(new File([content], fileName, { type }));
}

/** Tells the user if the file can't be read. */
async function readOrTell(info: ImportedFileInfo): Promise<File | undefined> {
  try {
    return await fetchFile(info);
  } catch (error) {
    logError(`Failed to read a shared file: ${error}`);
    const messages = app.lang.get('ERR_MOBILE_FILE_READ');
    app.alert.show('file_import_error', { level: 'error', messages, autoClose: true });
  }
}
