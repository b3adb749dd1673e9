import { getFileOptions } from '../../api/file-options';
import { getRestPath } from '../../api/urls';
import { app } from '../../app';
import type { FieldDefinition } from '../../metadata/metadata-types';
import type { TarvoBean } from '../tarvo-bean';
import { getMultiAttachmentFields } from './multi-attachments';

/** A document of a record, ready to be opened. */
export interface DocumentEntry {
  /** Id of the record of an attachment. */
  id?: string;
  /** The file in the device's own storage. */
  fsEntry?: unknown;
  /** Download address, with a placeholder for the token; absent for a file on the device. */
  url?: string;
  /** Another app opens the file. */
  openExternally?: boolean;
  file_mime_type: string;
  filename: string;
  /** The download sends the token itself. */
  oauth?: boolean;
  /** The field that the file belongs to, or its place in a list. */
  fieldName: string | number;
}

/** Documents, each under the text by which the user knows it. */
export type Documents = Record<string, DocumentEntry>[];

/** A file as the server or the device lists it. */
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
  /** The address is complete: it doesn't lead to a file of the server's interface. */
  nonKorvelURL?: boolean;
  oauth?: boolean;
}

export type FilesByField = Record<string, FileEntry | FileEntry[]>;

/** Bytes. A larger file is too much for the page. */
const LARGEST_OPENED_HERE = 100 * 1024 * 1024;

/** Makes files ready to be opened, as far as the user may read the fields that hold them. */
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
      entry.filename ?? entry.name ?? String(record.get(String(fieldName)) ?? ''),
    ),
    oauth: entry.oauth,
    fieldName,
  };
  return [{ [getLabel(record, entry, size, definition)]: document }];
}

function getLabel(record: TarvoBean, entry: FileEntry, size: number, field?: FieldDefinition): string {
  const key = field?.label ?? field?.vname;
  const name = key
    ? app.lang.get(key, record.module)
    : (entry.name ?? entry.document_revision_filename ?? '');
  return Number.isNaN(size) ? name : `${name} (${formatFileSize(size)})`;
}

function formatFileSize(size: number): string {
  return size > 0 ? String(app.tarvo.utils.humanFileSize(size)) : '0';
}

function getUrl(record: TarvoBean, entry: FileEntry, field: string): string | undefined {
  const uri = entry.uri ?? entry.file_uri;
  if (!uri) return isMultiAttachment(record, field) ? buildAttachmentUrl(record, entry, field) : undefined;
  const path = getRestPath(uri);
  if (entry.nonKorvelURL || !entry.name || !path) return uri;
  return `${app.api.serverUrl}/${path}?platform=${app.config.platform}${getTokenPlaceholder(entry)}`;
}

/** Whoever opens the document puts the present token in its place: this one may have expired by then. */
function getTokenPlaceholder({ oauth }: FileEntry): string {
  if (!app.api.getDownloadToken()) return '&oauth_token={oauth_token}';
  return oauth ? '' : '&download_token={download_token}';
}

function isMultiAttachment(record: TarvoBean, field: string): boolean {
  return getMultiAttachmentFields(record.module)[0]?.name === field;
}

/** Each file of such a field is a record of the module to which the field's link leads. */
function buildAttachmentUrl(record: TarvoBean, entry: FileEntry, field: string): string {
  const group = record.getFieldDefinition(field)?.group;
  const module = (group && record.getFieldDefinition(group)?.module) || record.module;
  const options = { ...getFileOptions(), forceDownload: !app.tarvo.utils.fileUtils.isImage(entry) };
  return app.api.buildFileURL({ module, id: entry.id ?? '', field: 'filename' }, options);
}
