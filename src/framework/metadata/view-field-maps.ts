import type { ViewField } from './metadata-types';

type Fields = (string | ViewField)[];

/** The fields of a panel by name. */
export function mapByName(fields: Fields): Record<string, ViewField> {
  const named = fields.map((field) => (typeof field === 'string' ? { name: field } : field));
  return Object.fromEntries(named.map((field) => [field.name ?? '', field]));
}

/** The same, with each fieldset replaced by its fields. */
export function flattenViewFields(fields: Fields): Record<string, ViewField> {
  return mapByName(flatten(fields));
}

function flatten(fields: Fields): Fields {
  return fields.flatMap((field) =>
    typeof field === 'object' && field.fields ? flatten(field.fields) : [field],
  );
}
