import { HttpError } from '../../framework/api/http-error';
import type { RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { chooseRequest } from '../../framework/records/sync/choose-request';
import type { Endpoint } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { sendRequest } from '../edit/save-progress';
import { readLetters } from './email-body';

const MOST_CHANGES = 1000;

const LISTS = ['to_collection', 'cc_collection', 'bcc_collection', 'attachments_collection'];

/* Sending an e-mail differs from saving a record. The e-mail goes to the server in a single request, and the server
   sends it at once. After that, no one can recall, complete or merge it. The server keeps the sent e-mail in the
   archive. */

/** An earlier version of the e-mail has been sent. The user already knows. */
export class SentBefore extends HttpError {}

/** What an action button tells the server of the mail that it has prepared. The module has no such fields. */
const BUTTON_VALUES = ['mustLinkRecord', 'emailTemplateId'];

/** Saves an e-mail that is being written. If it is being sent, it never waits on the device. */
export const sendMail: Endpoint = (method, mail, options, callbacks) => {
  if (!(mail instanceof TarvoBean)) return undefined;
  const apiOptions = { ...options.apiOptions, neverWaits: mail.get('state') === 'Ready' };
  const fields = [...(options.fields ?? []), ...BUTTON_VALUES.filter((name) => mail.has(name))];
  const send = chooseRequest(method, mail, { ...options, fields, apiOptions, endpoint: undefined });
  const request: RequestHandle | undefined = send?.({
    ...callbacks,
    error: (error) => {
      const stored = error.newerRecord;
      // The response was lost, or the browser has repeated the request after the connection dropped.
      if (!request || !isSent(stored)) callbacks.error(error);
      else if (!isSameMail(stored, mail)) callbacks.error(refuse());
      else callbacks.success(options.relate ? { related_record: stored } : stored, request);
    },
  });
  return request;
};

/**
 * After a lost response, asks the server whether the e-mail was sent. Rejects if the server doesn't know, or if the
 * user has changed the e-mail since.
 */
export async function hasGone(mail: TarvoBean, id: string): Promise<boolean> {
  const fields = ['state', 'name', 'description_html', ...LISTS].join(',');
  const url = app.api.buildURL('Emails', '', { id }, { fields });
  const stored = await sendRequest(
    (callbacks) => app.api.call('read', url, null, callbacks),
    ({ isGone }) => isGone,
  );
  if (!isSent(stored)) return false;
  if (!isSameMail(stored, mail)) throw refuse();
  return true;
}

/** True if parts of a draft are still waiting on the device. Sending it now would send an incomplete e-mail. */
export async function isWaiting(id: string): Promise<boolean> {
  const rows = (await app.offline?.storage?.log.readTransactions({ limit: MOST_CHANGES })) ?? [];
  return rows.some((row) => [row._tx_bean_id, row._tx_related_id].includes(id));
}

function isSent(mail: unknown): boolean {
  return membersOf(mail).state === 'Archived';
}

/** True if the server has sent the current content of the form, as far as its response shows. */
function isSameMail(sent: unknown, mail: TarvoBean): boolean {
  const values = { ...mail.attributes, ...membersOf(sent) };
  return (
    String(values.name ?? '').trim() === String(mail.get('name') ?? '').trim() &&
    readLetters(values.description_html) === readLetters(mail.get('description_html')) &&
    LISTS.every((name) => isSameList(membersOf(sent)[name], mail.get(name)))
  );
}

function isSameList(sent: unknown, list: unknown): boolean {
  const { records, next_offset } = membersOf(sent);
  const isWhole = Object.values(membersOf(next_offset)).every((offset) => offset === -1);
  if (!Array.isArray(records) || !isWhole || !(list instanceof MixedBeanCollection)) return true;
  return records.length === list.length;
}

/** A sent e-mail can't be changed. The user is told, and the changes stay in the form. */
function refuse(): SentBefore {
  const messages = app.lang.get('LBL_MOBILE_EMAIL_SENT_BEFORE');
  app.alert.show('sent_before', { level: 'warning', messages, autoClose: false });
  return new SentBefore({}, 'abort', 'abort');
}
