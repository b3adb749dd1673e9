/*
 * Applies an administrator's changes to two places: the schema, by which records are handled, and
 * the metadata that clients download. Each function validates the body first, then updates the
 * schema and then the metadata, so a refused body changes neither. Both have to stay in step, or
 * clients would see fields that the schema doesn't have.
 */
import type { Crm } from '../crm/crm.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import type { MetadataSource } from '../metadata/metadata-source.ts';
import { texts } from '../modules/texts.ts';
import { readNewField } from './new-field.ts';

/** What an administrator changes while clients are in use. They have to update their metadata after that. */
interface Company {
  crm: Crm;
  metadata: MetadataSource;
}

export function addField({ crm, metadata }: Company, body: unknown): void {
  const { module, ...field } = readNewField(body);
  const { name, label, ...definition } = field;
  // The schema gets the label converted by `texts`, while the metadata gets the field as it was
  // read.
  crm.schema.addField(module, name, { ...definition, label: texts(label) });
  metadata.addField(module, field);
}

/** Changes members of a field's definition: `{ module: 'Accounts', name: 'website', required: true }`. */
export function changeField({ crm, metadata }: Company, body: unknown): void {
  // Everything except the two names is a change: the example above leaves `{ required: true }`.
  const { module, name, ...changes } = readNames(body, 'module', 'name');
  crm.schema.changeField(module, name, changes);
  metadata.changeField(module, name, changes);
}

export function removeField({ crm, metadata }: Company, body: unknown): void {
  const { module, name } = readNames(body, 'module', 'name');
  crm.schema.removeField(module, name);
  metadata.removeField(module, name);
}

export function removeModule({ crm, metadata }: Company, body: unknown): void {
  const { module } = readNames(body, 'module');
  crm.schema.removeModule(module);
  metadata.removeModule(module);
}

function readNames<Name extends string>(body: unknown, ...names: Name[]) {
  const members = bodyMembers(body);
  // An empty text passes; only missing members and other types are refused.
  for (const name of names)
    if (typeof members[name] !== 'string') throw new ApiError('missing_parameter', `Name the ${name}`);
  return members as Record<string, unknown> & Record<Name, string>; // checked above
}
