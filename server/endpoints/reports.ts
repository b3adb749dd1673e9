import { membersOf } from '../../src/framework/utils/members.ts';
import { demand } from '../crm/access.ts';
import { presenterOf, requestedFields } from '../crm/record-answer.ts';
import { cutPage, selectRecords } from '../crm/record-list.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { languageOf } from '../crm/report-groups.ts';
import type { Scope } from '../crm/scope.ts';
import { type Report, reports } from '../data/reports.ts';
import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import { filterOperators } from '../modules/index.ts';
import type { Call } from './call.ts';

/** A saved report, and its records as the user may see them. */
export function openReport({ crm, user }: Call, id: unknown): { report: Report; scope: Scope } {
  const report = reports.get(String(id));
  if (!report) throw new ApiError('not_found', 'There is no such report');
  demand(user, 'list', report.module);
  return { report, scope: { crm, user, module: report.module } };
}

/** The records that match the conditions of a report, or conditions that the user has set instead. */
export function selectReportRecords(
  scope: Scope,
  report: Report,
  filtersDef: unknown,
  groups: object[] = [],
  orderBy = '',
): StoredRecord[] {
  const { Filter_1: conditions } = isObject(filtersDef) ? filtersDef : report.filters_def;
  const filter = [toClause({ operator: 'AND', ...(isObject(conditions) && conditions) }), ...groups];
  return selectRecords(scope, scope.crm.lists.get(scope, orderBy), { filter });
}

/** The records behind a part of a report's chart: those that belong to the given groups. */
export function listReportRecords(call: Call) {
  const { query } = call.request;
  const { report, scope } = openReport(call, call.names.id);
  const filtersDef = query.use_saved_filters === 'true' ? undefined : query.filtersDef;
  const groups = [query.group_filters ?? []].flat().map(toGroupClause);
  const records = selectReportRecords(scope, report, filtersDef, groups, String(query.order_by ?? ''));
  const { items, next_offset } = cutPage(records, query);
  return { next_offset, records: items.map(presenterOf(scope, requestedFields(scope, query))) };
}

/** The definition of a report, and the conditions that users may change when they view it. */
export function readReportFilter(call: Call) {
  const { report, scope } = openReport(call, call.names.id);
  const { module, filters_def, columns } = report;
  const { fields } = scope.crm.schema.module(module);
  const users = [...call.crm.records.all('Users')].map(({ id, full_name }) => [id, full_name]);
  return {
    reportDef: {
      module,
      filters_def,
      display_columns: columns.map((name) => ({ name, label: fields.get(name)?.label[languageOf(scope)] })),
    },
    runtimeOperators: filterOperators,
    users: Object.fromEntries(users),
  };
}

/** Conditions that are joined by an operator, or a single condition. */
function toClause(part: unknown): object {
  const { operator, ...members } = membersOf(part);
  if (operator) return { [operator === 'OR' ? '$or' : '$and']: Object.values(members).map(toClause) };
  const { table_key, name, qualifier_name, input_name0 } = members;
  const isRange = !String(qualifier_name).startsWith('$');
  const condition = isRange ? { $dateRange: qualifier_name } : { [String(qualifier_name)]: input_name0 };
  return { [toFieldPath(`${table_key}:${name}`)]: condition };
}

/** A group with its field and values. A period has its first and last day, and its type: a month or a year. */
function toGroupClause(group: unknown): object {
  const clauses = Object.entries(membersOf(group)).map(([field, values]) => {
    const days = [values].flat().map((day) => String(day).replace(/\b\d\b/g, '0$&'));
    const isPeriod = days.length === 3 && /^\d{4}-\d\d-\d\d$/.test(String(days[0]));
    return [toFieldPath(field), isPeriod ? { $dateBetween: days.slice(0, 2) } : { $in: values }];
  });
  return Object.fromEntries(clauses);
}

/** Reports write `self:name` and `Accounts:contacts:name` for `name` and `contacts.name`. */
function toFieldPath(key: string): string {
  return key.split(':').slice(1).join('.');
}
