import { merge, pick } from 'lodash-es';
import { isTotal } from '../../../app/field-rules/record-formulas';
import { app } from '../../../framework/app';
import type { StoredRecord } from '../offline-storage';
import type { StorageSession } from '../storage-session';
import { createOwner, findPartLink, readParts } from './owners';

/**
 * The server lets nobody enter the amount of a deal that has line items. While it lacks some of them, its rights don't say
 * that yet, so the device adds it.
 */
export async function lockTotals(session: StorageSession, record: StoredRecord): Promise<StoredRecord> {
  const { id, _module: module, _acl } = record;
  const link = findPartLink(session.model, module);
  const parts = link ? await readParts(session, link, id) : [];
  const unsent = parts.filter((part) => part._client_date_modified !== part.date_modified);
  if (!link || !unsent.length) return record;
  const owner = createOwner(link, { id }, unsent);
  const totals = session.table(module).fields.filter(({ formula }) => isTotal(owner, formula));
  const names = totals.map(({ name }) => name);
  const locked = Object.fromEntries(names.map((name) => [name, { write: 'no' }]));
  // What a record says about a field replaces what its module says.
  const ofModule = pick(app.user.getAcls()[module]?.fields, names);
  return { ...record, _acl: merge({}, { fields: ofModule }, _acl, { fields: locked }) };
}
