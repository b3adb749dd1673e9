import { app } from '../app';
import type { ViewField } from '../metadata/metadata-types';

/** Types whose values have no order that the server could sort by. */
const UNSORTABLE_TYPES = new Set(['link', 'collection', 'image', 'file', 'email']);

/** Whether a module's lists can be ordered by the field. What the list's view says about it counts first. */
export function isSortable(module: string, viewField: ViewField): boolean {
  const field = viewField.name ? app.metadata.getField({ module, name: viewField.name }) : undefined;
  const wish = viewField.sortable ?? field?.sortable;
  if (wish !== undefined) return Boolean(wish);
  if (!field || UNSORTABLE_TYPES.has(field.type ?? '')) return false;
  return field.source !== 'non-db' || Boolean(field.sort_on);
}
