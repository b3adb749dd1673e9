/*
 * Describes the module for documents that were sent for signing with DocuSign. An envelope refers
 * to the record it is about and to the signed document, and its status, envelope ID and signed
 * document are read-only, so there is a detail screen but none for editing. Besides the usual list
 * there are two more, for drafts and for envelopes, built from the same columns. The long list of
 * labels supplies the texts for these screens and their messages. Where a text contains
 * `{{status}}`, both languages need the placeholder, or the status would be missing from the
 * message.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { linkField, nameField, ownershipFields, recordFields, relatedRecord } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

/**
 * Label of the reference to the signed document. That reference is built from the prefix
 * `completed_document` but runs over the link `documents`, so the link's key must stay as it is
 * passed there. The link has type `one`, so an envelope leads to a single document.
 * `LBL_COMPLETED_DOCUMENT` has its own copy of the wording, so a change here doesn't reach it.
 * Within this module the name `document` means this label and hides the browser's global object of
 * the same name.
 */
const document = texts('Signed document', 'Unterschriebenes Dokument');

/**
 * Columns of the lists for drafts and for envelopes, kept in one place so that the two look alike.
 * Both sort by date of entry, newest first, and pass an empty second list, so they have no further
 * columns. The main list is separate: it shows `parent_name` where these show `created_by_name`,
 * has `assigned_user_name` in its second list, and puts the status last. A column added here
 * therefore changes two lists but not the main one.
 */
const rows = ['name', 'status', 'date_entered', 'created_by_name'];

/** Documents that were sent for signing. */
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
      'Please log in to DocuSign first!',
      'Verbinden Sie zuerst Ihr DocuSign-Konto, im CRM am Computer.',
    ),
    LBL_START_SIGN_PROMPT: texts(
      'Click Plus button to start signing process',
      'Tippen Sie auf +, um Dokumente zum Unterschreiben auszuwählen',
    ),
    LBL_NO_DOC_SELECTED: texts('Please select documents first', 'Wählen Sie zuerst die Dokumente aus.'),
    LBL_SELECT_RECIPIENTS: texts('Select signer recipient', 'Wer soll unterschreiben?'),
    LBL_ENVELOPE_SENT: texts('Envelope was sent again!', 'Der Umschlag wurde erneut gesendet.'),
    LBL_DOCUMENT_ADDED: texts('Document added on record!', 'Das unterschriebene Dokument ist jetzt da.'),
    LBL_DOCUSING_NO_ATTACHMENT: texts(
      'Documents without a file cannot be sent to DocuSign.',
      'Dieses Dokument hat keine Datei, die man unterschreiben könnte.',
    ),
    LBL_DOCUSIGN_EXCLUDE_DOC: texts('Exclude', 'Weglassen'),
    LBL_DOCUSIGN_MISSING_APP: texts(
      'You need to install DocuSign application for better experience.',
      'Mit der DocuSign-App auf dem Telefon geht das einfacher.',
    ),
    LBL_DRAFT_DELETED_CONFIRMATION: texts(
      'Draft has been deleted from DocuSign. Delete it from Korvel too?',
      'Dieser Entwurf wurde in DocuSign gelöscht. Auch hier löschen?',
    ),
    LBL_DRAFT_DELETE_SUCCESS: texts('DocuSign Envelope deleted!', 'Der Entwurf wurde gelöscht.'),
    LBL_DRAFT_DELETE_ERROR: texts(
      'DocuSign Envelope was not deleted. Check logs for details!',
      'Der Entwurf konnte nicht gelöscht werden.',
    ),
    LBL_DRAFT_CHANGED_CONFIRM: texts(
      'Draft has been changed. Update status to current one ({{status}})?',
      'Dieser Entwurf hat sich in DocuSign geändert. Den Status von dort übernehmen ({{status}})?',
    ),
    LBL_DRAFT_CHANGED_SUCCESS: texts(
      'DocuSign Envelope updated!',
      'Der Umschlag ist auf dem neuesten Stand.',
    ),
    LBL_DRAFT_CHANGED_ERROR: texts(
      'DocuSign Envelope status was not updated. Check logs for details!',
      'Der Umschlag konnte nicht aktualisiert werden.',
    ),
  },
  settings: serviceSettings('yellow', 'qicon-document-lg'),
  tab: false,
};
