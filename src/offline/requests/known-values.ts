import { isEmpty } from 'lodash-es';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { StoredRecord } from '../storage/offline-storage';
import { toNames } from './request-wishes';

/*
 * The device knows some records only in part: as a list has shown them, or another record that they belong to. Nobody
 * can tell a value that is missing here from one that is empty, and a form that takes it for empty can't be saved.
 */

/** Has the server send with a record whatever its form can't do without. A request that names no fields gets them all. */
export function addFormFields(module: string, query: QueryParams, others: string[] = []): QueryParams {
  if (!query.fields) return query;
  const names = [...toNames(query.fields), ...others, ...listRequired(module), ...listNameParts(module)];
  return { ...query, fields: [...new Set(names)].join(',') };
}

/** Whether the device has what the record's form can't do without. */
export function isKnownWell(module: string, record: StoredRecord): boolean {
  return hasName(module, record) && listRequired(module).every((name) => record[name] !== null);
}

/** Whether the name can be changed. That of a person is made of several values. */
export function hasName(module: string, record: StoredRecord): boolean {
  const parts = listNameParts(module);
  return !parts.length || !record.name || parts.some((name) => !isEmpty(record[name]));
}

function listRequired(module: string): string[] {
  const fields = app.metadata.getModule(module)?.fields;
  const names = Object.keys(app.metadata.getViewFields({ module, view: 'edit' }));
  return names.filter((name) => fields?.[name]?.required);
}

function listNameParts(module: string): string[] {
  return Object.values(app.metadata.getModule(module, 'nameFormat') ?? {}).map(String);
}
