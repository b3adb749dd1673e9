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

/*
 * Sending isn't saving. A mail goes to the server as a whole, in one request, and the server sends it at once: nobody can
 * take it back, complete it or merge it with another version. What the server has sent it keeps as an archived mail.
 */

/** Saves a mail that is being written. One that is to be sent never waits on the device. */
export const sendMail: Endpoint = (method, mail, options, callbacks) => {
  if (!(mail instanceof TarvoBean)) return undefined;
  const apiOptions = { ...options.apiOptions, neverWaits: mail.get('state') === 'Ready' };
  const send = chooseRequest(method, mail, { ...options, apiOptions, endpoint: undefined });
  const request: RequestHandle | undefined = send?.({
    ...callbacks,
    error: (error) => {
      const stored = error.newerRecord;
      // Its answer was lost, or the browser has repeated the request because the connection had dropped.
      if (!request || !isSent(stored)) callbacks.error(error);
      else if (!isSameMail(stored, mail)) callbacks.error(giveUp());
      else callbacks.success(options.relate ? { related_record: stored } : stored, request);
    },
  });
  return request;
};

/**
 * Asks the server whether a mail has gone of which the app hasn't heard. Fails when the server can't say, and when the user
 * has changed the mail since.
 */
export async function hasGone(mail: TarvoBean, id: string): Promise<boolean> {
  const fields = ['state', 'name', 'description_html', ...LISTS].join(',');
  const url = app.api.buildURL('Emails', '', { id }, { fields });
  const stored = await sendRequest(
    (callbacks) => app.api.call('read', url, null, callbacks),
    ({ isGone }) => isGone,
  );
  if (!isSent(stored)) return false;
  if (!isSameMail(stored, mail)) throw giveUp();
  return true;
}

/** Whether parts of a draft still wait on the device. Without them an incomplete mail would go. */
export async function isWaiting(id: string): Promise<boolean> {
  const rows = (await app.offline?.storage?.log.list({ limit: MOST_CHANGES })) ?? [];
  return rows.some((row) => [row._tx_bean_id, row._tx_related_id].includes(id));
}

function isSent(mail: unknown): boolean {
  return membersOf(mail).state === 'Archived';
}

/** Whether the server has sent what stands in the form, as far as its answer says. */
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

/** Nobody can add to a mail that has gone. The user hears so, and the changes stay in the form. */
function giveUp(): HttpError {
  const messages = app.lang.get('LBL_MOBILE_EMAIL_SENT_BEFORE');
  app.alert.show('sent_before', { level: 'warning', messages, autoClose: false });
  return new HttpError({}, 'abort', 'abort');
}
