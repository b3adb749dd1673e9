/** A file by what its name and type tell. */
export interface NamedFile {
  name?: string;
  type?: string;
  isImage?: boolean;
}

const IMAGE_EXTENSIONS = ['png', 'jpeg', 'jpg', 'heic', 'bmp', 'ico'];

/** What follows the last dot of a name. */
export function getFileExtension(name = ''): string {
  return name.match(/\.([^.]+)$/)?.[1] ?? '';
}

export function isImage({ isImage, type, name }: NamedFile): boolean {
  if (isImage) return true;
  return type ? type.includes('image') : IMAGE_EXTENSIONS.includes(getFileExtension(name));
}

/** A MIME type for a file of which only the name is known. */
export function buildMimeTypeFromType(file: NamedFile): string {
  const extension = getFileExtension(file.name);
  if (!extension) return 'application/octet-stream';
  return `${isImage(file) ? 'image' : 'application'}/${extension}`;
}

/** "image" for "image/png" when one of the patterns accepts it, such as "image/*"; null when none does. */
export function getFileType(mimeType: string, accepted: string[] = ['*/*']): string | null {
  const parts = mimeType.split('/');
  const isAccepted = accepted.some((pattern) =>
    pattern.split('/').every((part, index) => part === '*' || part === parts[index]),
  );
  return isAccepted ? (parts[0] ?? null) : null;
}
