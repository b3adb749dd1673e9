/*
 * Keeps the display names and abbreviation of each module in one table, keyed by the module's
 * internal name. A module definition spreads its entry, which gives it singular, plural and icon
 * at once, and other definitions borrow single names as labels: leads label their account_id with
 * the singular of Accounts. Keys and display names can differ widely, as ProductTemplates is shown
 * as "Product" and Products as "Quoted item". Display names aren't unique either: RevenueLineItems
 * and Products both have the plural "Line items". Code must therefore identify a module by its
 * key, not by its text.
 */
import { texts } from './texts.ts';

/** The names of the modules, and their two-letter abbreviations for lists and menus. */
export const moduleNames = {
  Accounts: { singular: texts('Account', 'Firma'), plural: texts('Accounts', 'Firmen'), icon: 'Ac' },
  Contacts: { singular: texts('Contact', 'Kontakt'), plural: texts('Contacts', 'Kontakte'), icon: 'Co' },
  Leads: { singular: texts('Lead'), plural: texts('Leads'), icon: 'Le' },
  Opportunities: {
    singular: texts('Opportunity', 'Verkaufschance'),
    plural: texts('Opportunities', 'Verkaufschancen'),
    icon: 'Op',
  },
  RevenueLineItems: {
    singular: texts('Line item', 'Position'),
    plural: texts('Line items', 'Positionen'),
    icon: 'LI',
  },
  Cases: { singular: texts('Case', 'Anfrage'), plural: texts('Cases', 'Anfragen'), icon: 'Ca' },
  Calls: { singular: texts('Call', 'Anruf'), plural: texts('Calls', 'Anrufe'), icon: 'Cl' },
  Meetings: { singular: texts('Meeting', 'Termin'), plural: texts('Meetings', 'Termine'), icon: 'Me' },
  Tasks: { singular: texts('Task', 'Aufgabe'), plural: texts('Tasks', 'Aufgaben'), icon: 'Ta' },
  Notes: { singular: texts('Note', 'Notiz'), plural: texts('Notes', 'Notizen'), icon: 'No' },
  Documents: { singular: texts('Document', 'Dokument'), plural: texts('Documents', 'Dokumente'), icon: 'Do' },
  DocumentMerges: {
    singular: texts('Document merge', 'Dokumenterstellung'),
    plural: texts('Document Merges', 'Erstellte Dokumente'),
    icon: 'Dm',
  },
  DocumentTemplates: {
    singular: texts('Document template', 'Dokumentvorlage'),
    plural: texts('Document Templates', 'Dokumentvorlagen'),
    icon: 'Dt',
  },
  Users: { singular: texts('User', 'Benutzer'), plural: texts('Users', 'Benutzer'), icon: 'Us' },
  Teams: { singular: texts('Team'), plural: texts('Teams'), icon: 'Te' },
  Tags: { singular: texts('Tag', 'Schlagwort'), plural: texts('Tags', 'Schlagwörter'), icon: 'Tg' },
  CommentLog: {
    singular: texts('Comment', 'Kommentar'),
    plural: texts('Comments', 'Kommentare'),
    icon: 'Cm',
  },
  Filters: { singular: texts('Filter'), plural: texts('Filters', 'Filter'), icon: 'Fi' },
  PdfManager: {
    singular: texts('Print layout', 'Drucklayout'),
    plural: texts('Print layouts', 'Drucklayouts'),
    icon: 'Pl',
  },
  Forecasts: { singular: texts('Forecast', 'Prognose'), plural: texts('Forecasts', 'Prognosen'), icon: 'Fo' },
  Emails: { singular: texts('Email', 'E-Mail'), plural: texts('Emails', 'E-Mails'), icon: 'Em' },
  EmailParticipants: {
    singular: texts('Email participant', 'E-Mail-Teilnehmer'),
    plural: texts('Email participants', 'E-Mail-Teilnehmer'),
    icon: 'Ep',
  },
  EmailTemplates: {
    singular: texts('Email template', 'E-Mail-Vorlage'),
    plural: texts('Email templates', 'E-Mail-Vorlagen'),
    icon: 'Et',
  },
  UserSignatures: {
    singular: texts('Signature', 'Signatur'),
    plural: texts('Signatures', 'Signaturen'),
    icon: 'Si',
  },
  Quotes: { singular: texts('Quote', 'Angebot'), plural: texts('Quotes', 'Angebote'), icon: 'Qu' },
  ProductBundles: {
    singular: texts('Group of line items', 'Positionsgruppe'),
    plural: texts('Groups of line items', 'Positionsgruppen'),
    icon: 'Pb',
  },
  Products: {
    singular: texts('Quoted item', 'Angebotsposition'),
    plural: texts('Line items', 'Positionen'),
    icon: 'Qi',
  },
  ProductBundleNotes: {
    singular: texts('Comment', 'Kommentar'),
    plural: texts('Comments', 'Kommentare'),
    icon: 'Pn',
  },
  ProductTemplates: {
    singular: texts('Product', 'Produkt'),
    plural: texts('Products', 'Produkte'),
    icon: 'Pr',
  },
  TaxRates: {
    singular: texts('Tax rate', 'Steuersatz'),
    plural: texts('Tax rates', 'Steuersätze'),
    icon: 'Ta',
  },
  Purchases: { singular: texts('Purchase', 'Kauf'), plural: texts('Purchases', 'Käufe'), icon: 'Pu' },
  PurchasedLineItems: {
    singular: texts('Purchased item', 'Gekaufte Position'),
    plural: texts('Purchased items', 'Gekaufte Positionen'),
    icon: 'Pi',
  },
  Escalations: {
    singular: texts('Escalation', 'Eskalation'),
    plural: texts('Escalations', 'Eskalationen'),
    icon: 'Es',
  },
  zulo_Inbox: { singular: texts('Process', 'Prozess'), plural: texts('Processes', 'Prozesse'), icon: 'Pc' },
  Reports: { singular: texts('Report', 'Bericht'), plural: texts('Reports', 'Berichte'), icon: 'Re' },
  Dashboards: { singular: texts('Dashboard'), plural: texts('Dashboards'), icon: 'Da' },
  DocuSignEnvelopes: {
    singular: texts('Envelope', 'Umschlag'),
    plural: texts('Envelopes', 'Umschläge'),
    icon: 'En',
  },
  Activities: {
    singular: texts('Activity', 'Aktivität'),
    plural: texts('Activities', 'Aktivitäten'),
    icon: 'At',
  },
  Comments: { singular: texts('Comment', 'Kommentar'), plural: texts('Comments', 'Kommentare'), icon: 'Co' },
  MobileDevices: { singular: texts('Phone', 'Telefon'), plural: texts('Phones', 'Telefone'), icon: 'Ph' },
  EmbeddedFiles: {
    singular: texts('Embedded file', 'Datei im Text'),
    plural: texts('Embedded files', 'Dateien im Text'),
    icon: 'Ef',
  },
  Calendar: { singular: texts('Calendar', 'Kalender'), plural: texts('Calendars', 'Kalender'), icon: 'Ca' },
  Geocode: { singular: texts('Position'), plural: texts('Positions', 'Positionen'), icon: 'Ge' },
};

/**
 * The union of the keys above, so a new entry extends it without further work, and removing one
 * makes the uses of that name fail to compile. "Leads" is accepted, "Lead" is not. This works
 * because the table has no type annotation: declared as a Record with string keys, it would reduce
 * this type to string, and misspelled names would pass. The type exists only at compile time, so a
 * name that arrives as an ordinary string while the program runs has to be compared with the keys
 * of the table before it can count as a ModuleName.
 */
export type ModuleName = keyof typeof moduleNames;
