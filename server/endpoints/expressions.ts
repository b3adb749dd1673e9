import { demand } from '../crm/access.ts';
import { readRelatedValues } from '../crm/related-values.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers, isObject, parseJson } from '../http/api-request.ts';
import type { Call } from './call.ts';

/**
 * The values of related records that a record's formulas need. Older clients send the list of requests as JSON in the
 * address.
 */
export function listRelatedValues({ crm, user, names, request }: Call) {
  const { query, body, method } = request;
  const asked =
    method === 'GET' ? { ...query, fields: parseJson(String(query.fields ?? '[]')) } : bodyMembers(body);
  const module = crm.schema.module(String(asked.module)).name;
  const record = crm.records.get(module, names.id);
  demand(user, 'view', module, record);
  if (!Array.isArray(asked.fields)) {
    throw new ApiError('missing_parameter', 'The list of fields is missing');
  }
  return readRelatedValues({ crm, user, module }, record, asked.fields.filter(isObject));
}
