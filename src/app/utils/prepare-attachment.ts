import { app } from '../../framework/app';
import { isolate } from '../../framework/language/isolate';
import { logError } from '../logger';
import { compressPicture } from './compress-picture';
import { isImage } from './files';
import type { FileContent } from './read-file';

/** Browsers no longer read a file that was changed, moved or deleted after the user had chosen it. */
export class LostFile extends Error {
  constructor(name: string) {
    super(app.lang.get('ERR_MOBILE_FILE_CHANGED', undefined, { name: isolate(name) }));
  }
}

/** Scales a picture down to the size that the user chose. Sends it unchanged if that isn't possible. */
export async function prepareAttachment(file: File): Promise<FileContent> {
  const binary = await file.arrayBuffer().catch((error: unknown) => {
    logError(error);
    throw new LostFile(file.name);
  });
  const content = { name: file.name, type: file.type, binary };
  if (!isImage(file)) return content;
  return compressPicture(content).catch((error: unknown) => {
    logError(error);
    return content;
  });
}
