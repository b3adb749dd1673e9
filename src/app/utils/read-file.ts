import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { logError } from '../logger';
import { getUniqFileName, validateFile } from './files';

/** A file in memory. */
export interface FileContent {
  name: string;
  type: string;
  binary: ArrayBuffer;
}

const ERRORS = new Map<unknown, string>([
  [1, 'ERR_MOBILE_FILE_NOT_SUPPORTED'],
  [2, 'ERR_MOBILE_FILE_NOT_READABLE'],
  [3, 'ERR_MOBILE_FILE_ABORTED'],
  [4, 'ERR_MOBILE_FILE_SECURITY'],
]);

/** Throws an error with a message for the user if a file is too large to be sent. */
export function checkSize(file: Parameters<typeof validateFile>[0]): void {
  const { maxSize } = validateFile(file, { maxSize: true }) ?? {};
  if (maxSize) throw new Error(maxSize);
}

/** Reads a file of any size. Throws an error with a message for the user. */
export async function readContent(file: File): Promise<FileContent> {
  const binary = await file.arrayBuffer().catch((error: unknown) => {
    const { code } = membersOf(error);
    logError(`Failed to read file: [${code}]`);
    throw new Error(app.lang.get(ERRORS.get(code) ?? 'ERR_MOBILE_FILE_READ'));
  });
  return { name: getUniqFileName(file.name), type: file.type, binary };
}

/** Reads a file if it isn't too large. */
export async function loadFile(file: File): Promise<FileContent> {
  checkSize(file);
  return readContent(file);
}

/** The same with callbacks, for extensions. */
export function readFile(
  file: File,
  callback: (error: { message: string } | null, content?: FileContent) => void,
): void {
  loadFile(file).then((content) => callback(null, content), callback);
}
