/*
 * Updates or deletes many records of one module in a single request. Both handlers hand changeMany
 * a plan, which checks one record and returns the function that changes it. All plans are made
 * before the first of these functions runs.
 */
import { demand } from '../crm/access.ts';
import { planSave } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import { type Call, scopeOf } from './call.ts';

/** Sets the same values on many records. */
export function updateMany(call: Call) {
  return changeMany(call, (record, values) => planSave(scopeOf(call), record, values));
}

export function deleteMany(call: Call) {
  const { crm, user } = call;
  return changeMany(call, (record) => {
    demand(user, 'delete', record._module, record);
    return () => crm.records.remove(record);
  });
}

type Plan = (record: StoredRecord, values: Record<string, unknown>) => () => void;

/**
 * Changes the records that the user may change, and counts the others. Throws before the first change if a value is
 * invalid.
 */
function changeMany({ crm, user, names, request }: Call, plan: Plan) {
  // The IDs are taken out here, so that they aren't saved as a value of the records.
  const { uid, ...values } = bodyMembers(bodyMembers(request.body).massupdate_params);
  if (!Array.isArray(uid)) throw new ApiError('missing_parameter', 'The records are not named');
  demand(user, 'massupdate', names.module);

  const changes = uid.map((id) => {
    try {
      return plan(crm.records.get(names.module, id), values);
    } catch (error) {
      // A record that is missing or forbidden is skipped; other errors end the request. With three
      // IDs of which one is unknown, two records change and failed is 1.
      if (error instanceof ApiError && (error.status === 403 || error.status === 404)) return undefined;
      throw error;
    }
  });
  for (const change of changes) change?.();
  return { status: 'done', failed: changes.filter((change) => !change).length };
}
