import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import {
  getMultiAttachmentFields,
  type MultiAttachmentField,
} from '../../framework/records/documents/multi-attachments';

type FieldOrName = string | { name?: string };

/** The module's fields of one type that hold files. */
export function getAttachFieldsByType(
  type: string,
  module: string,
): { name: string; def: FieldDefinition }[] {
  const fields = Object.values(app.contextMetaManager.getContextMeta('all', module)?.docFields ?? {});
  return fields.filter((def) => def.type === type).map((def) => ({ name: def.name, def }));
}

/** The field in which a record of the module holds several files. */
export function getMultiAttachFieldsByModule(module: string): MultiAttachmentField | undefined {
  return getMultiAttachmentFields(module)[0];
}

export function isMultiAttachField(field: FieldOrName, module: string): boolean {
  const name = typeof field === 'string' ? field : field.name;
  return name !== undefined && getMultiAttachFieldsByModule(module)?.name === name;
}

/** Whether each file of the field is a record of its own. */
export function isMultiAttachCollectionField(field: FieldOrName, module: string): boolean {
  return isMultiAttachField(field, module) && Boolean(getMultiAttachFieldsByModule(module)?.isCollection);
}

/** The several files among a record's values, with the field that holds them. */
export function extractRecordAttachments(
  module: string,
  attributes: Record<string, unknown>,
): { field: MultiAttachmentField; value: unknown } | undefined {
  const field = getMultiAttachFieldsByModule(module);
  return field && { field, value: attributes[field.name] };
}

/** The same, when each file is a record of its own. */
export function extractRecordAttachmentsCollection(module: string, attributes: Record<string, unknown>) {
  const attachments = extractRecordAttachments(module, attributes);
  return attachments?.field.isCollection ? attachments : undefined;
}
