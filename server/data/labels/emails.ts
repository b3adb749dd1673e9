import { texts } from '../../modules/texts.ts';

/** Writing, answering and filing emails. */
export const emailLabels = {
  LBL_EMAIL_REPLY: texts('Reply', 'Antworten'),
  LBL_EMAIL_REPLY_ALL: texts('Reply to all', 'Allen antworten'),
  LBL_EMAIL_FORWARD: texts('Forward', 'Weiterleiten'),
  LBL_ARCHIVE_EMAIL: texts('Archive Email', 'E-Mail archivieren'),
  LBL_ARCHIVE: texts('Archive', 'Archivieren'),
  LBL_EMAIL_SEND: texts('Send', 'Senden'),
  LBL_EMAIL_SIGNATURE: texts('Signature', 'Signatur'),
  LBL_EMAIL_TEMPLATE: texts('Template', 'Vorlage'),
  LBL_EMAIL_ATTACH: texts('Attach', 'Anhängen'),
  LBL_EMAIL_CC: texts('CC'),
  LBL_EMAIL_BCC: texts('BCC'),
  LBL_FROM: texts('From', 'Von'),
  LBL_SHOW_LESS: texts('Show less', 'Weniger anzeigen'),
  LBL_EMAIL_COMPOSE_ERR_NO_RECIPIENTS: texts(
    'Please enter recipient(s) for this email.',
    'Bitte mindestens einen Empfänger eingeben.',
  ),
  LBL_ERR_NO_OUTBOUND_ACCOUNTS_AVAILABLE: texts(
    'No outbound email account found. Please contact your Korvel admin.',
    'Es gibt kein Konto zum Senden. Bitte an die Verwaltung wenden.',
  ),
  LBL_MOBILE_EMAIL_COMPOSE: texts('Compose Email', 'E-Mail schreiben'),
  LBL_MOBILE_EMAIL_SENDING: texts('Sending', 'Wird gesendet'),
  LBL_MOBILE_EMAIL_SENT: texts('Sent', 'Gesendet'),
  LBL_MOBILE_EMAIL_NOT_SENT: texts(
    'The email “{{{subject}}}” could not be sent when you were offline. It is a draft now: open it to send it.',
    'Die E-Mail „{{{subject}}}“ konnte ohne Verbindung nicht gesendet werden. Sie ist jetzt ein Entwurf: Öffnen Sie sie, um sie zu senden.',
  ),
  LBL_MOBILE_EMAIL_OPEN_RECIPIENT: texts(
    '“{{{text}}}” is nobody yet: choose from the results, or type the whole address.',
    '„{{{text}}}“ ist noch niemand: Wählen Sie aus den Ergebnissen, oder geben Sie die ganze Adresse ein.',
  ),
  LBL_MOBILE_EMAIL_SENT_BEFORE: texts(
    'This email has gone already, without your last changes. Copy them into a new one to send them.',
    'Diese E-Mail ist schon gesendet, ohne Ihre letzten Änderungen. Kopieren Sie diese in eine neue, um sie zu senden.',
  ),
  LBL_MOBILE_EMAIL_STILL_WAITS: texts(
    'Changes that you made to this email offline are still on their way. Send it in a moment.',
    'Offline gemachte Änderungen an dieser E-Mail sind noch unterwegs. Senden Sie sie gleich noch einmal.',
  ),
  LBL_MOBILE_EMAIL_SAVED_DRAFT: texts('Email saved as draft.', 'Als Entwurf gespeichert.'),
  LBL_MOBILE_EMAIL_SAVE_DRAFT_TITLE: texts(
    'Save this email as a draft?',
    'Diese E-Mail als Entwurf speichern?',
  ),
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CANCEL: texts('Discard email', 'Verwerfen'),
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM: texts('Save as draft', 'Entwurf speichern'),
  LBL_MOBILE_EMAIL_CHOOSE_SIGNATURE: texts('Select Signature', 'Signatur wählen'),
  LBL_MOBILE_EMAIL_CHOOSE_TEMPLATE: texts('Select Email Template', 'Vorlage wählen'),
  LBL_MOBILE_EMAIL_CONFIRM_TEMPLATE: texts(
    'The template will overwrite all contents in this email. Are you sure you want to use this template and overwrite content?',
    'Die Vorlage ersetzt den Text dieser E-Mail. Trotzdem verwenden?',
  ),
};
