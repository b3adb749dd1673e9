import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import {
  getMultiAttachmentFields,
  type MultiAttachmentField,
} from '../../framework/records/documents/multi-attachments';

type FieldOrName = string | { name?: string };

/** Returns the module's file fields of one type. */
export function getAttachFieldsByType(
  type: string,
  module: string,
): { name: string; def: FieldDefinition }[] {
  const fields = Object.values(app.contextMetaManager.getContextMeta('all', module)?.docFields ?? {});
  return fields.filter((def) => def.type === type).map((def) => ({ name: def.name, def }));
}

/** Returns the module's field for several files. */
export function getMultiAttachFieldsByModule(module: string): MultiAttachmentField | undefined {
  return getMultiAttachmentFields(module)[0];
}

export function isMultiAttachField(field: FieldOrName, module: string): boolean {
  const name = typeof field === 'string' ? field : field.name;
  return name !== undefined && getMultiAttachFieldsByModule(module)?.name === name;
}

/** Returns whether the field stores each file as a separate record. */
export function isMultiAttachCollectionField(field: FieldOrName, module: string): boolean {
  return isMultiAttachField(field, module) && Boolean(getMultiAttachFieldsByModule(module)?.isCollection);
}

/** Returns the files of a multi-file field, together with the field. */
export function extractRecordAttachments(
  module: string,
  attributes: Record<string, unknown>,
): { field: MultiAttachmentField; value: unknown } | undefined {
  const field = getMultiAttachFieldsByModule(module);
  return field && { field, value: attributes[field.name] };
}

/** The same for fields that store each file as a separate record. */
export function extractRecordAttachmentsCollection(module: string, attributes: Record<string, unknown>) {
  const attachments = extractRecordAttachments(module, attributes);
  return attachments?.field.isCollection ? attachments : undefined;
}
