import type { DropdownViews, ViewField } from './metadata-types';

type Fields = (string | ViewField)[];

/**
 * The fields of all views that replace the usual one for some values of a dropdown. The server's data for the view only
 * has the usual ones.
 */
export function listConditionalFields(views: DropdownViews[string] | null): Fields {
  const entries = Object.values(views ?? {}).flatMap((byValue) => Object.values(byValue));
  return entries.flatMap(({ meta }) => meta?.panels?.[0]?.fields ?? []);
}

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
