import { demand } from '../crm/access.ts';
import { presenterOf, requestedFields } from '../crm/record-answer.ts';
import { cutPage, selectRecords } from '../crm/record-list.ts';
import { reports } from '../data/reports.ts';
import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import type { Call } from './call.ts';

/** The records behind a part of a report's chart: those of the report that belong to the given groups. */
export function listReportRecords({ crm, user, names, request }: Call) {
  const report = reports.get(names.id);
  if (!report) throw new ApiError('not_found', 'There is no such report');
  const { query } = request;
  const scope = { crm, user, module: report.module };
  demand(user, 'list', scope.module);

  const isChanged = query.use_saved_filters !== 'true' && isObject(query.filtersDef);
  const { Filter_1: conditions = { operator: 'AND' } } = isChanged
    ? Object(query.filtersDef)
    : report.filters_def;
  const filter = [toClause(conditions), ...[query.group_filters ?? []].flat().map(toGroupClause)];
  const ordered = crm.lists.get(scope, String(query.order_by ?? ''));
  const { items, next_offset } = cutPage(selectRecords(scope, ordered, { filter }), query);
  return { next_offset, records: items.map(presenterOf(scope, requestedFields(scope, query))) };
}

/** Conditions that are joined by a word, or a single one. */
function toClause(part: unknown): object {
  const { operator, ...members } = Object(part);
  if (operator) return { [operator === 'OR' ? '$or' : '$and']: Object.values(members).map(toClause) };
  const { table_key, name, qualifier_name, input_name0 } = members;
  const isRange = !String(qualifier_name).startsWith('$');
  const condition = isRange ? { $dateRange: qualifier_name } : { [qualifier_name]: input_name0 };
  return { [toFieldPath(`${table_key}:${name}`)]: condition };
}

/** A group by its field and value. A period has its first and last day, and says what it is: a month or a year. */
function toGroupClause(group: unknown): object {
  const clauses = Object.entries(Object(group)).map(([field, values]) => {
    const [first, last, period] = [values].flat();
    const days = [first, last].map((day) => String(day).replace(/\b\d\b/g, '0$&'));
    return [toFieldPath(field), period ? { $dateBetween: days } : { $in: values }];
  });
  return Object.fromEntries(clauses);
}

/** Reports write `self:name` and `Accounts:contacts:name` for `name` and `contacts.name`. */
function toFieldPath(key: string): string {
  return key.split(':').slice(1).join('.');
}
