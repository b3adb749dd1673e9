import type { ModuleMetadata } from '../metadata-types';
import { defineFilters } from './filters';
import { defineFields, getRecordFields, relateField } from './record-fields';
import { defineRecentView, defineView } from './views';

const SELECTION_FIELDS = ['name', 'team_name', 'assigned_user_name', 'date_modified'];

/** Documents sent for an electronic signature. */
export const docusignEnvelopes: ModuleMetadata = {
  _hash: 'DocuSignEnvelopesHash',
  isTBAEnabled: false,
  archiveEnabled: true,
  isEscalatable: false,
  dupCheckEnabled: true,
  activityStreamEnabled: false,
  ftsEnabled: false,
  isBwcEnabled: false,
  globalSearchEnabled: false,
  favoritesEnabled: true,
  followingEnabled: true,
  fields: {
    ...getRecordFields('DocuSignEnvelopes'),
    ...defineFields({
      status: { type: 'enum', vname: 'LBL_STATUS', options: 'docusign_envelope_status_list' },
      envelope_id: { type: 'varchar', vname: 'LBL_ENVELOPE_ID' },
      completed_document: relateField('Documents', 'document_id', 'LBL_COMPLETED_DOCUMENT'),
      document_id: { type: 'id' },
      parent_name: {
        type: 'parent',
        vname: 'LBL_LIST_RELATED_TO',
        options: 'parent_type_display',
        type_name: 'parent_type',
        id_name: 'parent_id',
      },
      parent_id: { type: 'id' },
      parent_type: { type: 'parent_type' },
      last_audit: { type: 'datetimecombo', vname: 'LBL_LAST_AUDIT' },
      cloud_service_type: { type: 'varchar' },
      cloud_path: { type: 'varchar' },
      docusignenvelopes_documents_1: {
        type: 'link',
        module: 'Documents',
        relationship: 'docusignenvelopes_documents_1',
        source: 'non-db',
      },
      docusignenvelopes_documents_1_name: relateField(
        'Documents',
        'docusignenvelopes_documents_1documents_idb',
      ),
      docusignenvelopes_documents_1documents_idb: { type: 'id' },
    }),
  },
  views: {
    detail: defineView(
      'name',
      'status',
      'team_name',
      'assigned_user_name',
      {
        name: 'date_entered_by',
        type: 'fieldset',
        label: 'LBL_DATE_ENTERED',
        fields: ['date_entered', 'created_by_name'],
      },
      {
        name: 'date_modified_by',
        type: 'fieldset',
        label: 'LBL_DATE_MODIFIED',
        fields: ['date_modified', 'modified_by_name'],
      },
    ),
    list: defineRecentView(
      'name',
      'status',
      'completed_document',
      'assigned_user_name',
      'parent_name',
      'team_name',
      'date_entered',
      'date_modified',
      'created_by_name',
    ),
    'docusign-drafts-list': defineView('name', 'date_entered', 'created_by_name', 'status'),
    'docusign-envelopes-list': defineView('name', 'status', 'date_entered', 'created_by_name'),
    'selection-list': defineRecentView(...SELECTION_FIELDS),
    'dupecheck-list': defineRecentView(...SELECTION_FIELDS),
    'subpanel-list': defineView('name', 'status', 'assigned_user_name'),
  },
  layouts: {},
  filters: defineFilters(['name', 'status', 'assigned_user_name', 'date_entered', 'date_modified']),
};
