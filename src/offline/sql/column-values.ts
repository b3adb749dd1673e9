import { pick } from 'lodash-es';
import { isJsonType, isMomentType } from '../../framework/metadata/field-types';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { getTimestamp } from '../../framework/utils/timing';
import type { SqlRow, SqlValue } from '../../plugins/platform-calls';
import { DEFAULT_TEXT_COLUMN_TYPE, getSqlTypeByMetaType } from './column-types';

/** The properties that are stored of each file in a list of attachments. The content isn't among them. */
const ATTACHMENT_MEMBERS = [
  'id',
  'name',
  'filename_guid',
  'filename',
  'file_mime_type',
  'file_size',
  '_link',
  '_module',
  'fsEntry',
  // Where the server takes the content from when it doesn't come from the device.
  'korvel_document_id',
  'upload_id',
  'file_source',
];

/**
 * Begins a flag, a list or an object in a column for text, so that it doesn't come back as text. The fields of extensions
 * have such values. No text begins with this character.
 */
const JSON_MARK = '\u0001';

/** Converts a field's value to its column's value. Returns undefined if the value must not be stored. */
export function toColumnValue(field: FieldDefinition, given: unknown): SqlValue | undefined {
  const { type = '' } = field;
  // In the database, null means that the value isn't known. Servers send it for some empty values.
  if (given === undefined) return null;
  const value = given ?? '';
  const isText = getSqlTypeByMetaType(type) === DEFAULT_TEXT_COLUMN_TYPE;
  if (typeof value === 'boolean' && !isText) return value ? 1 : 0;
  if (type === 'collection') return toAttachmentsText(value);
  if (isJsonType(type)) return JSON.stringify(value);
  if (isMomentType(type)) return toTimestamp(value);
  if (typeof value === 'number') return isText ? String(value) : value;
  if (typeof value === 'string') return isText ? value : toNumber(value);
  return JSON_MARK + JSON.stringify(value);
}

/** Converts a date and time to a format in which the text sorts by time. Leaves other values unchanged. */
export function toTimestamp(value: unknown): string {
  const time = value === '' ? Number.NaN : Date.parse(String(value));
  return Number.isNaN(time) ? String(value) : getTimestamp(time);
}

/** The database converts text in such a column too, and both sides of a comparison must look alike. */
function toNumber(text: string): SqlValue {
  return text.trim() !== '' && Number.isFinite(Number(text)) ? Number(text) : text;
}

/** If a file has no name, the form isn't finished with the list yet. */
function toAttachmentsText(value: unknown): string | undefined {
  // Forms hold the list in this format.
  const { records = [] } = (value ?? {}) as { records?: Attributes[] };
  if (records.some(({ name }) => !name)) return undefined;
  return JSON.stringify(records.map((record) => pick(record, ATTACHMENT_MEMBERS)));
}

/** Converts a column's value to the field's value. Flags become booleans if the caller asks for it. */
export function toFieldValue(
  { type = '' }: FieldDefinition,
  stored: SqlValue,
  restoresFlags: boolean,
): unknown {
  if (type === 'collection')
    return stored === null ? null : { records: parseJson(stored) ?? [], next_offset: -1 };
  if (isJsonType(type)) return parseJson(stored);
  if (typeof stored === 'string' && stored.startsWith(JSON_MARK)) return parseJson(stored.slice(1));
  if (restoresFlags && type === 'bool' && stored !== null) return Boolean(stored);
  return stored;
}

/** Parses the value of a JSON column; undefined if it can't be parsed. */
export function parseJson(stored: SqlValue | undefined): unknown {
  if (typeof stored !== 'string' || !stored) return undefined;
  try {
    return JSON.parse(stored);
  } catch {
    return undefined;
  }
}

/** Access rights as text; null if everything is allowed. */
export function toAclText(acl: unknown): string | null {
  const { fields, ...others } = membersOf(acl);
  const isEmpty = !Object.keys(others).length && !Object.keys(membersOf(fields)).length;
  return isEmpty ? null : JSON.stringify(acl);
}

/** Reads a column with names of fields. */
export function readNames(row: SqlRow | undefined, column: string): string[] {
  const names = parseJson(row?.[column]);
  return Array.isArray(names) ? names.map(String) : [];
}

/** Reads a text column from a row. */
export function readText(row: SqlRow, column: string): string {
  return String(row[column] ?? '');
}
