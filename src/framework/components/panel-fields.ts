import { compact, intersection, uniq } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition, Panel, ViewField } from '../metadata/metadata-types';
import { getOriginalField, isForLineItems } from '../records/line-item-fields';

/** The fields of all panels as objects. Panels can also list a field by its name only. */
function listEntries(panels: Panel[] = []): ViewField[] {
  return panels.flatMap(({ fields }) => fields.map(toViewField));
}

/** A panel's field as an object, since the server may send only its name. */
export function toViewField(field: string | ViewField): ViewField {
  return typeof field === 'string' ? { name: field } : field;
}

/**
 * Names of the fields whose values a view with these panels needs: the fields themselves, those inside fieldsets, those
 * that they relate to, and those with the ids of related records.
 */
export function getPanelFieldNames(panels: Panel[] | undefined, module: string | undefined): string[] {
  const entries = listEntries(panels);
  const nested = entries.flatMap(({ fields = [] }) => fields.map(toViewField));
  const related = entries.flatMap(({ related_fields = [] }) => related_fields);
  const names = uniq(compact([...entries, ...nested].map(({ name }) => name).concat(related)));
  const definitions = module ? app.metadata.getModule(module, 'fields') : undefined;
  if (!definitions) return names;
  const known = compact(names.map((name) => definitions[name]));
  return uniq([...known.map(({ name }) => name), ...known.flatMap(getCompanions)]);
}

/** Other fields that are needed to show a field's value. */
function getCompanions({ type, id_name, type_name, fields = [] }: FieldDefinition): string[] {
  const ids = type === 'relate' ? [id_name] : type === 'parent' ? [id_name, type_name] : [];
  return compact([...ids, ...fields.map((field) => toViewField(field).name)]);
}

/** Fields that follow from each other: the times of an appointment, and the addresses of a person with the main one. */
const TOGETHER = [
  ['date_start', 'date_end', 'duration_hours', 'duration_minutes'],
  ['email', 'email1'],
];

/**
 * Adds those of the names that make no sense without the chosen ones: an amount belongs to its currency, and the stage for line
 * items to that of their deal.
 */
export function addInseparable(chosen: string[], names: string[], module: string): string[] {
  const groups = names.map((name) => {
    const field = app.metadata.getField({ module, name }) ?? { name };
    return getPanelFieldNames([{ fields: [field] }], module).filter((other) => names.includes(other));
  });
  const copies = names.filter(isForLineItems).map((name) => [name, getOriginalField(name)]);
  const all = [...groups, ...[...TOGETHER, ...copies].map((group) => intersection(group, names))];
  const add = (some: string[]) =>
    uniq([...some, ...all.filter((group) => intersection(group, some).length).flat()]);
  // From an amount to its currency, and from there to the other amounts.
  return add(add(chosen));
}

/** A panel's entry for a field. With the flag, also searches fieldsets and marks a match there. */
export function findPanelField(
  panels: Panel[] | undefined,
  name: string,
  includeNested: boolean,
): ViewField | undefined {
  const entries = listEntries(panels);
  const entry = entries.find((each) => each.name === name);
  if (entry || !includeNested) return entry;
  const nested = entries
    .flatMap(({ fields = [] }) => fields.map(toViewField))
    .find((each) => each.name === name);
  return nested && Object.assign(nested, { _isChild: true });
}
