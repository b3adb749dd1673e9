/*
 * Answers a report as a table, in one of three shapes that its `reportType` decides. The records
 * are selected and sorted first, and the grand total is worked out from all of them, before any
 * page is cut. A summary gets one row of figures for each innermost group, a detailed summary gets
 * nested groups that hold their records, and other reports get a page of records. The last two
 * share one row writer, which applies the user's rights and formats to each cell.
 */
import dayjs from 'dayjs';
import { formatDate } from '../../src/framework/format/date-formats.ts';
import { mayField } from '../crm/access.ts';
import { isEmpty, toFlag } from '../crm/field-kinds.ts';
import { nameFormatOf, readerOf } from '../crm/field-readers.ts';
import { cutPage } from '../crm/record-list.ts';
import { sortRecords } from '../crm/record-order.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { type Group, groupRecords, languageOf, summarize } from '../crm/report-groups.ts';
import type { Scope } from '../crm/scope.ts';
import { currencies } from '../data/currencies.ts';
import { lists } from '../data/index.ts';
import type { Grouping, Report, Summary } from '../data/reports.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import { fieldLabelKey } from '../metadata/module-metadata.ts';
import type { Call } from './call.ts';
import { labelOf, writeFigure, writeNumber } from './report-chart.ts';
import { openReport, selectReportRecords } from './reports.ts';

/**
 * Looked up with ids from records. In a Map, an id such as `constructor` finds nothing, where a
 * plain object would return an inherited member.
 */
const symbols = new Map(Object.entries(currencies));

/**
 * `id` is set only for the `name` column, where the cell links to its record.
 */
interface Cell {
  value: unknown;
  id?: string;
}

/** The rows of a report: pages of records, groups with their figures, or the records of each group. */
export function readReportTable(call: Call) {
  const body = bodyMembers(call.request.body);
  const { report, scope } = openReport(call, body.record);
  // An empty `orderBy` list still wins over `summaryOrderBy`, since `??` passes over only null and
  // undefined. Entries that are not objects are dropped.
  const orderBy = [body.orderBy ?? body.summaryOrderBy ?? []].flat().filter(isObject);
  const records = sortReport(scope, selectReportRecords(scope, report, body.filtersDef), orderBy);
  const { reportType, module } = report;
  // Only the first summary has a grand total. Without summaries, `grandTotal` is undefined.
  const [summary] = report.summaries;
  const grandTotal = summary && [
    {
      vname: summaryKey(summary),
      module,
      value: writeFigure(scope, summarize(scope, summary, records), summary.name),
    },
  ];
  const shared = { reportType, orderBy };

  if (reportType === 'summary') {
    const rows = summaryRows(scope, records, report);
    return { ...shared, header: summaryHeader(scope, report), records: turn(rows, orderBy), grandTotal };
  }
  const header = report.columns.map((name) => ({
    name,
    vname: fieldLabelKey(name),
    type: scope.crm.schema.module(module).fields.get(name)?.type,
    module,
  }));
  const writeRow = rowWriter(scope, report.columns);
  if (reportType === 'detailed_summary') {
    const groups = describeGroups(scope, records, report.groups, writeRow);
    return { ...shared, header, records: [], groups, grandTotal };
  }
  // A missing, unreadable or zero `maxNum` gives pages of 20. With that size, 41 records make 3
  // pages, and no records make 0.
  const size = Number(body.maxNum) || 20;
  const { items, next_offset } = cutPage(records, {
    max_num: String(size),
    offset: String(body.offset ?? 0),
  });
  return {
    ...shared,
    header,
    records: items.map(writeRow),
    nextOffset: next_offset,
    totalCount: records.length,
    totalPages: Math.ceil(records.length / size),
  };
}

/**
 * Builds an order such as `amount:desc,name:asc`. Names that are not fields of the module are left
 * out, and any direction other than `a` sorts downwards.
 */
function sortReport(
  scope: Scope,
  records: StoredRecord[],
  orderBy: Record<string, unknown>[],
): StoredRecord[] {
  const { fields } = scope.crm.schema.module(scope.module);
  const known = orderBy.filter(({ name }) => fields.has(String(name)));
  const order = known.map(({ name, sort_dir }) => `${name}:${sort_dir === 'a' ? 'asc' : 'desc'}`);
  return sortRecords(scope, records, order.join(','));
}

/** Groups keep their own order, or the reverse. */
function turn<Row>(rows: Row[], [order]: Record<string, unknown>[]): Row[] {
  // Reverses the finished rows in place, so subgroups turn round together with their groups: A-x,
  // A-y, B-x becomes B-x, A-y, A-x.
  return order?.sort_dir === 'd' ? rows.reverse() : rows;
}

/**
 * The columns must keep the order of the cells in `summaryRows`: group labels from the outermost
 * inwards, then the figures. Figures are `varchar` because they arrive as written text.
 */
function summaryHeader(scope: Scope, { module, groups, summaries }: Report) {
  const { fields } = scope.crm.schema.module(module);
  return [
    ...groups.map(({ name }) => ({ name, vname: fieldLabelKey(name), type: fields.get(name)?.type, module })),
    ...summaries.map((summary) => ({
      name: summary.name,
      vname: summaryKey(summary),
      type: 'varchar',
      module,
    })),
  ];
}

/** One row for each group, and for each of its subgroups. */
function summaryRows(
  scope: Scope,
  records: StoredRecord[],
  { groups, summaries }: Pick<Report, 'groups' | 'summaries'>,
): Cell[][] {
  const [first, ...others] = groups;
  // The recursion ends here with one row of figures. A report without any groups therefore has
  // just this row, for all its records.
  if (!first)
    return [
      summaries.map((summary) => ({
        value: writeFigure(scope, summarize(scope, summary, records), summary.name),
      })),
    ];
  // Each level puts its label before the rows of the levels inside it. Two stages with 2 and 1
  // subgroups give 3 rows, each with stage, subgroup and figures.
  return groupRecords(scope, records, first).flatMap(({ label, records: members }) =>
    summaryRows(scope, members, { groups: others, summaries }).map((row) => [{ value: label }, ...row]),
  );
}

/**
 * `dataStructure` holds either the next level of nodes, by label, or `{ records }` at the
 * innermost level.
 */
interface GroupNode {
  orderNo: number;
  key: string;
  id: string;
  count: number;
  dataStructure: object;
}

/**
 * Takes one grouping off the list at each level and passes the rest down, with the records of the
 * group alone. The list without groupings gives an empty object.
 */
function describeGroups(
  scope: Scope,
  records: StoredRecord[],
  [grouping, ...inner]: Grouping[],
  writeRow: (record: StoredRecord) => Cell[],
): Record<string, GroupNode> {
  if (!grouping) return {};
  const describe = ({ label, records: members }: Group, orderNo: number): [string, GroupNode] => {
    const dataStructure = inner.length
      ? describeGroups(scope, members, inner, writeRow)
      : { records: members.map(writeRow) };
    return [
      label,
      { orderNo, key: labelOf(scope, grouping.name), id: label, count: members.length, dataStructure },
    ];
  };
  // `map` passes the index as `orderNo`, counted from 0 within each level. It is needed because an
  // object puts integer-like keys such as `2026` before its other keys, whatever order they were
  // added in.
  return Object.fromEntries(groupRecords(scope, records, grouping).map(describe));
}

/** Formats the cells of a record for the user. Names link to their records. */
function rowWriter(scope: Scope, columns: string[]): (record: StoredRecord) => Cell[] {
  const { crm, user, module } = scope;
  const { fields } = crm.schema.module(module);
  // Field, reader and choices are looked up once for each column and reused for every record.
  const writers = columns.map((name) => {
    const field = fields.get(name);
    const read = readerOf(crm, user, module, name, nameFormatOf(user));
    const choices = new Map(Object.entries(lists[String(field?.options)]?.[languageOf(scope)] ?? {}));
    return (record: StoredRecord): Cell => {
      // Checked for each record, as the right to read a field can depend on the record. A withheld
      // value looks the same as an empty one.
      if (!mayField(user, 'read', module, name, record)) return { value: '' };
      const value = read?.(record);
      // Comes before the check for empty values, so that an unset flag shows as false and not as a
      // blank cell.
      if (field?.type === 'bool') return { value: toFlag(value) ?? false };
      if (isEmpty(value)) return { value: '' };
      if (name === 'name') return { value, id: record.id };
      if (field?.type === 'currency') {
        // The symbol follows the currency of the record, whereas `writeFigure` takes that of the
        // user. A record without a currency uses the entry `-99`, and an unknown currency has no
        // symbol.
        const { symbol = '' } = symbols.get(String(record.currency_id || '-99')) ?? {};
        return { value: symbol + writeNumber(scope, Number(value)) };
      }
      // The prefix also takes in types such as `datetime`.
      if (field?.type.startsWith('date')) {
        return { value: formatDate(dayjs(String(value)).toDate(), String(user.preferences.datepref)) };
      }
      // A value from a list is shown as its label in the user's language. A value that has no
      // label stays as it is.
      return { value: choices.get(String(value)) ?? value };
    };
  });
  return (record) => writers.map((write) => write(record));
}

/**
 * Gives `LBL_SUM` for `sum`. The header and the grand total both use this key.
 */
function summaryKey({ group_function }: Summary): string {
  return `LBL_${group_function.toUpperCase()}`;
}
