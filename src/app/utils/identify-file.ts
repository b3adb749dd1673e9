/** The first bytes of the types that the app treats in their own way, one character for each byte. */
const STARTS: [start: RegExp, type: string][] = [
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^\x89PNG/, 'image/png'],
  [/^GIF8/, 'image/gif'],
  [/^RIFF.{4}WEBP/s, 'image/webp'],
  [/^.{4}ftypavi/s, 'image/avif'],
  [/^.{4}ftyp(he|mif1|msf1)/s, 'image/heic'],
  [/^%PDF-/, 'application/pdf'],
];

/**
 * Returns a file that the user has chosen with its type. Many systems don't know the type of an iPhone's photo, or call
 * it by the name of its format family. The content tells it then.
 */
export async function identifyFile(file: File): Promise<File> {
  if (!['', 'application/octet-stream', 'image/heif'].includes(file.type)) return file;
  // A file that can't be read fails again, with a message, when its content is needed.
  const start = await file
    .slice(0, 12)
    .arrayBuffer()
    .catch(() => new ArrayBuffer());
  const text = String.fromCharCode(...new Uint8Array(start));
  const [, type] = STARTS.find(([pattern]) => pattern.test(text)) ?? [];
  return type ? new File([file], file.name, { type, lastModified: file.lastModified }) : file;
}
