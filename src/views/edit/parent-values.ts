import { isNil } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { hasValueOf } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { listOpen, readPopulateList, splitIntoParts } from '../../framework/records/populate-list';
import { getRelationshipTitle } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** The fields that name the parent. */
export const PARENT_FIELDS = ['parent_id', 'parent_type', 'parent_name'];

/** The record from which a new one is created through a link. */
export interface ParentRecord {
  values: Attributes;
  module: string;
  link: string;
}

/** Whether the module suggests names for new records, such as "Call with Ann Lee". */
export function isNamedAfterParent({ module }: TarvoBean): boolean {
  return Boolean(app.lang.getModString('LBL_RELATED_RECORD_DEFAULT_NAME', module));
}

export function nameAfterParent(record: TarvoBean, { full_name, name }: Attributes): void {
  if (!isNamedAfterParent(record) || record.get('name')) return;
  record.set('name', getRelationshipTitle(record.module, String(full_name || name || '')));
}

/** The fields of a record that name the parent to which the link leads. */
function getParentFields({ module, link }: ParentRecord): FieldDefinition[] {
  return app.data.getRelateFields(module, link).filter(({ id_name }) => id_name !== 'id');
}

/** Enters the parent in the fields that name it, and leaves everything else as it is. */
export function nameParent(record: TarvoBean, parent: ParentRecord): void {
  const { values } = parent;
  for (const { name, id_name, rname = '' } of getParentFields(parent)) {
    record.set({ [name]: values[rname], ...(id_name && { [id_name]: values.id }) });
  }
}

/**
 * Gives a new record the values it takes from its parent: the link to the parent, and the fields that the server lists.
 */
export function takeFromParent(record: TarvoBean, parent: ParentRecord): void {
  if (!app.supportedFeatures.populateList) {
    takeAccount(record, parent);
    return;
  }
  const { values, module, link } = parent;
  takeListed(record, values, app.metadata.getField({ module, name: link })?.populate_list);
  for (const { populate_list } of getParentFields(parent)) takeListed(record, values, populate_list);
  nameParent(record, parent);
}

/** Half an address would be worse than none. */
function takeListed(record: TarvoBean, parent: Attributes, populateList: unknown): void {
  const parts = splitIntoParts(record, readPopulateList(populateList));
  const known = parts.filter((part) => part.every(([source]) => hasValueOf(parent, source)));
  for (const [source, targets] of listOpen(record, known.flat())) {
    const value = parent[source];
    // An empty value of the parent doesn't replace a default.
    if (isNil(value) || value === '') continue;
    record.set(Object.fromEntries(targets.map((target) => [target, value])));
  }
}

/** Older servers list no fields: a record created from a company's record belongs to the same company. */
function takeAccount(record: TarvoBean, { values, module }: ParentRecord): void {
  const accountId = values.account_id || (module === 'Accounts' && values.id);
  const isLeftOpen = module === 'Opportunities' && record.module === 'Contacts';
  const hasFields = record.getFieldDefinition('account_id') && record.getFieldDefinition('account_name');
  if (!accountId || isLeftOpen || !hasFields) return;
  if (record.get('account_id') || record.get('account_name')) return;
  if (!record.canEdit('account_name')) return;
  record.set({ account_id: accountId, account_name: values.account_name || values.name });
}
