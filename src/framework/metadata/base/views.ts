import type { ComponentEntry, ViewField, ViewMetadata } from '../metadata-types';

/** A view of one panel with these fields. */
export function defineView(...fields: (string | ViewField)[]): ComponentEntry<ViewMetadata> {
  return { meta: { panels: [{ fields }] } };
}

/** The same, with the records changed last on top. */
export function defineRecentView(...fields: (string | ViewField)[]): ComponentEntry<ViewMetadata> {
  return { meta: { panels: [{ fields }], orderBy: { field: 'date_modified', direction: 'desc' } } };
}
