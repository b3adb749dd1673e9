import { compact, uniq } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition, Panel, ViewField } from '../metadata/metadata-types';

/** The entries of all panels as objects; a field may be given by its bare name. */
function listEntries(panels: Panel[] = []): ViewField[] {
  return panels.flatMap(({ fields }) => fields.map(toViewField));
}

/** A field of a panel as an object; the server may send just its name. */
export function toViewField(field: string | ViewField): ViewField {
  return typeof field === 'string' ? { name: field } : field;
}

/**
 * Names of the fields whose values a view with these panels shows: the fields, those inside fieldsets, the ones
 * that they relate to, and the ones that hold the ids of related records.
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

/** Fields without which a field's value can't be shown. */
function getCompanions({ type, id_name, type_name, fields = [] }: FieldDefinition): string[] {
  const ids = type === 'relate' ? [id_name] : type === 'parent' ? [id_name, type_name] : [];
  return compact([...ids, ...fields.map((field) => toViewField(field).name)]);
}

/** A panel's entry for a field; with the flag also the one inside a fieldset, marked as such. */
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
