import { compact, uniq } from 'lodash-es';
import { nameInSentence } from '../app/utils/names-in-sentences';
import { app } from '../framework/app';
import type { FieldDefinition } from '../framework/metadata/metadata-types';
import type { Attributes } from '../framework/records/model';
import { sendWaitingChanges } from './send-waiting-changes';
import type { RecordReference } from './sql/log-row';
import { NO_LIMIT } from './sql/statement';

/* The server makes PDFs, letters and envelopes from what it has. The screen also shows changes that wait on the phone, or that
   the server has refused. Ask here before such a request: the user learns which record isn't complete there. */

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
  return check(() => findUnsent(records), 'LBL_MOBILE_CHANGES_WAIT');
}

/** The same for documents of which only the files matter. */
export function checkFilesSent(ids: string[]): Promise<boolean> {
  return check(() => findUnsentDocument(ids), 'LBL_MOBILE_DOCUMENT_FILE_WAITS');
}

/** Returns the name of a document whose latest file only the phone has. */
export function findUnsentDocument(ids: string[]): Promise<string | undefined> {
  return findUnsent(
    ids.map((id) => ({ module: 'Documents', id })),
    'filename',
  );
}

async function check(find: () => Promise<string | undefined>, label: string): Promise<boolean> {
  if (!(await find())) return true;
  app.overlayManager.show(KEY, { templateOptions: { spinner: true } });
  await sendWaitingChanges(() => true).finally(() => app.overlayManager.hide(KEY));
  const name = await find();
  if (!name) return true;
  const messages = app.lang.get(label, undefined, { name });
  app.alert.show(KEY, { level: 'warning', messages, autoClose: true, forceUpdate: true });
  return false;
}

async function findUnsent(records: Subject[], field?: string): Promise<string | undefined> {
  const { log, records: stored } = app.offline?.storage ?? {};
  if (!log) return undefined;
  const find = async () => {
    const waiting = field ? [] : await log.list();
    // Usually, nothing waits, and a letter can be for thousands of records.
    const hasCustomers = waiting.some(({ _tx_bean_module }) => CUSTOMERS.includes(_tx_bean_module));
    const customers = hasCustomers ? (await Promise.all(records.map(listCustomers))).flat() : [];
    const subjects = [...records, ...customers];
    const unsent = await log.findUnsent(uniq(compact(subjects.map(({ id }) => id))), field);
    for (const subject of subjects) {
      const { module, id } = subject;
      const hasParts = !field && records.includes(subject);
      const isUnsent = id && (unsent.has(id) || (hasParts && (await log.hasUnsentParts({ module, id }))));
      if (isUnsent) return nameInSentence(app.data.createBean(module, await stored?.read(module, id)));
    }
    return undefined;
  };
  // Without the database, nothing can be sent from it either, and the server has the latest version.
  return find().catch(() => undefined);
}

/**
 * The customers that the server can name in a document about a record: those in its fields, and its contacts. An account has too
 * many of these for a letter.
 */
async function listCustomers({ module, id, attributes }: Subject): Promise<RecordReference[]> {
  const stored = app.offline?.storage?.records;
  if (!id || !stored) return [];
  const record = app.data.createBean(module, { ...(await stored.read(module, id)), ...attributes });
  const fields = [...record.fieldsOfType('relate'), ...record.fieldsOfType('parent')];
  const named = fields.map(({ module: target, type_name = '', id_name = '' }) => ({
    module: String(target ?? record.get(type_name)),
    id: String(record.get(id_name) ?? ''),
  }));
  const hasContacts = ({ name }: FieldDefinition) =>
    app.data.getRelatedModule(module, name) === 'Contacts' && stored.isKept(module, name);
  const links = module === 'Accounts' ? [] : record.fieldsOfType('link').filter(hasContacts);
  const contacts = await Promise.all(
    links.map(({ name }) => stored.listRelated({ module, id, link: name }, { max_num: NO_LIMIT })),
  );
  const linked = contacts.flat().map((contact) => ({ module: 'Contacts', id: contact.id }));
  return [...named, ...linked].filter((each) => each.id && CUSTOMERS.includes(each.module));
}
