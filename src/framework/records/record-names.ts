import { app } from '../app';
import { formatNameModel } from '../utils';
import { getNameFormat } from '../utils/names';
import type { Bean } from './bean';

const NAME_FIELDS = ['full_name', 'name', 'subject', 'title'];

/**
 * The display name of a record: a person's name in the user's format, a document's name, or the first field that
 * contains a name or title.
 */
export function getRecordName(record: Bean): string {
  const person = formatNameModel(record.module, record.attributes);
  if (person) return person;
  // Don't fall back to the title, which is the person's job title.
  if (isNameErased(record)) return '';
  const fields = record.module === 'Documents' ? ['document_name', ...NAME_FIELDS] : NAME_FIELDS;
  return String(fields.map((name) => record.get(name)).find(Boolean) ?? '');
}

/** The fields that the record's name consists of. */
export function getFullnameFieldComponents(record: Bean, format = getNameFormat()): string[] {
  const definition = record.getFieldDefinition('name');
  const nameFormat = { ...app.metadata.getModule(record.module, 'nameFormat') };
  if (!definition) return [];
  if (definition.type === 'fullname' && Object.keys(nameFormat).length) {
    return Array.from(format, (letter) => nameFormat[letter]).filter((name) => name !== undefined);
  }
  const members = definition.fields?.map((field) => (typeof field === 'string' ? field : field.name));
  return members?.filter((name) => name !== undefined) ?? ['name'];
}

/** Whether the record's name was erased for privacy. */
export function isNameErased(record: Bean): boolean {
  const erased: unknown = record.get('_erased_fields');
  if (!Array.isArray(erased) || !erased.length) return false;
  const parts = getFullnameFieldComponents(record);
  if (!parts.some((name) => erased.includes(name))) return false;
  return [...parts, 'name'].every((name) => !record.get(name));
}

/** The default name of a new record that is related to another one. */
export function getRelationshipTitle(module: string, parentName?: string): string | undefined {
  if (!parentName) return undefined;
  const title = app.lang.getModString('LBL_RELATED_RECORD_DEFAULT_NAME', module, [parentName]) ?? parentName;
  const length = Number(app.metadata.getField({ module, name: 'name' })?.len);
  return length < title.length ? `${title.slice(0, length - 3)}...` : title;
}
