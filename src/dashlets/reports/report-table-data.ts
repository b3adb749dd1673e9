import { compact, sortBy } from 'lodash-es';
import type { DashletSettings } from '../../app/dashboards/dashlet-entry';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { getNoLabel } from '../charts/chart-texts';

/** A column in the dashlet's settings. */
export interface MetaColumn {
  name?: string;
  /** The label key. */
  label?: string;
  /** "self", or the path to the records that contain the field. */
  table_key?: string;
  group_function?: string;
  column_function?: string;
}

/** A column with the user's settings: whether it is visible, its position, and whether the first one stays in place. */
export interface Column {
  name: string;
  label: string;
  module: string;
  type?: string;
  table: string;
  isFreezed?: boolean;
  isHidden?: boolean;
}

type AnsweredCell = string | { value?: unknown; id?: string } | null;

interface AnsweredGroup {
  orderNo?: number;
  key?: string;
  id?: string;
  count?: number;
  /** The rows of a group, or its subgroups. */
  dataStructure?: { header?: string; records?: AnsweredCell[][] } & Record<string, unknown>;
}

export interface TableAnswer {
  reportType?: string;
  header?: { name?: string; vname?: string; type?: string; module?: string }[];
  records?: AnsweredCell[][];
  nextOffset?: number;
  totalCount?: number;
  grandTotal?: { vname?: string; module?: string; value?: unknown }[];
  groups?: Record<string, AnsweredGroup>;
}

/** Rows below a header that names their subgroup. */
interface Part {
  headers: string[];
  rows: AnsweredCell[][];
}

export interface TableGroup {
  /** Identifies the group after a reload. */
  name: string;
  title?: string;
  parts: Part[];
}

// Columns

/** Returns the columns that the dashlet's settings define for this type of report. */
export function getColumnsFromMeta({
  reportType,
  displayColumns,
  summaryColumns,
}: DashletSettings): MetaColumn[] {
  const columns = reportType === 'summary' ? summaryColumns : displayColumns;
  return Array.isArray(columns) ? columns : [];
}

/** Returns the default columns. The sort column comes first and stays visible. Others can have the same name. */
export function buildColumns(settings: DashletSettings): Column[] {
  const tables = membersOf(settings.fullTableList);
  const [first] = Array.isArray(settings.listOrderBy) ? settings.listOrderBy : [];
  const given = getColumnsFromMeta(settings);
  const sorted = given.find(({ name }) => name === first?.name);
  const columns = given.map((column): Column => {
    const { name = '', label = '', table_key = 'self' } = column;
    const module = String(membersOf(tables[table_key]).module ?? '');
    const type = module ? app.metadata.getField({ module, name })?.type : undefined;
    return { name, label, module, type, table: table_key, isFreezed: column === sorted };
  });
  return sortBy(columns, ({ isFreezed }) => !isFreezed);
}

/**
 * Finds a column in the settings. The sum and the average of a field have the same name, so this also compares the
 * labels. A renamed column is found by its name.
 */
export function findMetaColumn(
  columns: MetaColumn[],
  { name, label, table }: Column,
): MetaColumn | undefined {
  const same = columns.filter((each) => each.name === name && (each.table_key ?? 'self') === table);
  return same.find((each) => each.label === label) ?? same[0];
}

/**
 * Finds the cells of a column. The server identifies cells only by module and name. If several columns share these, the
 * second column gets the second matching cell.
 */
export function findCellIndex(
  { header = [] }: TableAnswer,
  column: Column,
  settings: DashletSettings,
): number {
  const columns = getColumnsFromMeta(settings);
  const tables = membersOf(settings.fullTableList);
  const hasSameCell = ({ name, table_key = 'self' }: MetaColumn) =>
    name === column.name && membersOf(tables[table_key]).module === column.module;
  const own = findMetaColumn(columns, column);
  const count = own ? columns.slice(0, columns.indexOf(own)).filter(hasSameCell).length : 0;
  const cells = header.flatMap(({ name, module }, index) =>
    name === column.name && module === column.module ? [index] : [],
  );
  return cells[count] ?? -1;
}

// Rows

/** Returns the rows of a response, in a single group or in the groups of the report. */
export function readGroups({ reportType, records = [], groups = {} }: TableAnswer): TableGroup[] {
  if (reportType !== 'detailed_summary')
    return records.length > 0 ? [{ name: '', parts: [{ headers: [], rows: records }] }] : [];
  return sortBy(Object.values(groups), 'orderNo').map((group) => ({
    name: String(group.id ?? ''),
    title: `${group.key} = ${describe([getName(group)], group)}`,
    parts: readParts(group, []),
  }));
}

const getName = ({ id }: AnsweredGroup) => id || getNoLabel();

const describe = (path: string[], { count }: AnsweredGroup) =>
  `${path.join(' › ')}, ${app.lang.get('LBL_COUNT', 'Reports')} = ${count}`;

/** Only the innermost groups have their own header. It names the groups around them, too. */
function readParts(group: AnsweredGroup, path: string[]): Part[] {
  const { dataStructure } = group;
  if (!dataStructure) return [];
  const { header, records } = dataStructure;
  if (records) return [{ headers: compact([path.length && describe(path, group), header]), rows: records }];
  return Object.values(dataStructure)
    .map(membersOf)
    .flatMap((inner) => readParts(inner, [...path, getName(inner)]));
}
