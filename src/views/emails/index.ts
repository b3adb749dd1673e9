/*
 * Gathers the views, fields and Handlebars templates for writing e-mails in one object, and loads
 * their styles through the imports. The compose and header views are tied to the `Emails` module,
 * while the list picker and the fields name no module. The glob is eager, so the templates are
 * there as soon as this module has loaded.
 */
import './email-compose.css';
import './fields/email-recipients/email-recipients.css';
import './popup-list-picker.css';
import type { Area } from '../../ui/areas/area';
import { EmailComposeView } from './email-compose-view';
import { EmailHeaderEditView } from './email-header-edit-view';
import { EmailAttachmentsField } from './fields/email-attachments/email-attachments-field';
import { EmailRecipientsField } from './fields/email-recipients/email-recipients-field';
import { EmailSenderField } from './fields/email-sender/email-sender-field';
import { PopupListPickerView } from './popup-list-picker-view';

/** The code for writing e-mails. */
const emails: Area = {
  views: [
    { baseType: 'edit', module: 'Emails', cmp: EmailComposeView },
    { baseType: 'headerEdit', module: 'Emails', cmp: EmailHeaderEditView },
    { baseType: 'popup-list-picker', cmp: PopupListPickerView },
  ],
  fields: [
    { baseType: 'email-attachments', cmp: EmailAttachmentsField },
    { baseType: 'email-recipients', cmp: EmailRecipientsField },
    { baseType: 'email-sender', cmp: EmailSenderField },
  ],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
};
export default emails;
