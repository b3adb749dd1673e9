import { cloneDeep, isEqual } from 'lodash-es';
import { isOnline, showOnlineOperationWarning } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { RecordAction } from '../record-actions/record-action';
import { HeaderEditView } from './header-edit-view';
import type { HeaderOptions } from './header-view';

/** The header of the screen on which an email is written: saving sends it, leaving can keep a draft. */
export class EmailHeaderEditView extends HeaderEditView {
  #original: unknown;

  override initialize(options: HeaderOptions): void {
    super.initialize(options);
    this.#original = cloneDeep(this.model?.attributes);
  }

  protected override getMoreActions(): RecordAction[] {
    return [];
  }

  /** Sends the email. One that could not be sent is still "Ready" when the user tries again. */
  override onSaveClick(): void {
    const isSending = ['Draft', 'Ready'].includes(String(this.model?.get('state')));
    if (isSending && !isOnline()) {
      showOnlineOperationWarning('send_email_warning');
      return;
    }
    if (isSending) this.model?.set('state', 'Ready');
    super.onSaveClick();
  }

  override onCancelClick(): void {
    const { model } = this;
    const isUnchanged = isEqual(model?.attributes, this.#original);
    if (isUnchanged || model?.get('state') === 'Archived') super.onCancelClick();
    else this.#askToKeepDraft();
  }

  async #askToKeepDraft(): Promise<void> {
    const isKept = await app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_TITLE'), {
      title: '',
      buttonLabels: [
        app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_CANCEL'),
        app.lang.get('LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM'),
      ],
    });
    if (this.disposed) return;
    app.alert.dismissAlerts();
    if (isKept) this.#saveDraft();
    else if (!this.$('.header__btn--cancel').hasClass('disabled')) super.onCancelClick();
  }

  #saveDraft(): void {
    this.model?.set('state', 'Draft');
    this.setSaveBtnState({ enabled: true });
    super.onSaveClick();
  }
}
