import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Bean } from '../../framework/records/bean';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { FieldSet } from '../../framework/records/sync-options';
import { promise } from './promises';

type FieldChoice = (string | FieldDefinition)[] | undefined;

/** Which fields of related records to validate: by module, or chosen for each record. By default all. */
export type FieldsToCheck = Record<string, FieldChoice> | ((record: Bean) => FieldChoice);

/**
 * Extends the validation of a record to the records in its collection fields. Validates all of them in sequence, even
 * after an error, so that each can show its own errors.
 */
export function addCollectionFieldValidator(record: Bean, fieldsToCheck: FieldsToCheck = {}): void {
  record.addValidationTask('tarvo_collection_field', async (fields, errors, next) => {
    const found = { ...errors };
    const definitions = Object.values(fields).map((field) =>
      typeof field === 'string' ? record.getFieldDefinition(field) : field,
    );
    const collections = definitions.filter((field) => field?.type === 'collection');
    await promise.mapSeries(collections, async (field) => {
      if (field && !(await isCollectionValid(record.get(field.name), fieldsToCheck))) {
        found[field.name] = { isCollectionInvalid: true };
      }
    });
    next(null, fields, found);
  });
}

async function isCollectionValid(collection: unknown, fieldsToCheck: FieldsToCheck): Promise<boolean> {
  if (!(collection instanceof MixedBeanCollection)) return true;
  const results = await promise.mapSeries(collection.models, (record) => isValid(record, fieldsToCheck));
  return results.every(Boolean);
}

function isValid(record: Bean, fieldsToCheck: FieldsToCheck): Promise<boolean> {
  const choice = typeof fieldsToCheck === 'function' ? fieldsToCheck(record) : fieldsToCheck[record.module];
  return record.doValidateAsync(toFieldSet(record, choice));
}

function toFieldSet(record: Bean, choice: FieldChoice): FieldSet | undefined {
  if (!choice) return undefined;
  const definitions = choice.map((field) =>
    typeof field === 'string' ? (record.getFieldDefinition(field) ?? { name: field }) : field,
  );
  return Object.fromEntries(definitions.map((field) => [field.name, field]));
}
