import { getFileType } from '../../app/utils/files';
import { app } from '../../framework/app';
import type { TarvoField } from '../base/tarvo-field';

/** A file that another app has handed to this one. */
export interface ImportedFileInfo {
  /** Where it lies on the device. */
  fileUrl?: string;
  /** The name to give it. */
  fileName?: string;
  fileMimeType?: string;
  /** The name of the copy that the phone keeps of it. */
  filename?: string;
}

/** Hands the file to a field that takes such files. The phone's copy goes, whatever comes of it. */
export async function importFile(
  field: TarvoField,
  supportedTypes: string[],
  info: ImportedFileInfo,
  take: (file: File) => Promise<unknown>,
): Promise<void> {
  const { fileUrl, fileName = '', fileMimeType: type, filename } = info;
  try {
    if (!fileUrl || !type || !app.acl.hasAccessToModel('edit', field.model, field.name)) return;
    if (getFileType(type, supportedTypes)) {
      const content = await (await fetch(fileUrl)).blob();
      await take(new File([content], fileName, { type }));
    } else {
      field.trigger('file:field:change', app.lang.get('ERR_MOBILE_FILE_NOT_SUPPORTED'), 'error');
    }
  } finally {
    app.deviceServices.removeCachedDoc([{ filename }]);
  }
}
