import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { linkField, nameField, ownershipFields, recordFields, relatedRecord } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

const document = texts('Signed document', 'Unterschriebenes Dokument');

const rows = ['name', 'status', 'date_entered', 'created_by_name'];

/** Documents that were sent to be signed. */
export const envelopes: ModuleDefinition = {
  name: 'DocuSignEnvelopes',
  ...moduleNames.DocuSignEnvelopes,
  fields: {
    ...recordFields,
    ...nameField(texts('Name'), 255),
    status: {
      type: 'enum',
      label: texts('Status'),
      options: 'docusign_envelope_status_list',
      readonly: true,
    },
    envelope_id: { type: 'varchar', label: texts('Envelope ID', 'Umschlagnummer'), readonly: true },
    ...relatedRecord('completed_document', 'Documents', document, { link: 'documents', readonly: true }),
    ...parentFields(),
    documents: linkField('Documents', 'document_envelopes', { link_type: 'one' }),
    ...ownershipFields,
  },
  views: {
    list: listView(
      ['name', 'date_entered', 'parent_name', 'status'],
      ['assigned_user_name'],
      'date_entered:desc',
    ),
    detail: recordView(
      'name',
      'status',
      'parent_name',
      'completed_document_name',
      'assigned_user_name',
      'date_entered',
    ),
    'docusign-drafts-list': listView(rows, [], 'date_entered:desc'),
    'docusign-envelopes-list': listView(rows, [], 'date_entered:desc'),
  },
  subpanels: [],
  filters: moduleFilters({ search: ['name'], fields: ['name', 'status'] }),
  labels: {
    LBL_HOMEPAGE_TITLE: texts('My Envelopes', 'Meine Umschläge'),
    LBL_OVERVIEW: texts('Overview', 'Übersicht'),
    LBL_ENVELOPES: texts('Envelopes', 'Umschläge'),
    LBL_DRAFTS: texts('Drafts', 'Entwürfe'),
    LBL_NEW_ENVELOPE: texts('New Envelope', 'Neuer Umschlag'),
    LBL_ENVELOPE_ID: texts('Envelope ID', 'Umschlagnummer'),
    LBL_LAST_AUDIT: texts('Last Audit', 'Zuletzt geprüft'),
    LBL_COMPLETED_DOCUMENT: texts('Completed Document', 'Unterschriebenes Dokument'),
    LBL_ENVELOPE_STATUS_CREATED: texts('Created', 'Entwurf'),
    LBL_ENVELOPE_STATUS_SENT: texts('Sent', 'Gesendet'),
    LBL_ENVELOPE_STATUS_DELIVERED: texts('Delivered', 'Zugestellt'),
    LBL_ENVELOPE_STATUS_COMPLETED: texts('Completed', 'Abgeschlossen'),
    LBL_ENVELOPE_STATUS_DECLINED: texts('Declined', 'Abgelehnt'),
    LBL_ENVELOPE_STATUS_VOIDED: texts('Voided', 'Ungültig'),
    LBL_ENVELOPE_STATUS_SIGNED: texts('Signed', 'Unterschrieben'),
    LBL_DOWNLOAD: texts('Download', 'Herunterladen'),
    LBL_OPEN_DRAFT: texts('Open Draft', 'Öffnen'),
    LBL_RESEND_BUTTON_LABEL: texts('Resend', 'Erneut senden'),
    LBL_FETCH_ENVELOPE_BUTTON_LABEL: texts('Fetch envelope', 'Umschlag aktualisieren'),
    LBL_FETCH_COMPLETED_BUTTON_LABEL: texts('Fetch completed document', 'Unterschriebenes Dokument holen'),
    LBL_PLEASE_LOG_IN: texts(
      'Connect your DocuSign account first, in the CRM on your computer.',
      'Verbinden Sie zuerst Ihr DocuSign-Konto, im CRM am Computer.',
    ),
    LBL_START_SIGN_PROMPT: texts(
      'Tap + to choose what is to be signed',
      'Tippen Sie auf +, um Dokumente zum Unterschreiben auszuwählen',
    ),
    LBL_NO_DOC_SELECTED: texts('Choose the documents first.', 'Wählen Sie zuerst die Dokumente aus.'),
    LBL_SELECT_RECIPIENTS: texts('Who has to sign?', 'Wer soll unterschreiben?'),
    LBL_ENVELOPE_SENT: texts('The envelope was sent again.', 'Der Umschlag wurde erneut gesendet.'),
    LBL_DOCUMENT_ADDED: texts('The signed document was added.', 'Das unterschriebene Dokument ist jetzt da.'),
    LBL_DOCUSING_NO_ATTACHMENT: texts(
      'This document has no file that could be signed.',
      'Dieses Dokument hat keine Datei, die man unterschreiben könnte.',
    ),
    LBL_DOCUSIGN_EXCLUDE_DOC: texts('Exclude', 'Weglassen'),
    LBL_DOCUSIGN_MISSING_APP: texts(
      'With the DocuSign app on your phone this is easier.',
      'Mit der DocuSign-App auf dem Telefon geht das einfacher.',
    ),
    LBL_DRAFT_DELETED_CONFIRMATION: texts(
      'This draft was deleted in DocuSign. Delete it here too?',
      'Dieser Entwurf wurde in DocuSign gelöscht. Auch hier löschen?',
    ),
    LBL_DRAFT_DELETE_SUCCESS: texts('The draft was deleted.', 'Der Entwurf wurde gelöscht.'),
    LBL_DRAFT_DELETE_ERROR: texts(
      'The draft could not be deleted.',
      'Der Entwurf konnte nicht gelöscht werden.',
    ),
    LBL_DRAFT_CHANGED_CONFIRM: texts(
      'This draft has changed in DocuSign. Take over its status there ({{status}})?',
      'Dieser Entwurf hat sich in DocuSign geändert. Den Status von dort übernehmen ({{status}})?',
    ),
    LBL_DRAFT_CHANGED_SUCCESS: texts(
      'The envelope is up to date.',
      'Der Umschlag ist auf dem neuesten Stand.',
    ),
    LBL_DRAFT_CHANGED_ERROR: texts(
      'The envelope could not be updated.',
      'Der Umschlag konnte nicht aktualisiert werden.',
    ),
  },
  settings: serviceSettings('yellow', 'qicon-document-lg'),
  tab: false,
};
