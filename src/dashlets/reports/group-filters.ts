import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { getNoLabel } from '../charts/chart-texts';
import { getDateValues, isPeriodKind } from './date-values';
import type { Grouping, ReportAnswer, ReportData } from './report-answer';
import type { ChartKind } from './report-chart-data';
import type { ReportPart } from './reports-records-list-view';

/** The part of a chart that the user selected: the name of its group, and of its series if groups have several. */
export interface ChosenPart {
  group: string;
  series?: string;
}

/** The part of a chart under the pointer. */
export interface PointedPart {
  series: { key: string };
  group?: { label?: unknown };
}

/** In a line chart, each row of the report is a line. In all other charts, it is a group. */
export function toPart({ group, series }: PointedPart, { model, isGrouped }: ChartKind): ChosenPart {
  const label = group && String(group.label);
  if (model === 'line') return { group: series.key, series: label };
  return { group: label ?? series.key, series: isGrouped ? series.key : undefined };
}

/** Limits the records of a report to those of a group, by field and values. */
type GroupFilter = Record<string, unknown[]>;

export const getGroupingKey = ({ table_key, name }: Grouping) => `${table_key}:${name}`;

/** Pairs the groupings of a report with their labels in a part of the chart. */
function pairLabels({ group_defs = [] }: ReportData, { group, series }: ChosenPart): [Grouping, string][] {
  const [first, second] = group_defs;
  const pairs: [Grouping, string][] = first ? [[first, group]] : [];
  return second && series !== undefined ? [...pairs, [second, series]] : pairs;
}

/** Returns the filters for the records behind a part of a chart. Fiscal years begin on the day of `fiscalStart`. */
export function createGroupFilters(
  { reportData = {}, enums = {} }: ReportAnswer,
  part: ChosenPart,
  fiscalStart?: string,
): GroupFilter[] {
  return pairLabels(reportData, part).map(([grouping, label]) => {
    const key = getGroupingKey(grouping);
    const field = getFieldDef(grouping, reportData);
    return { [key]: getValues(label, grouping, { field, choices: enums[key], fiscalStart }) };
  });
}

/** Returns the title of the list that shows the records behind a part. */
export function buildFilterName(reportData: ReportData, part: ChosenPart): ReportPart['groupFiltersNameDef'] {
  const [group, series] = pairLabels(reportData, part).map(([grouping, value]) => {
    const label = getFieldDef(grouping, reportData)?.vname ?? grouping.label ?? '';
    return { name: `${app.lang.get(label, findModule(grouping, reportData))}: `, value };
  });
  return {
    groupName: group?.name,
    groupValue: group?.value,
    seriesName: series?.name,
    seriesValue: series?.value,
  };
}

/** What it takes to read the label of a group. */
interface LabelMeaning {
  field?: FieldDefinition;
  choices?: Record<string, string>;
  fiscalStart?: string;
}

function getValues(
  label: string,
  { column_function: period = '' }: Grouping,
  { field, choices = {}, fiscalStart }: LabelMeaning,
): unknown[] {
  const text = label === getNoLabel() ? '' : label;
  if (text === '') return [''];
  if (isPeriodKind(period)) return getDateValues(text, period, fiscalStart) ?? [];
  if (field?.type === 'bool') {
    const { on, off } = app.lang.getAppListStrings('dom_switch_bool');
    return text === on ? ['1'] : text === off ? [0] : [];
  }
  if (isEnum(field)) {
    // The chart adds up all choices with the same text.
    const keys = Object.keys(choices).filter((key) => choices[key] === text);
    return keys.length > 0 ? keys : [text];
  }
  return [text];
}

export const isEnum = (field: FieldDefinition | undefined) =>
  field?.type === 'enum' || field?.type === 'radioenum';

/** Returns the module that contains the field of a grouping: the report's own, or a linked one. */
export function findModule({ table_key = 'self' }: Grouping, { module, base_module }: ReportData): string {
  const [, ...links] = table_key.split(':');
  return links.reduce(
    (current, link) => {
      const field = app.metadata.getField({ module: current, name: link });
      const relationship = app.metadata.getRelationship(String(field?.relationship ?? ''));
      const { lhs_module = '', rhs_module = '' } = relationship ?? {};
      return field?.module || (lhs_module === current ? rhs_module : lhs_module);
    },
    module || base_module || '',
  );
}

export function getFieldDef(grouping: Grouping, data: ReportData): FieldDefinition | undefined {
  const module = findModule(grouping, data);
  return module ? app.metadata.getField({ module, name: grouping.name ?? '' }) : undefined;
}
