import { without } from 'lodash-es';
import { buildFilterDef, buildNameFilter } from '../../app/utils/model-search';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { FilterClause } from '../../framework/records/filter-clause';
import { getRecordName } from '../../framework/records/record-names';
import type { FetchOptions } from '../../framework/records/sync-options';
import type { SearchTerm } from './search-term';
import type { TaggedRecord } from './tagged-text';

/** A record that the user can mention in a post. */
export interface Match extends TaggedRecord {
  /** A colleague without access to the record that the post is about. */
  hasNoAccess: boolean;
}

const LIMIT = 8;
const NAME_FIELDS = ['name', 'first_name', 'last_name'];

/** Finds colleagues by the name typed after "@", or records of any module after "#". */
export async function findRecords(
  { trigger, term }: SearchTerm,
  subject: { module?: string; id?: string },
): Promise<Match[]> {
  const found = await (trigger === '@'
    ? load(app.data.createBeanCollection('Users'), {
        filter: [buildUserFilter(term)],
        params: { has_access_module: subject.module, has_access_record: subject.id },
      })
    : load(app.data.createMixedBeanCollection(), {
        query: term,
        fields: ['name'],
        module_list: without(app.metadata.getModuleNames({ filter: 'visible' }), 'Employees', 'Users'),
        params: { search_fields: NAME_FIELDS.join(',') },
      }));
  return found.map((record) => ({
    module: record.module,
    id: String(record.id),
    name: getRecordName(record),
    hasNoAccess: record.get('has_access') === false,
  }));
}

function buildUserFilter(term: string): FilterClause {
  const isActive = buildFilterDef('status', '$not_equals', 'Inactive');
  return { $and: [isActive, buildNameFilter(['first_name', 'last_name'], '$starts', term)] };
}

/** Always asks the server, because the device only has some of the records. */
function load(collection: BeanCollection, options: FetchOptions<BeanCollection>): Promise<BeanCollection> {
  collection.offlineReadDisabled = true;
  return collection.fetchAsync({ limit: LIMIT, message: null, ...options });
}
