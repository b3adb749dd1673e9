import type { ComponentEntry, ViewField, ViewMetadata } from '../metadata-types';

/** A view with these fields in one panel. */
export function defineView(...fields: (string | ViewField)[]): ComponentEntry<ViewMetadata> {
  return { meta: { panels: [{ fields }] } };
}

/** The same, with the most recently changed records first. */
export function defineRecentView(...fields: (string | ViewField)[]): ComponentEntry<ViewMetadata> {
  return { meta: { panels: [{ fields }], orderBy: { field: 'date_modified', direction: 'desc' } } };
}
