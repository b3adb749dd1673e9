import { omit } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { SaveOutcome } from '../edit/save-chain';
import type { EmailComposeView } from './email-compose-view';
import { getContent, isSentAs, nameRecipients } from './mail-content';
import { fileSent, findSent, SentBefore } from './send-mail';
import { ACCOUNT } from './sender-accounts';

/** How an e-mail leaves the form. One that was sent before is only stored. */
export type Way = 'send' | 'draft' | 'archive';

/**
 * Knows what the user wants to happen with an e-mail, and whether it has gone already. It must only be sent once, and nothing can
 * be added after that.
 */
export class MailDelivery {
  readonly #form: EmailComposeView;
  /** What the present save is for. Meanwhile, the record can get another `state` from the server. */
  #wish?: Way;
  #hasGoneBefore = false;

  constructor(form: EmailComposeView) {
    this.#form = form;
  }

  get way(): Way {
    if (this.#wish) return this.#wish;
    if (this.#form.isArchiveCreate || this.#form.isArchived()) return 'archive';
    return this.#form.model?.get('state') === 'Draft' ? 'draft' : 'send';
  }

  get isSending(): boolean {
    return this.#wish === 'send';
  }

  /** An earlier version of the e-mail was sent, so it can't be sent or saved as a draft any more. */
  get hasGoneBefore(): boolean {
    return this.#hasGoneBefore;
  }

  /** Runs a save with what the user wants now. */
  async carry(save: () => Promise<SaveOutcome>): Promise<SaveOutcome> {
    this.#wish = this.way;
    try {
      return await save();
    } finally {
      this.#wish = undefined;
    }
  }

  /** Nothing can be added to an e-mail that has gone. `sendMail` tells the user when they send or save theirs. */
  leavesAside({ state }: Attributes): boolean {
    const form = this.#form;
    if (state !== 'Archived' || form.isArchived()) return false;
    return this.way === 'send' || form.hasNewContent || form.getTypingFields().length > 0;
  }

  /**
   * After a lost response, only the server knows whether the e-mail was sent. It doesn't always refuse to send it again: the form
   * may have loaded the sent version in the meantime, so there is no conflict.
   */
  async deliver(send: () => Promise<unknown>): Promise<undefined> {
    const { model, unsaved } = this.#form;
    const id = model?.id ?? unsaved?.newId;
    const isAsked = this.way !== 'archive' && unsaved?.isUnanswered;
    try {
      const sent = id && isAsked && (await findSent(id));
      if (sent) throw new SentBefore(sent);
      await send();
    } catch (error) {
      if (!(error instanceof SentBefore) || !model || !id) throw error;
      // It doesn't matter that a colleague has sent it from their own account, unless the user has chosen another one.
      const isChosen = unsaved?.enteredFields.includes(ACCOUNT);
      const content = omit(getContent(model), isChosen ? [] : ACCOUNT);
      if (!isSentAs(content, error.sent)) throw error;
      await fileSent(model, id, error.sent);
    }
  }

  /** What was sent can't be changed any more. The form stays open, so that the user can copy their last changes. */
  tellOfSent({ sent }: SentBefore): void {
    this.#hasGoneBefore = true;
    const people = nameRecipients(sent);
    app.dialogs.showAlert(app.lang.get('LBL_MOBILE_EMAIL_SENT_BEFORE', undefined, { people }));
  }
}
