import { showLastingAlert } from '../../app/errors/lasting-alert';
import { awaitAnswer } from '../../framework/api/await-answer';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import { isSameFieldValue } from '../../framework/records/record-versions';
import { chooseRequest } from '../../framework/records/sync/choose-request';
import type { Endpoint } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { listRefusedFiles } from '../../offline/storage/log/refused-files';
import { sendRequest } from '../edit/save-progress';
import { ATTACHMENTS, CONTENT_FIELDS, nameRecipients, RECIPIENTS } from './mail-content';

/* Sending an e-mail differs from saving a record. The e-mail goes to the server in a single request, and the server
   sends it at once. After that, no one can recall, complete or merge it. The server keeps the sent e-mail in the
   archive. */

/** The e-mail has already been sent, maybe with another content than the form has now. */
export class SentBefore extends HttpError {
  readonly sent: Attributes;

  constructor(sent: Attributes) {
    super({}, 'abort', 'abort');
    this.sent = sent;
  }
}

/** What an action button tells the server of the mail that it has prepared. The module has no such fields. */
const BUTTON_VALUES = ['mustLinkRecord', 'emailTemplateId'];

/** Saves or sends an e-mail that is being written. */
export const sendMail: Endpoint = (method, mail, options, callbacks) => {
  if (!(mail instanceof TarvoBean)) return undefined;
  const fields = [...(options.fields ?? []), ...BUTTON_VALUES.filter((name) => mail.has(name))];
  const send = chooseRequest(method, mail, { ...options, fields, endpoint: undefined });
  return send?.({
    ...callbacks,
    error: (error) => {
      const stored = error.newerRecord;
      // The response was lost, or the browser has repeated the request after the connection dropped.
      callbacks.error(stored && isSent(stored) ? new SentBefore(stored) : error);
    },
  });
};

/** Where the archive files an e-mail. This can still change after the e-mail was sent. */
const FILING = ['team_name', 'parent_type', 'parent_id', 'tag'];

/** After a lost response, asks the server for the e-mail if it was sent. Rejects if the server doesn't know. */
export async function findSent(id: string): Promise<Attributes | undefined> {
  const fields = ['state', ...CONTENT_FIELDS, ...FILING].join(',');
  const answer = await sendRequest(
    (callbacks) => app.api.serverRequests.records('read', 'Emails', { id }, { fields }, callbacks),
    ({ isGone }) => isGone,
  );
  const stored = membersOf(answer);
  return isSent(stored) ? stored : undefined;
}

/** Saves where the user has filed an e-mail that has gone. */
export async function fileSent(mail: TarvoBean, id: string, stored: Attributes): Promise<void> {
  mail.set({ id, state: 'Archived', date_modified: stored.date_modified });
  const changed = FILING.filter(
    (name) =>
      name in stored &&
      mail.has(name) &&
      !isSameFieldValue(mail.getFieldDefinition(name)?.type, mail.get(name), stored[name]),
  );
  if (changed.length) await mail.saveAsync(null, { fields: changed });
}

/** The user has discarded an e-mail that was sent without getting a response. Tells whether it has gone out. */
export async function tellOfDiscarded(id: string, content: Attributes): Promise<void> {
  const tell = (label: string, mail: Attributes) => {
    const messages = app.lang.get(label, undefined, { people: nameRecipients(mail) });
    showLastingAlert('discarded_email', { messages });
  };
  try {
    const answer = await awaitAnswer((callbacks) =>
      app.api.serverRequests.records(
        'read',
        'Emails',
        { id },
        { fields: ['state', ...RECIPIENTS].join(',') },
        callbacks,
      ),
    );
    const stored = membersOf(answer);
    if (isSent(stored)) tell('LBL_MOBILE_EMAIL_DISCARDED_SENT', stored);
  } catch (error) {
    if (!(error instanceof HttpError && error.isGone)) tell('LBL_MOBILE_EMAIL_DISCARDED_UNCLEAR', content);
  }
}

/**
 * Parts of a draft may still wait on the device: sending it now would send an incomplete e-mail. `refused` names the files that
 * the server doesn't take. They only wait until the user has removed them from the e-mail.
 */
export async function findWaiting(mail: TarvoBean): Promise<{ isWaiting: boolean; refused: string[] }> {
  const { log } = app.offline?.storage ?? {};
  const rows = (await log?.list()) ?? [];
  const own = rows.filter((row) => [row._tx_bean_id, row._tx_related_id].includes(mail.id ?? null));
  const others = own.filter((row) => !listRefusedFiles(row).length);
  // The device sends a change that has failed only when the user asks for it.
  if (others.some((row) => row._tx_error_count)) await log?.tryAgain(mail);
  if (others.length) return { isWaiting: true, refused: [] };
  const files = mail.getRecords(ATTACHMENTS);
  const refused: string[] = [];
  for (const row of own) {
    const added = listRefusedFiles(row);
    const present = added.filter((file) => files?.has(String(file.id)));
    refused.push(...present.map(({ name }) => String(name)));
    if (present.length) continue;
    await log?.rollbackTransaction(row._tx_uid);
    // The server doesn't know the files, so it can't remove them either.
    for (const { id } of added)
      files?.remove(files.add({ id, _module: 'Notes', _link: 'attachments' }), FROM_SERVER);
  }
  return { isWaiting: false, refused };
}

function isSent({ state }: Attributes): boolean {
  return state === 'Archived';
}
