import { texts } from '../../modules/texts.ts';

/** Writing, answering and filing emails. */
export const emailLabels = {
  LBL_EMAIL_REPLY: 'Antworten',
  LBL_EMAIL_REPLY_ALL: texts('Reply to all', 'Allen antworten'),
  LBL_EMAIL_FORWARD: 'Weiterleiten',
  LBL_ARCHIVE_EMAIL: 'E-Mail archivieren',
  LBL_ARCHIVE: 'Archivieren',
  LBL_EMAIL_SEND: 'Senden',
  LBL_EMAIL_SIGNATURE: 'Signatur',
  LBL_EMAIL_TEMPLATE: 'Vorlage',
  LBL_EMAIL_ATTACH: 'Anhängen',
  LBL_EMAIL_CC: 'CC',
  LBL_EMAIL_BCC: 'BCC',
  LBL_FROM: 'Von',
  LBL_SHOW_LESS: 'Weniger anzeigen',
  LBL_EMAIL_COMPOSE_ERR_NO_RECIPIENTS: 'Bitte mindestens einen Empfänger eingeben.',
  LBL_ERR_NO_OUTBOUND_ACCOUNTS_AVAILABLE:
    'Es gibt kein Konto zum Senden. Bitte wenden Sie sich an Ihre Administration.',
  LBL_MOBILE_EMAIL_COMPOSE: 'E-Mail schreiben',
  LBL_MOBILE_EMAIL_SENDING: 'Wird gesendet',
  LBL_MOBILE_EMAIL_SENT: 'Gesendet',
  LBL_MOBILE_EMAIL_SENT_ELSEWHERE:
    'Die E-Mail „{{{subject}}}“ wurde woanders gesendet, ohne Ihre offline gemachten Änderungen.',
  LBL_MOBILE_EMAIL_OPEN_RECIPIENT:
    '„{{{text}}}“ ist noch keine E-Mail-Adresse: Wählen Sie aus den Ergebnissen, oder geben Sie die ganze Adresse ein.',
  LBL_MOBILE_EMAIL_SENT_BEFORE:
    'Diese E-Mail ist schon an {{{people}}} gegangen, aber nicht so, wie sie hier steht.',
  LBL_MOBILE_EMAIL_DISCARDED_SENT: 'Die verworfene E-Mail war schon an {{{people}}} gegangen.',
  LBL_MOBILE_EMAIL_DISCARDED_UNCLEAR:
    'Die verworfene E-Mail ist vielleicht schon an {{{people}}} gegangen. Schauen Sie in Ihren E-Mails nach, wenn Sie online sind.',
  LBL_MOBILE_EMAIL_CHANGED_ELSEWHERE:
    'Diese E-Mail wurde woanders geändert: {{{fields}}}. So wie jetzt senden, an {{{people}}}?',
  LBL_MOBILE_EMAIL_FILE_REFUSED:
    'Der Server nimmt „{{{name}}}“ nicht an. Entfernen Sie die Datei, um diese E-Mail zu senden.',
  LBL_MOBILE_EMAIL_STILL_WAITS:
    'Offline gemachte Änderungen an dieser E-Mail sind noch unterwegs. Senden Sie die E-Mail gleich noch einmal.',
  LBL_MOBILE_EMAIL_SAVED_DRAFT: 'Als Entwurf gespeichert.',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_TITLE: 'Diese E-Mail als Entwurf speichern?',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CANCEL: 'Verwerfen',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM: 'Entwurf speichern',
  LBL_MOBILE_EMAIL_CHOOSE_SIGNATURE: 'Signatur wählen',
  LBL_MOBILE_EMAIL_CHOOSE_TEMPLATE: 'Vorlage wählen',
  LBL_MOBILE_EMAIL_CONFIRM_TEMPLATE: 'Die Vorlage ersetzt den Text dieser E-Mail. Trotzdem verwenden?',
};
