import { checkConnection } from '../../app/utils/connection';
import { HeaderEditView } from '../../ui/header/header-edit-view';
import type { RecordAction } from '../../ui/record-actions/record-action';

/** The header of the screen for writing an email. Save sends the email. */
export class EmailHeaderEditView extends HeaderEditView {
  protected override getMoreActions(): RecordAction[] {
    return [];
  }

  /** Sends the email. If sending fails, its status is still "Ready" for the next attempt. */
  override onSaveClick(): void {
    const isSending = ['Draft', 'Ready'].includes(String(this.model?.get('state')));
    if (isSending && !checkConnection('send_email_warning')) return;
    if (isSending) this.model?.set('state', 'Ready');
    super.onSaveClick();
  }
}
