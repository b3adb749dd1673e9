/*
 * Defines the notes module: its fields, its views, and its links to the records a note can belong
 * to. Notes are also related to themselves, because an attachment is a note that hangs on another
 * note. The shared field groups are spread into one object, so their order matters where names
 * repeat: the later entry wins.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields, subjectLinks } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { recordSettings } from './settings.ts';
import {
  descriptionField,
  fileFields,
  linkField,
  nameField,
  ownershipFields,
  recordFields,
  relatedRecord,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { history, listView, recordView } from './views.ts';

/**
 * One text for the collection field, the link behind it and the label LBL_ATTACHMENTS, so the
 * three can't drift apart.
 */
const attachments = texts('Attachments', 'Anhänge');
/**
 * The views need an object here instead of a plain name, because it sets a type for display. The
 * field itself is a collection that reads through the link attachments.
 */
const attachmentList = { name: 'attachment_list', type: 'multi-attachments' };

/**
 * Shared by the detail and edit views. The detail view puts filename before these fields and the
 * history after them.
 */
const profile = ['parent_name', 'contact_name', 'assigned_user_name', 'tag', 'team_name'];

/**
 * Both ends of note_attachments are in this module: attachments leads to the notes below, and
 * attached_to, with link_type one, to the single note above. Removing either one leaves the
 * relationship with one side.
 */
export const notes: ModuleDefinition = {
  name: 'Notes',
  ...moduleNames.Notes,
  fields: {
    ...recordFields,
    ...nameField(texts('Subject', 'Betreff'), 255),
    ...descriptionField,
    ...fileFields,
    attachment_list: { type: 'collection', label: attachments, links: ['attachments'], source: 'non-db' },
    attachment_flag: { type: 'bool', label: texts('Is an attachment', 'Ist ein Anhang'), readonly: true },
    note_parent_id: { type: 'id', label: texts('Attached to', 'Anhang von') },
    ...parentFields('record_type_display'),
    ...relatedRecord('contact', 'Contacts', moduleNames.Contacts.singular, { link: 'contacts' }),
    ...ownershipFields,
    ...subjectLinks('notes'),
    calls: linkField('Calls', 'call_notes'),
    meetings: linkField('Meetings', 'meeting_notes'),
    tasks: linkField('Tasks', 'task_notes'),
    attachments: linkField('Notes', 'note_attachments', { label: attachments }),
    email_id: { type: 'id', label: moduleNames.Emails.singular },
    emails: linkField('Emails', 'emails_attachments'),
    attached_to: linkField('Notes', 'note_attachments', { link_type: 'one' }),
  },
  views: {
    list: listView(
      ['name', 'parent_name', 'contact_name', 'date_modified'],
      ['filename', 'assigned_user_name', 'date_entered'],
      'date_modified:desc',
    ),
    detail: recordView('name', 'description', attachmentList, 'filename', ...profile, ...history),
    edit: recordView('name', 'description', attachmentList, ...profile),
  },
  subpanels: [],
  filters: moduleFilters({
    search: ['name'],
    fields: ['name', 'parent_name', 'contact_name', 'description'],
  }),
  labels: { LBL_ATTACHMENTS: attachments },
  settings: recordSettings('army', 'qicon-note-lg'),
};
