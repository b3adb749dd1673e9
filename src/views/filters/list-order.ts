import { compact, uniq } from 'lodash-es';
import { app } from '../../framework/app';
import { toViewField } from '../../framework/components/panel-fields';
import type { ViewField, ViewMetadata } from '../../framework/metadata/metadata-types';
import type { SortOrder } from '../../framework/records/bean-collection';

export interface SortableField {
  name: string;
  label: string;
}

/** What decides how the records of a list can be ordered. */
export interface OrderSettings {
  module: string;
  /** The view of the module's metadata whose fields can be sorted by. */
  viewName?: string;
  /** A field to sort by in any case, when the module has it. */
  defaultField?: string;
  /** The order that the user has left the list in. */
  remembered?: Partial<SortOrder>;
}

export interface ListOrder {
  fields: SortableField[];
  /** Nothing when there is no field to sort by. */
  order?: SortOrder;
}

/** Lists that don't start with what has changed last. */
const MODULE_ORDERS: Record<string, SortOrder> = {
  Meetings: { field: 'date_start', direction: 'asc' },
  Emails: { field: 'date_sent', direction: 'desc' },
};

/** The fields by which a list can be ordered, by label, and the order that it starts with. */
export function getListOrder(settings: OrderSettings): ListOrder {
  const { module, viewName = 'list', defaultField = 'date_modified', remembered } = settings;
  const listView = app.metadata.getView(module, 'list');
  const moduleOrder = MODULE_ORDERS[module];
  const shown = getViewFields(module, app.metadata.getView(module, viewName) ?? listView);
  const others = uniq(compact([moduleOrder?.field, defaultField]))
    .filter((name) => !shown.some((field) => field.name === name))
    .filter((name) => app.metadata.getField({ module, name }));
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

/** The first wish for a field that can be sorted by. */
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
    .filter(({ name }) => app.acl.hasAccess('read', module, { field: name }))
    .map((field) => toSortableField(module, field));
}

function toSortableField(module: string, { name = '', label }: ViewField): SortableField {
  const text = label || app.metadata.getField({ module, name })?.vname || name;
  return { name, label: app.lang.get(text, module) };
}
