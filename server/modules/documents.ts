/*
 * Describes the Documents module, where each record has a required file and can belong to an
 * opportunity. `filename` is declared after the shared file fields on purpose: the later entry
 * wins, and it makes the file required.
 */
import type { ModuleDefinition, SampleField } from '../module-definition.ts';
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
 * A function, so that each of the four fields for the latest version gets an object of its own.
 * They aren't stored with the document, can't be edited and aren't taken over when a record is
 * copied.
 */
const revision = (): SampleField => ({
  type: 'varchar',
  label: texts('Latest version', 'Neueste Fassung'),
  readonly: true,
  source: 'non-db',
  duplicate_on_record_copy: 'no',
});

/**
 * Shared by both record screens; the detail screen adds the history after it.
 */
const profile = [
  'name',
  'filename',
  'description',
  'opportunity_name',
  'assigned_user_name',
  'tag',
  'team_name',
];

/** Files for the whole company, such as letters and contracts. */
export const documents: ModuleDefinition = {
  name: 'Documents',
  ...moduleNames.Documents,
  fields: {
    ...recordFields,
    ...nameField(texts('Name'), 255),
    ...fileFields,
    filename: { type: 'file', label: texts('File', 'Datei'), required: true },
    ...descriptionField,
    document_revision_id: revision(),
    latest_revision_file_mime_type: revision(),
    latest_revision_file_size: revision(),
    latest_revision_file_ext: revision(),
    accounts: linkField('Accounts', 'accounts_documents'),
    ...relatedRecord('opportunity', 'Opportunities', texts('Contract for', 'Vertrag für'), {
      link: 'opportunities',
    }),
    opportunities: linkField('Opportunities', 'opportunity_contract', { link_type: 'one' }),
    envelopes: linkField('DocuSignEnvelopes', 'document_envelopes'),
    ...ownershipFields,
  },
  views: {
    list: listView(['name', 'assigned_user_name', 'filename', 'date_modified'], [], 'date_modified:desc'),
    detail: recordView(...profile, ...history),
    edit: recordView(...profile),
  },
  subpanels: [],
  filters: moduleFilters({ search: ['name'], fields: ['name', 'description'] }),
  settings: recordSettings('army', 'qicon-document-lg'),
};
