import { demand } from '../crm/access.ts';
import { presenterOf } from '../crm/record-answer.ts';
import { selectRecords } from '../crm/record-list.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import { type Call, scopeOf } from './call.ts';

/** Finds possible duplicates of a new record: their names begin alike, or they share an email address. */
export function findDuplicates(call: Call) {
  const { crm, user, request } = call;
  const scope = scopeOf(call);
  demand(user, 'list', scope.module);
  const { id, name, first_name, last_name, email } = bodyMembers(request.body);
  const sameName = [{ first_name: first_name || { $empty: '' } }, { last_name: { $starts: last_name } }];
  const entries = (Array.isArray(email) ? email : []).filter(isObject);
  const addresses = entries.flatMap(({ email_address }) => (email_address ? [String(email_address)] : []));
  const signs = [
    ...(last_name ? [{ $and: sameName }] : []),
    ...(name && !last_name ? [{ name: { $starts: name } }] : []),
    ...(addresses.length > 0 ? [{ email: { $in: addresses } }] : []),
  ];
  if (signs.length === 0) return { records: [], next_offset: -1 };

  const records = selectRecords(scope, crm.records.all(scope.module), { filter: [{ $or: signs }] });
  return { records: records.filter((record) => record.id !== id).map(presenterOf(scope)), next_offset: -1 };
}
