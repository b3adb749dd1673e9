import { checkConnection, isOnline } from '../../app/utils/connection';
import { getDefaultKey, type Options, toChoices } from '../../fields/enum/choices';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { isConnectivityError } from '../../offline/requests/failures';
import { coverWhile } from '../../ui/areas/load-patiently';
import type { EmailComposeView } from './email-compose-view';

export const ACCOUNT = 'outbound_email_id';

/** The accounts that the user can send e-mails from. Without one, the user can only save drafts. */
export class SenderAccounts {
  readonly #form: EmailComposeView;
  /** The present request, or the one that was answered. */
  #loading?: Promise<void>;
  #hasFailed = false;
  /** Undefined until they are known. */
  #accounts?: Options;
  /** The user knows that there is no account. */
  #isWarned = false;

  constructor(form: EmailComposeView) {
    this.#form = form;
  }

  /** Asks the server for the accounts, until it has answered. An alert that was shown before only returns with `forceAlert`. */
  async load({ forceAlert = false } = {}): Promise<void> {
    if (!this.#form.hasAccount) return;
    this.#loading ??= this.#load(forceAlert);
    await this.#loading;
  }

  async #load(forceAlert: boolean): Promise<void> {
    const form = this.#form;
    const request = { inMemory: true, module: 'Emails', field: ACCOUNT, shouldRefresh: true };
    const item = app.enumOptionsManager.getEnumOptions(request);
    try {
      await item.promise;
      this.#hasFailed = false;
    } catch (error) {
      this.#hasFailed = true;
      this.#loading = undefined;
      if (form.disposed || !checkConnection('emails-offline')) return;
      if (!(error instanceof HttpError)) return;
      if (!isAboutAccounts(error)) {
        app.error.handleHttpError(error, undefined, { forceAlert });
        return;
      }
    }
    if (form.disposed) return;
    this.#accounts = item.items?.();
    const canSend = this.#enableSending();
    this.proposeOne();
    // The accounts are requested again with each change of the connection.
    if (canSend || this.#isWarned) return;
    this.#isWarned = true;
    const { activeElement } = document;
    // The next keys are meant for the text, and would close the alert.
    if (activeElement?.matches(':read-write'))
      activeElement.addEventListener('focusout', this.#warn, { once: true });
    else this.#warn();
  }

  readonly #warn = (): void => {
    if (this.#form.disposed) return;
    app.dialogs.showAlert(app.lang.get('LBL_ERR_NO_OUTBOUND_ACCOUNTS_AVAILABLE'), {
      title: app.lang.get('LBL_WARNING'),
    });
  };

  onConnectionChange(): void {
    if (this.#hasFailed && isOnline()) this.load();
  }

  /**
   * Nothing can be sent without an account. They can still be on their way, or the connection can be back before anybody has
   * noticed, because nothing was sent since.
   */
  async areReady(): Promise<boolean> {
    const isChosen = () => Boolean(this.#form.model?.get(ACCOUNT));
    if (isChosen() || !isOnline()) return true;
    await coverWhile(this.load({ forceAlert: true }));
    return isChosen();
  }

  onChoice(): void {
    if (this.#accounts && this.#form.hasAccount) this.#enableSending();
  }

  /** A colleague's draft can have an account that the user can't send from, until they choose one of their own. */
  #enableSending(): boolean {
    const chosen = String(this.#form.model?.get(ACCOUNT) ?? '');
    const isOwn = !chosen || toChoices(this.#accounts).some(([account]) => account === chosen);
    const canSend = this.#accounts !== undefined && isOwn;
    this.#form.header?.setSaveBtnState({ enabled: canSend });
    return canSend;
  }

  /**
   * An e-mail has no sender if the accounts couldn't be loaded before it was written or saved as a draft. It gets the one that a
   * new e-mail starts with.
   */
  proposeOne(): void {
    const { model, hasAccount, unsaved } = this.#form;
    if (!model || !hasAccount || model.get(ACCOUNT)) return;
    const account = getDefaultKey('', toChoices(this.#accounts), []);
    if (account) unsaved?.fillIn({ [ACCOUNT]: account });
  }
}

/** Whether the server can't tell the accounts. Other errors are about the connection, the session or the app's version. */
function isAboutAccounts(error: HttpError): boolean {
  const { status } = error;
  return status === 403 || status === 404 || (status >= 500 && !isConnectivityError(error));
}
