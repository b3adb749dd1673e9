import { compact } from 'lodash-es';
import { chooseAddress } from '../../../../fields/email/addresses';
import { awaitAnswer } from '../../../../framework/api/await-answer';
import type { RequestHandle, RequestMethod } from '../../../../framework/api/record-requests';
import { app } from '../../../../framework/app';
import type { Bean } from '../../../../framework/records/bean';
import type { Attributes } from '../../../../framework/records/model';
import { membersOf, recordsOf } from '../../../../framework/utils/members';
import { readAddressList } from './address-list';

/** Number of results that fit into the short list below an input. */
const INLINE_PARAMS = { max_num: 5, erased_fields: true };

/**
 * The text that a user types until it is a recipient, and the search for it. It belongs to the e-mail: the form can
 * replace the field while the server is still answering.
 */
export class RecipientEntry {
  static readonly #byMail = new WeakMap<Bean, Map<string, RecipientEntry>>();

  text = '';
  #running?: RequestHandle;
  #question?: { text: string; answer: Promise<Attributes[]> };

  /** Returns the entry for one of the e-mail's lists of recipients. */
  static of(mail: Bean, list: string): RecipientEntry {
    const entries = RecipientEntry.#byMail.get(mail) ?? new Map<string, RecipientEntry>();
    const entry = entries.get(list) ?? new RecipientEntry();
    RecipientEntry.#byMail.set(mail, entries.set(list, entry));
    return entry;
  }

  /** The complete addresses that the text consists of. If there are none, it is a search text. */
  get addresses(): string[] {
    return readAddressList(this.text);
  }

  /**
   * Finds recipients that match a text. Complete addresses match themselves. Repeats the requests for a text only after
   * an error. A new search cancels the previous one.
   */
  find(text: string): Promise<Attributes[]> {
    if (this.#question?.text === text) return this.#question.answer;
    const addresses = readAddressList(text);
    const answer = addresses.length ? this.#register(addresses) : this.#search(text);
    const question = { text, answer };
    this.#question = question;
    answer.catch(() => {
      if (this.#question === question) this.#question = undefined;
    });
    return answer;
  }

  async #register(addresses: string[]): Promise<Attributes[]> {
    const url = app.api.buildURL('EmailAddresses', '', null, INLINE_PARAMS);
    const registered: Attributes[] = [];
    for (const email_address of addresses) {
      const values = { email_address, invalid_email: false, opt_out: false, deleted: false };
      const answer = membersOf(await this.#ask('create', url, values));
      const name = app.lang.get('LBL_EMAIL_RECIPIENT_NEW_EMAIL', undefined, { email: answer.email_address });
      registered.push({ ...answer, name });
    }
    return registered;
  }

  async #search(q: string): Promise<Attributes[]> {
    const url = app.api.buildURL('Mail/recipients/find', '', null, { ...INLINE_PARAMS, q });
    return recordsOf(await this.#ask('read', url)).map(keepOneAddress);
  }

  #ask(method: RequestMethod, url: string, data?: object): Promise<unknown> {
    this.#running?.abort();
    return awaitAnswer((callbacks) => {
      this.#running = app.api.call(method, url, data, callbacks);
    });
  }
}

/** Only keeps the address that the e-mail would go to. The user sees it, because people can have the same name. */
export function keepOneAddress(person: Attributes): Attributes {
  return { ...person, email: compact([chooseAddress(person.email)]) };
}
