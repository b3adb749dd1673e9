import { checkConnection } from '../../app/utils/connection';
import type { RecordAction } from '../record-actions/record-action';
import { HeaderEditView } from './header-edit-view';

/** The header of the screen on which an email is written: saving sends it. */
export class EmailHeaderEditView extends HeaderEditView {
  protected override getMoreActions(): RecordAction[] {
    return [];
  }

  /** Sends the email. One that could not be sent is still "Ready" when the user tries again. */
  override onSaveClick(): void {
    const isSending = ['Draft', 'Ready'].includes(String(this.model?.get('state')));
    if (isSending && !checkConnection('send_email_warning')) return;
    if (isSending) this.model?.set('state', 'Ready');
    super.onSaveClick();
  }
}
