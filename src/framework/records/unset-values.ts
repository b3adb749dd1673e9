import { isEqual } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';

/**
 * Returns the value in the form that a field needs if nobody has set it: an empty text is only right for some types, and
 * servers refuse it for the others. Undefined for a choice without an empty option, which can only keep its default.
 */
export function completeValue(value: unknown, { type, options }: Partial<FieldDefinition> = {}): unknown {
  if (value !== '' && value !== null && !isEqual(value, [''])) return value;
  if (type === 'bool') return false;
  if (type === 'multienum') return [];
  const isChoice = type === 'enum' || type === 'radioenum';
  const hasEmptyOption = typeof options !== 'string' || '' in app.lang.getAppListStrings(options);
  return isChoice && !hasEmptyOption ? undefined : '';
}
