import type { QueryParams, RequestHandle, RequestMethod } from '../../../../framework/api/record-requests';
import { app } from '../../../../framework/app';
import type { Attributes } from '../../../../framework/records/model';
import { isValidEmailAddress } from '../../../../framework/utils';
import { membersOf } from '../../../../framework/utils/members';

/** Number of results that fit into the short list below an input. */
const INLINE_PARAMS = { max_num: 5, erased_fields: true };

/** Searches for recipients on the server. A new search cancels the previous one. */
export class RecipientRequests {
  #running?: RequestHandle;

  /** Finds recipients that match a text. A complete address matches itself. */
  async find(text: string): Promise<Attributes[]> {
    if (!isValidEmailAddress(text)) {
      const { records } = await this.search({ ...INLINE_PARAMS, q: text });
      return Array.isArray(records) ? records : [];
    }
    const url = app.api.buildURL('EmailAddresses', '', null, INLINE_PARAMS);
    const address = { email_address: text, invalid_email: false, opt_out: false, deleted: false };
    const answer = membersOf(await this.#ask('create', url, address));
    const name = app.lang.get('LBL_EMAIL_RECIPIENT_NEW_EMAIL', undefined, { email: answer.email_address });
    return [{ ...answer, name }];
  }

  /** Finds people by name or address. Returns a page of records. */
  async search({ q, ...params }: QueryParams): Promise<Record<string, unknown>> {
    const url = app.api.buildURL('Mail/recipients/find', '', null, { ...params, q: q || undefined });
    return membersOf(await this.#ask('read', url));
  }

  #ask(method: RequestMethod, url: string, data?: object): Promise<unknown> {
    this.#running?.abort();
    return new Promise((resolve, reject) => {
      const complete = () => reject(new Error('The search was given up'));
      this.#running = app.api.call(method, url, data, { success: resolve, error: reject, complete });
    });
  }
}
