import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** The data that a record stores about a related record. */
export function describeRelated(record: TarvoBean) {
  const { id, _acl, _erased_fields } = record.attributes;
  return { id, name: getRecordName(record), _acl, _erased_fields };
}
