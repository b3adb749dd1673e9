import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';
import type { FieldDefinitions, FilterOperators } from '../../framework/metadata/metadata-types';
import { membersOf } from '../../framework/utils/members';
import { getOperatorType } from '../filters/filter-operators';

/** The fields and operators of a condition's module, used to describe the condition in words. */
export interface Vocabulary {
  module: string;
  fields: FieldDefinitions;
  operators: FilterOperators;
}

/** Describes a condition that the editor has no controls for. */
export function describeClause(clause: object, vocabulary: Vocabulary): string {
  return Object.entries(clause)
    .map(([key, argument]) => {
      if (!Array.isArray(argument)) return describeField(key, argument, vocabulary);
      const parts = argument.map((inner) => describeClause(membersOf(inner), vocabulary));
      const word = key === '$or' ? 'LBL_MOBILE_FILTER_OR' : 'LBL_MOBILE_FILTER_AND';
      return parts.join(` ${app.lang.get(word)} `);
    })
    .join(` ${app.lang.get('LBL_MOBILE_FILTER_AND')} `);
}

function describeField(name: string, argument: unknown, { module, fields, operators }: Vocabulary): string {
  const field = lookUp(fields, name) ?? app.metadata.getField({ module, name });
  const label = app.lang.get(field?.vname ?? name.replace('$', ''), module);
  const comparisons = Object.entries(membersOf(argument));
  if (!comparisons.length) return [label, argument].filter(Boolean).join(': ');
  const labels = operators[getOperatorType(field ?? {})];
  return comparisons
    .map(([operator, value]) => {
      const text = app.lang.get(lookUp(labels, operator) ?? operator.replace('$', ''), 'Filters');
      return [label, text, ...[value].flat().map(String)].filter(Boolean).join(' ');
    })
    .join(` ${app.lang.get('LBL_MOBILE_FILTER_AND')} `);
}
