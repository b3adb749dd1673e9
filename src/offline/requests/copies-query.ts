import type { QueryParams } from '../../framework/api/record-requests';
import type { StoredRecords } from '../storage/offline-storage';
import { joinFields } from './join-fields';

/** Asks for complete copies of some records, and which of them were deleted. */
export function buildCopiesQuery(
  records: StoredRecords,
  module: string,
  ids: string[],
): QueryParams & { max_num: number } {
  const { fields, collectionFields } = records.getStoredFields(module);
  return {
    fields: joinFields([...fields, ...collectionFields]),
    deleted: true,
    filter: [{ id: { $in: ids } }],
    max_num: ids.length,
  };
}
