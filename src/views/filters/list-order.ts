import { compact, uniq } from 'lodash-es';
import { app } from '../../framework/app';
import { toViewField } from '../../framework/components/panel-fields';
import type { ViewField, ViewMetadata } from '../../framework/metadata/metadata-types';
import type { SortOrder } from '../../framework/records/bean-collection';

export interface SortableField {
  name: string;
  label: string;
}

/** Determines the available sort orders of a list. */
export interface OrderSettings {
  module: string;
  /** The view in the module's metadata that defines the sortable fields. */
  viewName?: string;
  /** A field that is always sortable if the module has it. */
  defaultField?: string;
  /** The sort order that the user selected last. */
  remembered?: Partial<SortOrder>;
}

export interface ListOrder {
  fields: SortableField[];
  /** Undefined if there is no field to sort by. */
  order?: SortOrder;
}

/** Lists that aren't sorted by the last change by default. */
const MODULE_ORDERS: Record<string, SortOrder> = {
  Meetings: { field: 'date_start', direction: 'asc' },
  Emails: { field: 'date_sent', direction: 'desc' },
};

/** The sortable fields of a list with their labels, and the initial sort order. */
export function getListOrder(settings: OrderSettings): ListOrder {
  const { module, viewName = 'list', defaultField = 'date_modified', remembered } = settings;
  const listView = app.metadata.getView(module, 'list');
  const moduleOrder = MODULE_ORDERS[module];
  const shown = getViewFields(module, app.metadata.getView(module, viewName) ?? listView);
  const others = uniq(compact([moduleOrder?.field, defaultField]))
    .filter((name) => !shown.some((field) => field.name === name))
    .filter((name) => app.metadata.getField({ module, name }) && canRead(module, name));
  const fields = [...others.map((name) => toSortableField(module, { name })), ...shown];
  const wishes = [
    remembered,
    listView?.orderBy,
    moduleOrder,
    { field: defaultField },
    { field: fields[0]?.name },
  ];
  return { fields: sortByLabel(fields), order: chooseOrder(fields, wishes) };
}

export function sortByLabel(fields: SortableField[]): SortableField[] {
  return [...fields].sort((a, b) => a.label.localeCompare(b.label));
}

/** Returns the first preferred order whose field is sortable. */
export function chooseOrder(
  fields: SortableField[],
  wishes: (Partial<SortOrder> | undefined)[],
): SortOrder | undefined {
  for (const { field, direction = 'desc' } of compact(wishes)) {
    if (field && fields.some(({ name }) => name === field)) return { field, direction };
  }
  return undefined;
}

function getViewFields(module: string, view?: ViewMetadata): SortableField[] {
  const fields = view?.panels?.[0]?.fields.map(toViewField) ?? [];
  return fields
    .filter((field) => app.utils.isSortable(module, field))
    .filter(({ name }) => canRead(module, name))
    .map((field) => toSortableField(module, field));
}

/** The server refuses a list that is sorted or filtered by a hidden field. */
export function canRead(module: string, field?: string): boolean {
  return app.acl.hasAccess('read', module, { field });
}

function toSortableField(module: string, { name = '', label }: ViewField): SortableField {
  const text = label || app.metadata.getField({ module, name })?.vname || name;
  return { name, label: app.lang.get(text, module) };
}
