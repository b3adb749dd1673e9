/** Texts are compared without regard to case, as the server does. */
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

/** How the column for a type of field is declared. */
export function getSqlTypeByMetaType(fieldType = ''): string {
  return Object.hasOwn(COLUMN_TYPES, fieldType) ? String(COLUMN_TYPES[fieldType]) : DEFAULT_TEXT_COLUMN_TYPE;
}

/** Field types whose values are lists or objects: they are stored as JSON. */
export const SERIALIZED_TYPES = [
  'email',
  'teamset',
  'multienum',
  'metadata',
  'json',
  'tag',
  'multi-attachments',
  'collection',
];

export const isDateTime = (type = '') => type === 'datetime' || type === 'datetimecombo';
