/** Text is compared case-insensitively, as on the server. */
export const DEFAULT_TEXT_COLUMN_TYPE = 'TEXT COLLATE NOCASE';

const COLUMN_TYPES: Record<string, string> = {
  bool: 'INTEGER',
  boolean: 'INTEGER',
  int: 'INTEGER',
  integer: 'INTEGER',
  float: 'REAL',
  double: 'REAL',
  currency: 'REAL',
  decimal: 'REAL',
  discount: 'REAL',
};

/** The column declaration for a type of field. */
export function getSqlTypeByMetaType(fieldType = ''): string {
  return Object.hasOwn(COLUMN_TYPES, fieldType) ? String(COLUMN_TYPES[fieldType]) : DEFAULT_TEXT_COLUMN_TYPE;
}

/** Field types whose values are lists or objects. They are stored as JSON. */
export const SERIALIZED_TYPES = [
  'email',
  'teamset',
  'multienum',
  'metadata',
  'json',
  'tag',
  'locked_fields',
  'multi-attachments',
  'collection',
];

export const isDateTime = (type = '') => type === 'datetime' || type === 'datetimecombo';
