/*
 * Describes emails and what belongs to them: participants, relationships, templates and
 * signatures. People aren't stored in the email itself. Each is a participant record with a role,
 * and one table of roles produces the links on both sides, the collections for the screens and the
 * relationships between them. The relationship names, such as `emails_to`, must therefore agree in
 * all these places, which they do as long as they are derived from that table.
 */
import type { ModuleDefinition, SampleField, SampleRelationship } from '../module-definition.ts';
import { parentFields } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { recordSettings } from './settings.ts';
import { linkField, nameField, ownershipFields, partFields, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

/**
 * The keys are more than labels. From `cc` come the link `cc`, the collection `cc_collection`, the
 * relationship `emails_cc` and the value `cc` in the column `address_type`, which holds at most 10
 * characters. A new role also has to be added to `people`, where the recipients are listed by
 * hand.
 */
const roles = {
  from: texts('From', 'Von'),
  to: texts('To', 'An'),
  cc: texts('CC'),
  bcc: texts('BCC'),
};

/**
 * One label for the link, its collection and `LBL_ATTACHMENTS`.
 */
const attachments = texts('Attachments', 'Anhänge');
/**
 * Used for the address itself and for its ID.
 */
const address = texts('Email address', 'E-Mail-Adresse');

/** The participants of an email, by role: the link to them, and the collection that the screens show. */
const peopleFields = Object.fromEntries(
  Object.entries(roles).flatMap(([role, label]): [string, SampleField][] => [
    [role, linkField('EmailParticipants', `emails_${role}`, { label })],
    [`${role}_collection`, { type: 'collection', label, links: [role], source: 'non-db' }],
  ]),
);

/**
 * Stands alone because the list shows the sender without the other participants. The type given
 * here is for the screen, while the field itself is a `collection`.
 */
const sender = { name: 'from_collection', type: 'email-sender' };

/**
 * Sender first, then the recipients: `to` becomes the entry `to_collection` with type
 * `email-recipients`.
 */
const people = [
  sender,
  ...['to', 'cc', 'bcc'].map((role) => ({ name: `${role}_collection`, type: 'email-recipients' })),
];

/**
 * Plain names and entries with their own type can be mixed. The body is `description_html`; the
 * plain text in `description` is not on the screens.
 */
const content = [
  'name',
  { name: 'description_html', type: 'htmleditable' },
  { name: 'attachments_collection', type: 'email-attachments' },
  'parent_name',
];

/**
 * Only the entry `name` is taken from what `nameField` returns, and `required: false` has to come
 * after that spread to win. Without a given state an email counts as `Archived`. The detail screen
 * shows the state, the edit screen doesn't. Attachments are records of Notes, reached through a
 * link, and the collection of the same name makes them available to the screens.
 */
export const emails: ModuleDefinition = {
  name: 'Emails',
  ...moduleNames.Emails,
  fields: {
    ...recordFields,
    // A draft doesn't need a subject.
    name: {
      ...nameField(texts('Subject', 'Betreff'), 255).name,
      type: 'name',
      label: texts('Subject', 'Betreff'),
      required: false,
    },
    state: { type: 'enum', label: texts('Status'), options: 'email_state_dom', default: 'Archived' },
    date_sent: { type: 'datetimecombo', label: texts('Sent', 'Gesendet') },
    description: { type: 'text', label: texts('Plain text', 'Nur Text') },
    description_html: { type: 'htmleditable', label: texts('Message', 'Nachricht') },
    outbound_email_id: { type: 'enum', label: roles.from },
    reply_to_id: { type: 'id', label: texts('Answer to', 'Antwort auf') },
    ...peopleFields,
    attachments: linkField('Notes', 'emails_attachments', { label: attachments }),
    attachments_collection: {
      type: 'collection',
      label: attachments,
      links: ['attachments'],
      source: 'non-db',
    },
    ...parentFields('record_type_display'),
    accounts: linkField('Accounts', 'account_emails'),
    ...ownershipFields,
  },
  views: {
    list: listView(
      ['name', sender, 'parent_name', 'date_sent'],
      ['assigned_user_name', 'date_modified', 'date_entered'],
      'date_sent:desc',
    ),
    detail: recordView('state', 'date_sent', ...people, ...content, 'assigned_user_name', 'team_name', 'tag'),
    edit: recordView('date_sent', ...people, ...content, 'assigned_user_name', 'team_name', 'tag'),
  },
  subpanels: [],
  filters: moduleFilters({ search: ['name'], fields: ['name', 'date_sent', 'state', 'parent_name'] }),
  labels: {
    LBL_ATTACHMENTS: attachments,
    LBL_EMAIL_BODY: texts('Message', 'Nachricht'),
    LBL_EMAIL_COMPOSE_NO_SUBJECT: texts(
      'Send this email without a subject?',
      'Diese E-Mail ohne Betreff senden?',
    ),
    LBL_EMAIL_COMPOSE_NO_BODY: texts('Send this email without a text?', 'Diese E-Mail ohne Text senden?'),
    LBL_NO_RELATED_TO_WITH_TEMPLATE_SEND_ANYWAYS: texts(
      'The text has placeholders, but the email is about no record. Send it anyway?',
      'Der Text enthält Platzhalter, aber die E-Mail hat keinen Bezug. Trotzdem senden?',
    ),
  },
  settings: recordSettings('teal', 'qicon-email-lg'),
};

/** The participants of an email, each with the address that was used. */
export const emailParticipants: ModuleDefinition = {
  name: 'EmailParticipants',
  ...moduleNames.EmailParticipants,
  fields: {
    ...partFields,
    ...parentFields('email_people_dom'),
    email_address: { type: 'varchar', label: address, len: 255 },
    email_address_id: { type: 'id', label: address },
    invalid_email: { type: 'bool', label: texts('Invalid', 'Ungültig') },
    opt_out: { type: 'bool', label: texts('Wants no emails', 'Möchte keine E-Mails') },
    address_type: { type: 'varchar', label: texts('Role', 'Rolle'), len: 10 },
    email_id: { type: 'id', label: moduleNames.Emails.singular },
    ...Object.fromEntries(
      Object.keys(roles).map((role) => [`emails_${role}`, linkField('Emails', `emails_${role}`)]),
    ),
  },
  views: {},
  subpanels: [],
  tab: false,
};

/** The participants of an email by role, and its files. */
export const emailRelationships: SampleRelationship[] = [
  ...Object.keys(roles).map((role) => ({
    ...ofEmail(`emails_${role}`, 'EmailParticipants'),
    relationship_role_column: 'address_type',
    relationship_role_column_value: role,
  })),
  ofEmail('emails_attachments', 'Notes'),
];

/**
 * Has to stay a function declaration: `emailRelationships` calls it further up while the module
 * loads, which works only because declarations are hoisted. An arrow function in a `const` would
 * throw there.
 */
function ofEmail(name: string, module: 'EmailParticipants' | 'Notes'): SampleRelationship {
  // All the relationships join on `email_id` of the other module, so the four for participants
  // differ only by name and by the role column that the caller adds. The table name is the module
  // name in lower case: `EmailParticipants` gives `emailparticipants`.
  return {
    name,
    lhs_module: 'Emails',
    lhs_table: 'emails',
    lhs_key: 'id',
    rhs_module: module,
    rhs_table: module.toLowerCase(),
    rhs_key: 'email_id',
    relationship_type: 'one-to-many',
  };
}

/** Templates for emails. */
export const emailTemplates: ModuleDefinition = {
  name: 'EmailTemplates',
  ...moduleNames.EmailTemplates,
  fields: {
    ...recordFields,
    ...nameField(texts('Name')),
    type: { type: 'varchar', label: texts('Type', 'Art'), len: 20, default: 'email' },
    subject: { type: 'varchar', label: texts('Subject', 'Betreff'), len: 255 },
    body_html: { type: 'htmleditable', label: texts('Message', 'Nachricht') },
    has_variables: { type: 'bool', label: texts('Has placeholders', 'Mit Platzhaltern') },
    description: { type: 'text', label: texts('Description', 'Beschreibung') },
    ...ownershipFields,
  },
  views: {},
  subpanels: [],
  tab: false,
  isBuiltIn: true,
};

/** The email signatures of users. */
export const userSignatures: ModuleDefinition = {
  name: 'UserSignatures',
  ...moduleNames.UserSignatures,
  fields: {
    ...recordFields,
    ...nameField(texts('Name')),
    is_default: { type: 'bool', label: texts('Default', 'Standard') },
    signature_html: { type: 'htmleditable', label: texts('Signature', 'Signatur') },
  },
  views: {},
  subpanels: [],
  tab: false,
  isBuiltIn: true,
  isPrivate: true,
};
