import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** What a record keeps of one that it refers to. */
export function describeRelated(record: TarvoBean) {
  const { id, _acl, _erased_fields } = record.attributes;
  return { id, name: getRecordName(record), _acl, _erased_fields };
}
