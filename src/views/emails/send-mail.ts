import type { RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { chooseRequest } from '../../framework/records/sync/choose-request';
import type { Endpoint } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { sendRequest } from '../edit/save-progress';

const MOST_CHANGES = 1000;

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
      if (request && isSent(stored)) {
        callbacks.success(options.relate ? { related_record: stored } : stored, request);
      } else callbacks.error(error);
    },
  });
  return request;
};

/** Asks the server whether a mail has gone of which the app hasn't heard. Fails when the server can't say. */
export async function hasGone(id: string): Promise<boolean> {
  const url = app.api.buildURL('Emails', '', { id }, { fields: 'state' });
  const stored = await sendRequest(
    (callbacks) => app.api.call('read', url, null, callbacks),
    ({ isGone }) => isGone,
  );
  return isSent(stored);
}

/** Whether parts of a draft still wait on the device. Without them an incomplete mail would go. */
export async function isWaiting(id: string): Promise<boolean> {
  const rows = (await app.offline?.storage?.log.list({ limit: MOST_CHANGES })) ?? [];
  return rows.some((row) => [row._tx_bean_id, row._tx_related_id].includes(id));
}

function isSent(mail: unknown): boolean {
  return membersOf(mail).state === 'Archived';
}
