import { compact, sortBy } from 'lodash-es';
import type { DashletSettings } from '../../app/dashboards/dashlet-entry';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { getNoLabel } from '../charts/chart-texts';

/** A column as the dashlet's settings describe it. */
export interface MetaColumn {
  name?: string;
  /** Label key. */
  label?: string;
  /** "self", or the way to the records that have the field. */
  table_key?: string;
  group_function?: string;
  column_function?: string;
}

/** A column as the user has it: they choose which are shown, in which order, and whether the first stays in sight. */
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
  /** The rows of a group, or groups inside it. */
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

/** Rows under lines that say to which inner group they belong. */
interface Part {
  headers: string[];
  rows: AnsweredCell[][];
}

export interface TableGroup {
  /** By this the group is known again after another load. */
  name: string;
  title?: string;
  parts: Part[];
}

// Columns

/** The columns that the settings of a dashlet name for its kind of report. */
export function getMetaColumns({
  reportType,
  displayColumns,
  summaryColumns,
}: DashletSettings): MetaColumn[] {
  const columns = reportType === 'summary' ? summaryColumns : displayColumns;
  return Array.isArray(columns) ? columns : [];
}

/** The columns to begin with: the one that sorts the report comes first and stays in sight. */
export function createColumns(settings: DashletSettings): Column[] {
  const tables = membersOf(settings.fullTableList);
  const [first] = Array.isArray(settings.listOrderBy) ? settings.listOrderBy : [];
  const columns = getMetaColumns(settings).map(({ name = '', label = '', table_key = 'self' }): Column => {
    const module = String(membersOf(tables[table_key]).module ?? '');
    const type = module ? app.metadata.getField({ module, name })?.type : undefined;
    return { name, label, module, type, table: table_key, isFreezed: name === first?.name };
  });
  return sortBy(columns, ({ isFreezed }) => !isFreezed);
}

/**
 * Finds what the settings say of a column. The sum and the average of a field have one name, so the label counts,
 * too; one that has been renamed is known by its name.
 */
export function findMetaColumn(
  columns: MetaColumn[],
  { name, label, table }: Column,
): MetaColumn | undefined {
  const same = columns.filter((each) => each.name === name && (each.table_key ?? 'self') === table);
  return same.find((each) => each.label === label) ?? same[0];
}

/**
 * Finds the cells of a column. Cells are told apart by module and name only: of several columns with the same ones,
 * the second has the second of these cells.
 */
export function findCellIndex(
  { header = [] }: TableAnswer,
  column: Column,
  settings: DashletSettings,
): number {
  const columns = getMetaColumns(settings);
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

/** The rows of an answer: in one group, or in the groups of the report. */
export function readGroups({ reportType, records = [], groups = {} }: TableAnswer): TableGroup[] {
  if (reportType !== 'detailed_summary')
    return records.length > 0 ? [{ name: '', parts: [{ headers: [], rows: records }] }] : [];
  return sortBy(Object.values(groups), 'orderNo').map((group) => ({
    name: String(group.id ?? ''),
    title: `${group.key} = ${describe(group)}`,
    parts: readParts(group, false),
  }));
}

const describe = ({ id, count }: AnsweredGroup) =>
  `${id || getNoLabel()}, ${app.lang.get('LBL_COUNT', 'Reports')} = ${count}`;

/** Only the innermost groups have a line of their own. */
function readParts(group: AnsweredGroup, isNested: boolean): Part[] {
  const { dataStructure } = group;
  if (!dataStructure) return [];
  const { header, records } = dataStructure;
  if (records) return [{ headers: compact([isNested && describe(group), header]), rows: records }];
  return Object.values(dataStructure).flatMap((inner) => readParts(membersOf(inner), true));
}
