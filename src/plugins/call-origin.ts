import type { Bean } from '../framework/records/bean';
import { getRecordName } from '../framework/records/record-names';
import { getSubpanels } from '../framework/records/relations/subpanels';

/** The record that a call is made from, and its link to calls if it has one. */
export interface CallOrigin {
  parentModule?: string;
  parentModelId?: string;
  parentModelName?: string;
  link?: string;
}

export function describeCallOrigin(record: Bean): CallOrigin {
  return {
    parentModule: record.module,
    parentModelId: record.id,
    parentModelName: getRecordName(record),
    link: getSubpanels(record.module).find(({ module }) => module === 'Calls')?.context.link,
  };
}
