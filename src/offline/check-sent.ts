import { compact, groupBy, keyBy, map, uniqBy } from 'lodash-es';
import { checkConnection } from '../app/utils/connection';
import { nameInSentence } from '../app/utils/names-in-sentences';
import { app } from '../framework/app';
import type { Attributes } from '../framework/records/model';
import { OWNERS } from '../framework/records/parts';
import { sendWaitingChanges } from './send-waiting-changes';
import type { RecordReference } from './sql/log-row';
import { NO_LIMIT } from './sql/statement';
import type { OfflineStorage } from './storage/offline-storage';

/* The server makes PDFs, letters and envelopes from what it has. The screen also shows changes that wait on the phone, or that
   the server has refused. Ask here before such a request: the user learns that there is no connection, or which record isn't
   complete on the server. */

const KEY = 'unsent_changes';
const CUSTOMERS = ['Accounts', 'Contacts'];

interface Subject {
  module: string;
  id?: string;
  attributes?: Attributes;
}

/**
 * Whether the server has all that the screens show of these records, including their line items, and of the customers whom they
 * name. Sends what waits, and tells the user if that doesn't help.
 */
export function checkSent(records: Subject[]): Promise<boolean> {
  return check(
    () => findUnsent(async (storage) => (await findOwn(storage, records)) ?? findCustomer(storage, records)),
    'LBL_MOBILE_CHANGES_WAIT',
  );
}

/** The same for what the server makes without their customers: changes that only concern these don't matter. */
export function checkOwnSent(records: Subject[]): Promise<boolean> {
  return check(() => findUnsent((storage) => findOwn(storage, records)), 'LBL_MOBILE_CHANGES_WAIT');
}

/** The same for documents of which only the files matter. */
export function checkFilesSent(ids: string[]): Promise<boolean> {
  return check(() => findUnsentDocument(ids), 'LBL_MOBILE_DOCUMENT_FILE_WAITS');
}

/** Returns the name of a document whose latest file only the phone has. */
export function findUnsentDocument(ids: string[]): Promise<string | undefined> {
  return findUnsent(async ({ log }) => {
    const [id] = (await log.findUnsent(ids, 'filename')).keys();
    return id ? { module: 'Documents', id } : undefined;
  });
}

/** Returns the name of a record if the server lacks changes to it or to its line items. */
export function findUnsentRecord(record: Subject): Promise<string | undefined> {
  return findUnsent((storage) => findOwn(storage, [record]));
}

async function check(find: () => Promise<string | undefined>, label: string): Promise<boolean> {
  if (!checkConnection()) return false;
  if (!(await find())) return true;
  app.overlayManager.show(KEY, { templateOptions: { spinner: true } });
  await sendWaitingChanges(() => true).finally(() => app.overlayManager.hide(KEY));
  const name = await find();
  if (!name) return true;
  const messages = app.lang.get(label, undefined, { name });
  // The server may have refused them. There, the user can correct them or take them back.
  const link = { text: app.lang.get('LBL_OFFLINE_SHOW_CHANGES'), href: '#Offline/TxLog' };
  app.alert.show(KEY, { level: 'warning', messages, link, autoClose: true, forceUpdate: true });
  return false;
}

async function findUnsent(
  find: (storage: OfflineStorage) => Promise<Subject | undefined>,
): Promise<string | undefined> {
  const { storage } = app.offline ?? {};
  if (!storage) return undefined;
  try {
    const found = await find(storage);
    if (!found) return undefined;
    const { module, id = '' } = found;
    return nameInSentence(app.data.createBean(module, await storage.records.read(module, id)));
  } catch {
    // Without the database, nothing can be sent from it either, and the server has the latest version.
    return undefined;
  }
}

/** One of the records with waiting changes of its own, or of its line items. */
async function findOwn({ log }: OfflineStorage, records: Subject[]): Promise<Subject | undefined> {
  const unsent = await log.findUnsent(compact(map(records, 'id')));
  const own = records.find(({ id = '' }) => unsent.has(id));
  if (own) return own;
  // Usually, little waits, and a letter can be for thousands of records.
  if ((await log.list()).some(({ _tx_bean_module }) => OWNERS[_tx_bean_module])) {
    for (const { module, id } of records)
      if (id && (await log.hasUnsentParts({ module, id }))) return { module, id };
  }
  return undefined;
}

/** A customer with waiting changes whom the server can name in a document about one of the records. */
async function findCustomer(
  storage: OfflineStorage,
  records: Subject[],
): Promise<RecordReference | undefined> {
  const changed = (await storage.log.list()).flatMap((row) => [
    { module: row._tx_bean_module, id: row._tx_bean_id },
    { module: row._tx_related_module ?? '', id: row._tx_related_id ?? '' },
  ]);
  const customers = uniqBy(changed, 'id').filter(({ module }) => CUSTOMERS.includes(module));
  const unsent = await storage.log.findUnsent(map(customers, 'id'));
  const subjects = Object.entries(groupBy(records, 'module'));
  for (const customer of customers.filter(({ id }) => unsent.has(id))) {
    for (const subject of subjects)
      if ((await isNamed(storage, customer, ...subject)) || (await isContact(storage, customer, ...subject)))
        return customer;
  }
  return undefined;
}

/** Whether a field of the records names the customer. A list has only some of their fields. */
async function isNamed(
  { records: stored }: OfflineStorage,
  customer: RecordReference,
  module: string,
  records: Subject[],
): Promise<boolean> {
  const model = app.data.createBean(module);
  const names = map([...model.fieldsOfType('relate'), ...model.fieldsOfType('parent')], 'id_name');
  const ids = compact(map(records, 'id'));
  const copies = stored.isKept(module) ? keyBy(await stored.readRecordsByIds(module, ids), 'id') : {};
  return records.some(({ id = '', attributes }) => {
    const values: Attributes = { ...copies[id], ...attributes };
    return compact(names).some((name) => values[name] === customer.id);
  });
}

/** Whether the customer is a contact of the records. An account has too many of these for a letter. */
async function isContact(
  { records: stored }: OfflineStorage,
  customer: RecordReference,
  module: string,
  records: Subject[],
): Promise<boolean> {
  if (customer.module !== 'Contacts' || module === 'Accounts') return false;
  const ids = map(records, 'id');
  for (const { name: link } of app.data.createBean('Contacts').fieldsOfType('link')) {
    if (app.data.getRelatedModule('Contacts', link) !== module || !stored.isKept('Contacts', link)) continue;
    const linked = await stored.listRelated({ ...customer, link }, { max_num: NO_LIMIT });
    if (linked.some(({ id }) => ids.includes(id))) return true;
  }
  return false;
}
