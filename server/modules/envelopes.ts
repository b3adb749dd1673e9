import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { linkField, nameField, ownershipFields, recordFields, relatedRecord } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

const document = texts('Signed document', 'Unterschriebenes Dokument');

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
    'docusign-drafts-list': recordView('name', 'date_entered', 'created_by_name', 'status'),
    'docusign-envelopes-list': recordView('name', 'status', 'date_entered', 'created_by_name'),
  },
  subpanels: [],
  filters: moduleFilters({ search: ['name'], fields: ['name', 'status'] }),
  settings: serviceSettings('yellow', 'qicon-document-lg'),
  tab: false,
};
