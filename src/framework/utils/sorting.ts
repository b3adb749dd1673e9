import { app } from '../app';
import type { ViewField } from '../metadata/metadata-types';

/** Types that the server can't sort by. */
const UNSORTABLE_TYPES = new Set(['link', 'collection', 'image', 'file', 'email']);

/** Whether a module's lists can be sorted by the field. The list view's setting takes precedence. */
export function isSortable(module: string, viewField: ViewField): boolean {
  const field = viewField.name ? app.metadata.getField({ module, name: viewField.name }) : undefined;
  const wish = viewField.sortable ?? field?.sortable;
  if (wish !== undefined) return Boolean(wish);
  if (!field || UNSORTABLE_TYPES.has(field.type ?? '')) return false;
  return field.source !== 'non-db' || Boolean(field.sort_on);
}
