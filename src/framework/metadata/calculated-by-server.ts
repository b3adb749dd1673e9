import type { FieldDefinition } from './metadata-types';

/** Whether only the server's formula sets a field. Users can replace the results of other formulas. */
export function isCalculatedByServer(field?: Pick<FieldDefinition, 'calculated' | 'enforced'>): boolean {
  return Boolean(field?.calculated && field.enforced);
}
