import type { ViewField, ViewMetadata } from '../../src/framework/metadata/metadata-types.ts';

/**
 * The fields of a list. The shown ones fill an item in this order: title, top right, two below the title,
 * lower right. The others can be added by the user, and sorted by.
 */
export function listView(shown: string[], others: string[], orderBy: string): ViewMetadata {
  const [field = 'name', direction] = orderBy.split(':');
  return {
    panels: [
      {
        fields: [
          ...shown.map((name) => ({ name, default: true })),
          ...others.map((name) => ({ name, default: false })),
        ],
      },
    ],
    orderBy: { field, direction: direction === 'desc' ? 'desc' : 'asc' },
  };
}

/** The fields of a record on a detail or edit screen, from top to bottom. */
export function recordView(...fields: (string | ViewField)[]): ViewMetadata {
  return { panels: [{ fields }] };
}

/** What colleagues have said about a record, for detail screens. */
export const comments: ViewField = { name: 'commentlog', type: 'commentlog' };

/** Who touched a record and when, for the end of detail screens. */
export const history = ['date_modified', 'modified_by_name', 'date_entered', 'created_by_name'];
