/*
 * Turns a saved report into the data of its chart. The records that match its conditions are split
 * by the first grouping into rows, and a second grouping, if there is one, splits each row into a
 * fixed series of values. Each value is a figure from the first summary, sent both as a number and
 * as text. The writers of figures, numbers and labels are exported, so that the report table shows
 * them in the same way.
 */
import { groupRecords, languageOf, summarize } from '../crm/report-groups.ts';
import type { Scope } from '../crm/scope.ts';
import { bodyMembers } from '../http/api-request.ts';
import { fieldLabelKey } from '../metadata/module-metadata.ts';
import type { Call } from './call.ts';
import { openReport, selectReportRecords } from './reports.ts';

/** The data for a report's chart. The request can change the conditions and reverse the order. */
export function readReportChart(call: Call) {
  const { report, scope } = openReport(call, call.names.id);
  const { filtersDef, orderBy } = bodyMembers(call.request.body);
  const records = selectReportRecords(scope, report, filtersDef);
  // A report without groups is charted by `id`, and one without summaries by a count. Only the
  // first two groupings and the first summary reach the figures.
  const [first = { name: 'id' }, second] = report.groups;
  const [summary = { name: 'count', group_function: 'count' as const }] = report.summaries;

  const groups = groupRecords(scope, records, first);
  // `orderBy` may be one object or a list, and only its first entry counts.
  if (bodyMembers([orderBy].flat()[0]).sort_dir === 'd') groups.reverse();
  // The series comes from all records, not from one row, so that every row has the same values in
  // the same places. A row without records for a name gets the summary of an empty list there.
  const series = second && groupRecords(scope, records, second).map(({ label }) => label);
  const rows = groups.map(({ label, records: members }) => {
    const parts = second && groupRecords(scope, members, second);
    const values = series
      ? series.map((name) =>
          summarize(scope, summary, parts?.find((part) => part.label === name)?.records ?? []),
        )
      : [summarize(scope, summary, members)];
    return { label, values, valuelabels: values.map((value) => writeFigure(scope, value, summary.name)) };
  });
  // The pointer of a gauge is at the end of its first band.
  const pointer = { label: '', values: [0], gvalue: rows[0]?.values[0] ?? 0 };
  const { chart = '', module, name } = report;
  const { plural } = scope.crm.schema.module(module).definition;
  return {
    title: name,
    reportData: {
      module,
      base_module: module,
      group_defs: report.groups.map((group) => ({
        ...group,
        label: labelOf(scope, group.name),
        table_key: 'self',
      })),
      full_table_list: { self: { module } },
    },
    chartData: {
      properties: [
        {
          type: chart,
          title: name,
          base_module: module,
          xDataType: 'ordinal',
          yDataType: summary.group_function === 'count' ? 'numeric' : 'currency',
          groupName: labelOf(scope, first.name),
          groupType: 'string',
          seriesName: second ? labelOf(scope, second.name) : plural[languageOf(scope)],
          seriesType: 'string',
        },
      ],
      label: series ?? rows.map(({ label }) => label),
      values: chart.startsWith('gauge') && rows.length > 0 ? [pointer, ...rows] : rows,
    },
  };
}

/** A figure in the user's format. Amounts are in the user's currency. */
export function writeFigure(scope: Scope, value: number, fieldName = ''): string {
  const text = writeNumber(scope, value);
  return fieldName === 'amount' ? `${scope.user.preferences.currency_symbol}${text}` : text;
}

export function writeNumber({ user }: Scope, value: number): string {
  const { number_grouping_separator: separator } = user.preferences;
  // `\B` keeps a separator from the start: 1234567 becomes `1,234,567`, but 123456 becomes
  // `123,456` and not `,123,456`. An empty separator is kept and leaves the digits together; only
  // a missing one becomes a comma.
  return String(Math.round(value)).replace(/\B(?=(\d{3})+$)/g, String(separator ?? ','));
}

export function labelOf(scope: Scope, name: string): string {
  const field = scope.crm.schema.module(scope.module).fields.get(name);
  return field?.label[languageOf(scope)] ?? fieldLabelKey(name);
}
