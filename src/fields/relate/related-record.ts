import { isEmpty } from 'lodash-es';
import { app } from '../../framework/app';
import { getRecordName, isNameErased } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

/** The data that a record stores about a related record. */
export function describeRelated(record: TarvoBean) {
  const { id, _acl, _erased_fields } = record.attributes;
  return { id, name: getRecordName(record), _acl, _erased_fields };
}

/** Whether the name of a related record was erased, according to the data that a record stores about it. */
export function isRelatedNameErased(module: string, related: unknown): boolean {
  const values = membersOf(related);
  return !isEmpty(values._erased_fields) && isNameErased(app.data.createBean(module, values));
}
