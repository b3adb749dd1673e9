import type { ViewField, ViewMetadata } from '../../src/framework/metadata/metadata-types.ts';

/**
 * The fields of a list. The visible ones fill a row in this order: title, top right, two below the title, lower right.
 * Users can add the other ones, and sort by them.
 */
export function listView(shown: (string | ViewField)[], others: string[], orderBy: string): ViewMetadata {
  const [field = 'name', direction] = orderBy.split(':');
  const toField = (given: string | ViewField) => (typeof given === 'string' ? { name: given } : given);
  return {
    panels: [
      {
        fields: [
          ...shown.map((each) => ({ ...toField(each), default: true })),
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

/** Comments by colleagues on a record, for detail screens. */
export const comments: ViewField = { name: 'commentlog', type: 'commentlog' };

/** Who created and changed a record and when, for the end of detail screens. */
export const history = ['date_modified', 'modified_by_name', 'date_entered', 'created_by_name'];
