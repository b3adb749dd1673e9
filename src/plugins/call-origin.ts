import { getRecordName } from '../app/utils/record-names';
import type { Bean } from '../framework/records/bean';
import { getSubpanels } from '../framework/records/relations/subpanels';

/** The record that a call is made from, and its link to the calls where the call can be noted. */
export interface CallOrigin {
  parentModule?: string;
  parentModelId?: string;
  parentModelName?: string;
  link?: string;
}

export function describeCallOrigin(record: Bean): CallOrigin {
  const parentModelName = getRecordName(record);
  const calls = getSubpanels(record.module).find(({ module }) => module === 'Calls');
  if (!calls) return { parentModelName };
  const { link } = calls.context;
  return { parentModelName, parentModule: record.module, parentModelId: record.id, link };
}
