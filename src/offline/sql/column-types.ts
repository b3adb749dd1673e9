import { isFlagType, isNumberType, isWholeNumberType } from '../../framework/metadata/field-types';

/** Text is compared case-insensitively, as on the server. */
export const DEFAULT_TEXT_COLUMN_TYPE = 'TEXT COLLATE NOCASE';

/** The column declaration for a type of field. */
export function getSqlTypeByMetaType(fieldType = ''): string {
  if (isFlagType(fieldType) || isWholeNumberType(fieldType)) return 'INTEGER';
  return isNumberType(fieldType) ? 'REAL' : DEFAULT_TEXT_COLUMN_TYPE;
}
