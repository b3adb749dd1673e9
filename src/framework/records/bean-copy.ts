import { isUndefined, mapValues, omitBy } from 'lodash-es';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import { deepCopy } from '../utils/objects';
import { doNotCopyFieldTypes, isNeverCopied } from './copy-rules';
import type { Attributes, SetOptions } from './model';
import { getRelationship } from './relations/module-links';
import type { TarvoBean } from './tarvo-bean';
import { completeValue } from './unset-values';

/**
 * Copies the values of another record, except those that a copy must not have. With `fieldNames`, copies only these
 * fields.
 */
export function copyRecord(
  target: TarvoBean,
  source: TarvoBean,
  fieldNames?: string[],
  options?: SetOptions,
): void {
  // If the source has no value for a field, the copy shouldn't have one either. Other kinds of records keep their defaults.
  if (target.module === source.module) {
    const unset = mapValues(target._defaults, (_value, name) =>
      completeValue('', target.getFieldDefinition(name)),
    );
    // A yes or no that the source hasn't loaded can be either.
    target.set(omitBy(unset, (value) => isUndefined(value) || value === false));
  }
  target.set(getCopiedValues(source, target.module, fieldNames), options);
  copyRelatedRecords(target, source, fieldNames);
  const dropped = [...getUncopiedFields(target), ...getLockedFields(target)];
  target.set(Object.fromEntries(dropped.map((name) => [name, undefined])), { unset: true });
}

function getCopiedValues(source: TarvoBean, module: string, fieldNames?: string[]): Attributes {
  const fields = app.metadata.getModule(module, 'fields') ?? {};
  // A partner that can't have a second one stays with the original.
  const partners = Object.values(fields).flatMap(({ name, link = '', id_name }) =>
    getRelationship(module, link)?.relationship_type === 'one-to-one' ? [name, id_name] : [],
  );
  const copied = (fieldNames ?? Object.keys(fields)).filter((name) => {
    const field = fields[name];
    return field && field.type !== 'collection' && !partners.includes(name) && isCopied(name, field);
  });
  const values = copied.map((name) => [name, completeValue(deepCopy(source.get(name)), fields[name])]);
  return omitBy(Object.fromEntries(values), isUndefined);
}

function isCopied(name: string, field: FieldDefinition): boolean {
  if (field.duplicate_on_record_copy === 'always') return true;
  if (field.duplicate_on_record_copy === 'no') return false;
  return name !== 'id' && field.type !== 'link' && !field.auto_increment;
}

/** Creates a new record for each one in the source's collection-type fields. */
function copyRelatedRecords(target: TarvoBean, source: TarvoBean, fieldNames?: string[]): void {
  for (const name of Object.keys(source.getCollectionFields(source.attributes))) {
    if (fieldNames && !fieldNames.includes(name)) continue;
    const related = source.getRecords(name);
    if (!related) continue;
    const copies = related.map((record) => {
      const link = String(record.get('_link') ?? '');
      const copy = app.data.createRelatedBean(target, null, link, { _link: link });
      copy.copy(record);
      copy.module = record.module;
      return copy;
    });
    target.set(name, copies);
  }
  for (const collection of target._relatedCollections.values()) collection.resetDelta();
}

function getUncopiedFields(record: TarvoBean): string[] {
  const byName = Object.keys(record.attributes).filter((name) => isNeverCopied(record.module, name));
  // A copy can be converted again.
  const isConverted = record.module === 'Leads' && record.get('status') === 'Converted';
  const byType = doNotCopyFieldTypes.flatMap((type) => record.fieldsOfType(type).map((field) => field.name));
  return [...byName, ...byType, ...(isConverted ? ['status'] : [])];
}

/** Fields on the edit screen that the user may not change. */
function getLockedFields(record: TarvoBean): string[] {
  const names = Object.keys(app.metadata.getViewFields({ module: record.module, view: 'edit' }));
  return names.filter((name) => !app.acl.hasAccessToModel('edit', record, name));
}
