import { isEmpty } from 'lodash-es';
import type { FieldDefinition, Relationship } from '../../framework/metadata/metadata-types';
import type { ModuleTable } from './module-table';
import type { OfflineModel } from './offline-model';

/** A link between records, as the device stores it. */
export type Link = ColumnLink | TableLink;

/** The record that has the link, or the one at its other end. */
export type End = 'own' | 'related';

interface AnyLink {
  name: string;
  relationship: string;
  /** The module whose records have the link. */
  module: string;
  relatedModule: string;
}

/** One of the two records stores the other's id in a column, as a task does with its contact. */
export interface ColumnLink extends AnyLink {
  type: 'column';
  holder: End;
  columns: RelateColumns;
  /** Columns that say which module the id belongs to, with their values; for example `parent_type`. */
  roles: Record<string, string>;
}

/** The links are rows of a separate table. */
export interface TableLink extends AnyLink {
  type: 'table';
  table: string;
  /** The columns for the ids of the two records. */
  columns: Record<End, string>;
  /** The records are equals, like friends, so a link counts in both directions. */
  isMutual: boolean;
  /** Fields of the relationship itself, such as a contact's role: the column, and the record's field for it. */
  extraColumns: Record<string, string>;
  /** Whether a record can have only one partner. */
  isSingle: Record<End, boolean>;
  /** The record that can have several partners and marks one as the main one. */
  flagged?: End;
  /** The fields in which the records show their only or main partner. */
  shownIn: { [Record in End]?: RelateColumns };
}

/** The columns in which a record shows a related one. */
export interface RelateColumns {
  id: string;
  name?: string;
}

/** The columns in which a record at one end of a link shows its partner. The first one holds the id. */
export function getShownColumns(link: Link, end: End): string[] {
  if (link.type === 'column') {
    if (link.holder !== end) return [];
    return [link.columns.id, link.columns.name ?? '', ...Object.keys(link.roles)].filter(Boolean);
  }
  const shown = link.shownIn[end];
  return shown ? [shown.id, shown.name ?? ''].filter(Boolean) : [];
}

/** The record that shows its only or main partner. */
export function findShowingEnd(link: Link): End | undefined {
  if (link.type === 'column') return link.holder;
  const ends: End[] = ['own', 'related'];
  return ends.find((end) => link.shownIn[end] && (link.isSingle[end] || link.flagged === end));
}

type Side = 'lhs' | 'rhs';

interface Ends {
  own: ModuleTable;
  related: ModuleTable;
  /** The side of the relationship on which the record with the link is. */
  side: Side;
  relationship: Relationship;
}

const OTHER: Record<Side, Side> = { lhs: 'rhs', rhs: 'lhs' };

/** Describes how a link is stored. Returns undefined unless the device stores both modules. */
export function describeLink(
  model: Pick<OfflineModel, 'modules' | 'table'>,
  own: ModuleTable,
  field: FieldDefinition,
  relationship: Relationship,
): Link | undefined {
  const side = findSide(own.name, field, relationship);
  const related = model.table(relationship[`${OTHER[side]}_module`]);
  if (!related || relationship.relationship_type === 'user-based') return undefined;
  const ends = { own, related, side, relationship };
  const stored = relationship.join_table ? describePairs(ends, model.modules) : describeColumn(ends);
  if (!stored) return undefined;
  return {
    name: field.name,
    relationship: relationship.name,
    module: own.name,
    relatedModule: related.name,
    ...stored,
  };
}

/** Within one module, only the field tells the side. By default, the record with a single partner is on the right. */
function findSide(module: string, field: FieldDefinition, { lhs_module, rhs_module }: Relationship): Side {
  if (lhs_module !== rhs_module) return module === lhs_module ? 'lhs' : 'rhs';
  const { side = field.link_type === 'one' ? 'right' : 'left' } = field;
  return side === 'right' ? 'rhs' : 'lhs';
}

function describeColumn(ends: Ends): Omit<ColumnLink, keyof AnyLink> | undefined {
  const { relationship, side } = ends;
  // The key of the parent is `id`. The child stores it under another name.
  const childSide: Side = relationship.rhs_key === 'id' ? 'lhs' : 'rhs';
  const holder = childSide === side ? 'own' : 'related';
  const child = ends[holder];
  const id = relationship[`${childSide}_key`] ?? '';
  const roles = getRoles(relationship);
  if (id === 'id' || ![id, ...Object.keys(roles)].every((column) => child.hasColumn(column))) {
    return undefined;
  }
  const name = child.fields.find((field) => field.id_name === id && field.name !== id)?.name;
  return { type: 'column', holder, columns: { id, name }, roles };
}

/** Some servers only name the column, which then holds the parent's module. */
function getRoles(relationship: Relationship): Record<string, string> {
  const { relationship_role_columns: roles, relationship_role_column: column } = relationship;
  if (!column || !isEmpty(roles)) return { ...roles };
  const parent = relationship.rhs_key === 'id' ? relationship.rhs_module : relationship.lhs_module;
  return { [column]: relationship.relationship_role_column_value || parent };
}

function describePairs(ends: Ends, modules: string[]): Omit<TableLink, keyof AnyLink> | undefined {
  const { own, related, side, relationship } = ends;
  const { relationship_type, primary_flag_column, primary_flag_side } = relationship;
  const table = String(relationship.join_table);
  const columns = {
    own: String(relationship[`join_key_${side}`]),
    related: String(relationship[`join_key_${OTHER[side]}`]),
  };
  const isModule = modules.some((name) => name.toLowerCase() === table.toLowerCase());
  if (isModule || columns.own === columns.related) return undefined;
  const endAt = (where: Side): End => (where === side ? 'own' : 'related');
  const isOneToOne = relationship_type === 'one-to-one';
  const rightIsSingle = isOneToOne || relationship_type === 'one-to-many';
  const isDirected = isOneToOne
    ? listLinksAt(own, relationship, OTHER[side]).length > 0
    : relationship_type === 'one-to-many';
  const isMutual = own.name === related.name && !isDirected;
  return {
    type: 'table',
    table,
    columns,
    isMutual,
    extraColumns:
      getExtraColumns(own, relationship.name) ?? getExtraColumns(related, relationship.name) ?? {},
    isSingle: {
      own: side === 'rhs' ? rightIsSingle : isOneToOne,
      related: side === 'rhs' ? isOneToOne : rightIsSingle,
    },
    flagged: primary_flag_column ? endAt(primary_flag_side === 'lhs' ? 'lhs' : 'rhs') : undefined,
    shownIn: {
      own: findRelateColumns(own, relationship, side),
      related: findRelateColumns(related, relationship, isMutual ? side : OTHER[side]),
    },
  };
}

/** The extra columns of a relationship. A field of one of the modules lists them. */
function getExtraColumns(
  { definition }: ModuleTable,
  relationship: string,
): Record<string, string> | undefined {
  const fields = definition.fields ?? {};
  const info = Object.values(fields).find(
    ({ link_type, link = '' }) =>
      link_type === 'relationship_info' && fields[link]?.relationship === relationship,
  );
  if (!info?.relationship_fields) return undefined;
  const { id: _id, ...columns } = info.relationship_fields;
  return columns;
}

/** The names of the links that a module has on one side of a relationship. */
function listLinksAt({ name: module, definition }: ModuleTable, relationship: Relationship, side: Side) {
  return Object.values(definition.fields ?? {}).flatMap((field) => {
    const isOfLink = field.type === 'link' && field.relationship === relationship.name;
    return isOfLink && findSide(module, field, relationship) === side ? field.name : [];
  });
}

function findRelateColumns(
  table: ModuleTable,
  relationship: Relationship,
  side: Side,
): RelateColumns | undefined {
  const links = listLinksAt(table, relationship, side);
  const shown = table.fields.find(
    ({ type, link = '', id_name = '' }) =>
      type === 'relate' && links.includes(link) && table.hasColumn(id_name),
  );
  return shown?.id_name ? { id: shown.id_name, name: shown.name } : undefined;
}
