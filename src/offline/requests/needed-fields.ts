import { isEmpty, isNull, omit, omitBy } from 'lodash-es';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { getPanelFieldNames } from '../../framework/components/panel-fields';
import { getCopiedFields } from '../../framework/records/copy-rules';
import { hasValueOf } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import type { StoredRecord } from '../storage/offline-storage';
import { joinFields } from './join-fields';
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

/**
 * Asks for everything that a record's screens show, not only for what the present one does: without a connection, the user can
 * go on to its form, or copy the record.
 */
export function addAllShown(module: string, query: QueryParams): QueryParams {
  const { fields, ...others } = addFormFields(module, query, [...listAmounts(module), ...listShown(module)]);
  const joined = joinFields(toNames(fields));
  // With a view and no fields, the server would only send the fields of that view.
  return joined ? { ...others, fields: joined } : omit(others, 'view');
}

/** The fields that a module's screens show, except for lists of other records, and those that a copy takes over, too. */
export function listShown(module: string): string[] {
  const fields = ['list', 'detail', 'edit'].flatMap((view) =>
    Object.values(app.metadata.getViewFields({ module, view })),
  );
  const names = [...getPanelFieldNames([{ fields }], module), ...getCopiedFields(module)];
  return names.filter((name) => app.metadata.getField({ module, name })?.type !== 'collection');
}

/** Whether the device has the fields that the record's form needs. */
export function isKnownWell(module: string, record: StoredRecord): boolean {
  return hasName(module, record) && listRequired(module).every((name) => hasValueOf(record, name));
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
