import { pick } from 'lodash-es';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { getTimestamp } from '../../framework/utils/timing';
import type { SqlRow, SqlValue } from '../../plugins/platform-calls';
import { DEFAULT_TEXT_COLUMN_TYPE, getSqlTypeByMetaType, isDateTime, SERIALIZED_TYPES } from './column-types';

/** What is stored of each file in a list of attachments. Its content isn't. */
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
];

/** A field's value as its column holds it; undefined when it must not be written. */
export function toColumnValue(field: FieldDefinition, value: unknown): SqlValue | undefined {
  const { type = '' } = field;
  if (value === undefined || value === null) return null;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (type === 'collection') return toAttachmentsText(value);
  if (SERIALIZED_TYPES.includes(type)) return JSON.stringify(value);
  if (isDateTime(type)) return toTimestamp(value);
  if (typeof value === 'number') {
    return getSqlTypeByMetaType(type) === DEFAULT_TEXT_COLUMN_TYPE ? String(value) : value;
  }
  return typeof value === 'string' ? toNumber(type, value) : JSON.stringify(value);
}

/** A moment in the one form whose texts are ordered as the moments are. What is no moment stays as it is. */
export function toTimestamp(value: unknown): string {
  const time = value === '' ? Number.NaN : Date.parse(String(value));
  return Number.isNaN(time) ? String(value) : getTimestamp(time);
}

/** The database does the same to texts in such a column: both sides of a comparison have to look alike. */
function toNumber(type: string, text: string): SqlValue {
  const isNumber = getSqlTypeByMetaType(type) !== DEFAULT_TEXT_COLUMN_TYPE && text.trim() !== '';
  return isNumber && Number.isFinite(Number(text)) ? Number(text) : text;
}

/** A list in which a file has no name comes from a form that isn't done with it yet. */
function toAttachmentsText(value: unknown): string | undefined {
  // That is how forms hold such a list.
  const { records = [] } = (value ?? {}) as { records?: Attributes[] };
  if (records.some(({ name }) => !name)) return undefined;
  return JSON.stringify(records.map((record) => pick(record, ATTACHMENT_MEMBERS)));
}

/** A column's value as the field has it. Flags become true and false where the caller asks for it. */
export function toFieldValue(
  { type = '' }: FieldDefinition,
  stored: SqlValue,
  restoresFlags: boolean,
): unknown {
  if (type === 'collection') return { records: parseJson(stored) ?? [], next_offset: -1 };
  if (SERIALIZED_TYPES.includes(type)) return parseJson(stored);
  if (restoresFlags && type === 'bool' && stored !== null) return Boolean(stored);
  return stored;
}

/** The value that a JSON column holds; undefined when it holds none that can be read. */
export function parseJson(stored: SqlValue | undefined): unknown {
  if (typeof stored !== 'string' || !stored) return undefined;
  try {
    return JSON.parse(stored);
  } catch {
    return undefined;
  }
}

/** Access rights as text; nothing when everything is allowed. */
export function toAclText(acl: unknown): string | null {
  const { fields, ...others } = membersOf(acl);
  const isEmpty = !Object.keys(others).length && !Object.keys(membersOf(fields)).length;
  return isEmpty ? null : JSON.stringify(acl);
}

/** A row of which only some columns are wanted, by name. */
export function readText(row: SqlRow, column: string): string {
  return String(row[column] ?? '');
}
