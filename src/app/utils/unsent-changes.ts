import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import { nameInSentence } from './names-in-sentences';
import { sendWaitingChanges } from './send-waiting-changes';

/* The server makes PDFs, letters and envelopes from what it has. The screen also shows changes that wait on the phone, or that
   the server has refused. Ask here before such a request: the user learns which record isn't complete there. */

const KEY = 'unsent_changes';

interface Subject {
  module: string;
  id?: string;
}

/**
 * Whether the server has all that the screens show of these records, including their line items. Sends what waits, and tells
 * the user if that doesn't help.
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
    const unsent = await log.findUnsent(compact(records.map(({ id }) => id)), field);
    for (const { module, id } of records) {
      const isUnsent = id && (unsent.has(id) || (!field && (await log.hasUnsentParts({ module, id }))));
      if (isUnsent) return nameInSentence(app.data.createBean(module, await stored?.read(module, id)));
    }
    return undefined;
  };
  // Without the database, nothing can be sent from it either, and the server has the latest version.
  return find().catch(() => undefined);
}
