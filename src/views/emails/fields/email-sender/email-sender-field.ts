import type { FieldOptions } from '../../../../framework/components/field';
import type { Attributes } from '../../../../framework/records/model';
import { EmailRecipientsField } from '../email-recipients/email-recipients-field';

declare module '../../../../ui/component-registry' {
  interface FieldTypes {
    'email-sender': typeof EmailSenderField;
  }
}

/** The sender of an e-mail: a single address that the user can always replace. */
export class EmailSenderField extends EmailRecipientsField {
  static override listText = EmailRecipientsField.listText;

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.state.isEditMode = true;
  }

  /** This field is always in the same mode. */
  override startEditing(): void {}

  override onInput(): void {
    if (this.typedText) super.onInput();
    else this.#removeSender();
  }

  override addRecipients(records: Attributes[]): void {
    const senders = this.toParticipants(records);
    if (!senders.length) return;
    this.#removeSender();
    this.recipients?.add(senders);
  }

  #removeSender(): void {
    const sender = this.recipients?.at(0);
    if (sender) this.recipients?.remove(sender);
  }
}
