import { isPlainObject } from 'lodash-es';
import type { FileUpload } from '../../api/record-requests';
import type { FieldDefinitions } from '../../metadata/metadata-types';
import { membersOf } from '../../utils/members';
import type { Attributes } from '../model';

/*
 * Tells whether two files are the same. Their names don't: phones and browsers use the same name again and again. Forms, the
 * log of waiting changes and the uploads all ask here.
 */

export interface FileVersion {
  name: string;
  /** Only the server gives a file a revision. */
  revision?: string;
  /** In bytes. */
  size?: number;
}

/** The field that the server describes in other fields of the record. */
const FILE_FIELD = 'filename';
const REVISION = 'document_revision_id';
const SIZES = ['latest_revision_file_size', 'file_size'];

export const FILE_DETAILS = [REVISION, ...SIZES];

/** The fields that tell the files of a module's records apart. */
export function listFileDetails(fields: FieldDefinitions): string[] {
  if (fields[FILE_FIELD]?.type !== 'file') return [];
  return [REVISION, SIZES.find((name) => fields[name]) ?? ''].filter((name) => fields[name]);
}

/** What a record says about the file in a field. A file that the user has chosen is there as a `FileVersion` itself. */
export function getFileVersion(record: Attributes, field: string): FileVersion {
  const value = record[field];
  const { name, revision, size } = isPlainObject(value)
    ? membersOf(value)
    : { name: value, ...(field === FILE_FIELD && describe(record)) };
  return {
    name: String(name ?? ''),
    revision: revision ? String(revision) : undefined,
    size: Number(size) || undefined,
  };
}

function describe(record: Attributes): { revision: unknown; size: unknown } {
  return { revision: record[REVISION], size: SIZES.map((name) => record[name]).find(Boolean) };
}

/** A file that the user has chosen. */
export function toFileVersion({ name = '', binary }: FileUpload['fileData']): FileVersion {
  const { size, byteLength = size } = membersOf(binary);
  return { name, size: Number(byteLength) };
}

/** Files without a revision are the same if they have the same name and size. */
export function isSameFile(one: FileVersion, other: FileVersion): boolean {
  if (one.revision && other.revision) return one.revision === other.revision;
  return one.name === other.name && (!one.size || !other.size || one.size === other.size);
}
