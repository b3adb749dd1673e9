import { getFileOptions } from '../../api/file-options';
import { getRestPath } from '../../api/urls';
import { app } from '../../app';
import type { FieldDefinition } from '../../metadata/metadata-types';
import type { TarvoBean } from '../tarvo-bean';
import { getMultiAttachmentFields } from './multi-attachments';

/** A document of a record that's ready to open. */
export interface DocumentEntry {
  /** Id of the attachment's record. */
  id?: string;
  /** The file in the device's storage. */
  fsEntry?: unknown;
  /** Download URL with a placeholder for the token. Missing for a file on the device. */
  url?: string;
  /** Whether another app has to open the file. */
  openExternally?: boolean;
  file_mime_type: string;
  filename: string;
  /** Whether the download sends the token itself. */
  oauth?: boolean;
  /** The field that contains the file, or its index in a list. */
  fieldName: string | number;
}

/** Documents, each with its label as the key. */
export type Documents = Record<string, DocumentEntry>[];

/** A file in the file list of the server or the device. */
export interface FileEntry {
  id?: string;
  name?: string;
  filename?: string;
  document_revision_filename?: string;
  uri?: string;
  file_uri?: string;
  'content-length'?: number | string;
  'content-type'?: string;
  file_mime_type?: string;
  type?: string;
  fsEntry?: unknown;
  openExternally?: boolean;
  /** The URL is complete and doesn't point to a file of the REST interface. */
  nonKorvelURL?: boolean;
  oauth?: boolean;
}

export type FilesByField = Record<string, FileEntry | FileEntry[]>;

/** In bytes. The page can't open larger files itself. */
const LARGEST_OPENED_HERE = 100 * 1024 * 1024;

/** Prepares files for opening, if the user may read the fields that contain them. */
export function toDocuments(record: TarvoBean, files: FilesByField, fields: FieldDefinition[]): Documents {
  return Object.entries(files).flatMap(([name, content]) => {
    if (Array.isArray(content)) {
      return content.flatMap((entry, index) => toDocument(record, entry, name, index));
    }
    const field = fields.find((definition) => definition.name === name);
    if (!field && record.module !== 'Documents') return [];
    return toDocument(record, content, name, name, field);
  });
}

function toDocument(
  record: TarvoBean,
  entry: FileEntry,
  field: string,
  fieldName: string | number,
  definition?: FieldDefinition,
): Documents {
  const url = entry.fsEntry ? undefined : getUrl(record, entry, field);
  if (!url && !entry.fsEntry) return [];
  const size = Number(entry['content-length'] ?? Number.NaN);
  const type = entry.type ?? app.tarvo.utils.fileUtils.buildMimeTypeFromType(entry);
  const document: DocumentEntry = {
    id: entry.id,
    fsEntry: entry.fsEntry,
    url,
    openExternally: entry.openExternally || size > LARGEST_OPENED_HERE,
    file_mime_type: String(
      entry.file_mime_type || entry['content-type'] || record.get('file_mime_type') || type || '',
    ),
    filename: app.tarvo.utils.sanitizeFileName(
      entry.filename ?? getName(entry) ?? String(record.get(String(fieldName)) ?? ''),
    ),
    oauth: entry.oauth,
    fieldName,
  };
  return [{ [getLabel(record, entry, size, definition)]: document }];
}

/** A revision of a document has the name in another member. */
function getName({ name, document_revision_filename }: FileEntry): string | undefined {
  return name ?? document_revision_filename;
}

function getLabel(record: TarvoBean, entry: FileEntry, size: number, field?: FieldDefinition): string {
  const key = field?.label ?? field?.vname;
  const name = key ? app.lang.get(key, record.module) : (getName(entry) ?? '');
  return Number.isNaN(size) ? name : `${name} (${formatFileSize(size)})`;
}

function formatFileSize(size: number): string {
  return size > 0 ? String(app.tarvo.utils.humanFileSize(size)?.toString(true)) : '0';
}

function getUrl(record: TarvoBean, entry: FileEntry, field: string): string | undefined {
  const uri = entry.uri ?? entry.file_uri;
  if (!uri) return isMultiAttachment(record, field) ? buildAttachmentUrl(record, entry, field) : undefined;
  const path = getRestPath(uri);
  if (entry.nonKorvelURL || !getName(entry) || !path) return uri;
  return `${app.api.serverUrl}/${path}?platform=${app.config.platform}${getTokenPlaceholder(entry)}`;
}

/** The current token is inserted when the document is opened, because this one may have expired by then. */
function getTokenPlaceholder({ oauth }: FileEntry): string {
  if (!app.api.getDownloadToken()) return '&oauth_token={oauth_token}';
  return oauth ? '' : '&download_token={download_token}';
}

function isMultiAttachment(record: TarvoBean, field: string): boolean {
  return getMultiAttachmentFields(record.module)[0]?.name === field;
}

/** Each file in such a field is a record of the module that the field's link leads to. */
function buildAttachmentUrl(record: TarvoBean, entry: FileEntry, field: string): string {
  const group = record.getFieldDefinition(field)?.group;
  const module = (group && record.getFieldDefinition(group)?.module) || record.module;
  const options = { ...getFileOptions(), forceDownload: !app.tarvo.utils.fileUtils.isImage(entry) };
  return app.api.buildFileURL({ module, id: entry.id ?? '', field: 'filename' }, options);
}
