import { lists } from '../data/lists.ts';
import type { SampleField } from '../module-definition.ts';
import { kindOf } from './field-kinds.ts';

/** Field types that hold a text, which can be empty but never null. */
const TEXTS = new Set(['enum', 'name', 'phone', 'radioenum', 'text', 'url', 'varchar']);

/** Whether a value has exactly the form that the field stores. The server converts none that could be a mistake. */
export function isExact(field: SampleField, value: unknown): boolean {
  const type = field.custom_type ?? field.type;
  if (value === kindOf(field).unset) return true;
  if (type === 'bool') return typeof value === 'boolean';
  if (TEXTS.has(type) && value === null) return false;
  const choices = typeof field.options === 'string' ? lists[field.options]?.en_us : field.options;
  if (!choices || !['enum', 'radioenum', 'multienum'].includes(type)) return true;
  const chosen: unknown[] = Array.isArray(value) ? value : [value];
  return chosen.every((key) => Object.hasOwn(choices, String(key)));
}
