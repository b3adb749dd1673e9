import { isEmpty, isNull, omitBy } from 'lodash-es';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { StoredRecord } from '../storage/offline-storage';
import { toNames } from './request-wishes';

/*
 * The device has some records only in part, as a list or a related record has shown them. A missing value can't be told
 * from an empty one, and a form that takes it for empty can't be saved.
 */

/** Adds the fields that the record's form needs to a request. A request without fields gets all of them anyway. */
export function addFormFields(module: string, query: QueryParams, others: string[] = []): QueryParams {
  if (!query.fields) return query;
  const names = [...toNames(query.fields), ...others, ...listRequired(module), ...listNameParts(module)];
  return { ...query, fields: [...new Set(names)].join(',') };
}

/** Whether the device has the fields that the record's form needs. */
export function isKnownWell(module: string, record: StoredRecord): boolean {
  return hasName(module, record) && listRequired(module).every((name) => record[name] !== null);
}

/** Leaves out the values that the device may lack, so that nobody takes them for empty and copies them. */
export function omitUnknown(record: StoredRecord): Attributes {
  return omitBy(record, isNull);
}

/** Whether the name can be edited. A person's name consists of several fields. */
export function hasName(module: string, record: StoredRecord): boolean {
  const parts = listNameParts(module);
  return !parts.length || !record.name || parts.some((name) => !isEmpty(record[name]));
}

/** The amounts that a change of the record's currency converts, whether its screens show them or not. */
export function listAmounts(module: string): string[] {
  const fields = Object.values(app.metadata.getModule(module)?.fields ?? {});
  return fields.filter(({ type, enforced }) => type === 'currency' && !enforced).map(({ name }) => name);
}

function listRequired(module: string): string[] {
  const fields = app.metadata.getModule(module)?.fields;
  const names = Object.keys(app.metadata.getViewFields({ module, view: 'edit' }));
  return names.filter((name) => fields?.[name]?.required);
}

function listNameParts(module: string): string[] {
  return Object.values(app.metadata.getModule(module, 'nameFormat') ?? {}).map(String);
}
