import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { humanFileSize } from './file-size';

/** The name and type of a file. */
export interface NamedFile {
  name?: string;
  type?: string;
  isImage?: boolean;
}

const IMAGE_EXTENSIONS = ['png', 'jpeg', 'jpg', 'heic', 'bmp', 'ico'];

/** Returns the part of a name after the last dot. */
export function getFileExtension(name = ''): string {
  return name.match(/\.([^.]+)$/)?.[1] ?? '';
}

export function isImage({ isImage, type, name }: NamedFile): boolean {
  if (isImage) return true;
  return type ? type.includes('image') : IMAGE_EXTENSIONS.includes(getFileExtension(name));
}

/** Guesses a MIME type from the file's name. */
export function buildMimeTypeFromType(file: NamedFile): string {
  const extension = getFileExtension(file.name);
  if (!extension) return 'application/octet-stream';
  return `${isImage(file) ? 'image' : 'application'}/${extension}`;
}

/** Returns "image" for "image/png" if one of the patterns matches, such as "image/*". Returns null if none does. */
export function getFileType(mimeType: string, accepted: string[] = ['*/*']): string | null {
  const parts = mimeType.split('/');
  const isAccepted = accepted.some((pattern) =>
    pattern.split('/').every((part, index) => part === '*' || part === parts[index]),
  );
  return isAccepted ? (parts[0] ?? null) : null;
}

/** When a file is too large, the phone passes a placeholder file with this name instead. */
export const _fileIsTooBigMessage = '9f2e903a-5bd9-4c8f-a822-83c125c43e5f';

interface FileRules {
  /** Maximum size in bytes, or true for the configured limit. */
  maxSize?: boolean | number;
  /** Accepted patterns, such as "image/*". */
  mimeType?: string[];
}

/** Returns the errors of a file by rule, or nothing if the file is valid. */
export function validateFile(
  file: Pick<File, 'name' | 'type' | 'size'>,
  { maxSize, mimeType }: FileRules,
): Record<string, string> | null {
  const errors: Record<string, string> = {};
  const limit = typeof maxSize === 'number' ? maxSize : app.config.files.fileSizeLimit * 1024 * 1024;
  if (maxSize && (file.size > limit || file.name === _fileIsTooBigMessage)) {
    const size = humanFileSize(limit, true)?.toString(true) ?? '';
    errors.maxSize = app.lang.get('ERR_MOBILE_FILE_SIZE_LIMIT_EXCEEDED', undefined, { size });
  }
  // A phone doesn't know the type of every file.
  if (mimeType && getFileType(file.type, mimeType) === null) {
    errors.mimeType = app.lang.get('ERR_MOBILE_FILE_NOT_SUPPORTED');
  }
  return Object.keys(errors).length ? errors : null;
}

/** Adds the time to the name, because an iPhone calls every photo "image.jpg". */
export function getUniqFileName(name: string, { isCameraOnly = false } = {}): string {
  const end = name.lastIndexOf('.');
  const [base, extension] = end < 0 ? [name, ''] : [name.slice(0, end), name.slice(end)];
  return app.platform.ios && (!isCameraOnly || base === 'image') ? `${base}_${Date.now()}${extension}` : name;
}

/** Returns whether a value is the content of a file, or contains it. */
export function isBlob(value: unknown): boolean {
  return value instanceof Blob || Boolean(membersOf(value).blob);
}

export async function convertBlobToBuffer(value: Blob | ArrayBuffer): Promise<ArrayBuffer> {
  return value instanceof Blob ? value.arrayBuffer() : value;
}

export function convertBufferToBlob(value: Blob | ArrayBuffer, type?: string): Blob {
  return value instanceof Blob ? value : new Blob([value], { type });
}
