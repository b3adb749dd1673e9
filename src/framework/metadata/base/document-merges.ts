import type { ModuleMetadata } from '../metadata-types';
import { defineFilters } from './filters';
import { defineFields, getRecordFields, relateField } from './record-fields';
import { defineRecentView } from './views';

/** Creates documents from a template and the values of records. */
export const documentMerges: ModuleMetadata = {
  _hash: 'DocumentMergesHash',
  isTBAEnabled: false,
  archiveEnabled: false,
  isEscalatable: false,
  dupCheckEnabled: false,
  activityStreamEnabled: false,
  ftsEnabled: false,
  isBwcEnabled: false,
  globalSearchEnabled: true,
  favoritesEnabled: true,
  followingEnabled: true,
  fields: {
    ...getRecordFields('DocumentMerges'),
    ...defineFields({
      parent_name: {
        type: 'parent',
        vname: 'LBL_RECORD',
        options: 'parent_type_display',
        type_name: 'parent_type',
        id_name: 'parent_id',
      },
      parent_type: { type: 'parent_type' },
      parent_id: { type: 'id' },
      template: relateField('DocumentTemplates', 'template_id', 'LBL_TEMPLATE'),
      template_id: { type: 'id' },
      generated_document_id: { type: 'id' },
      status: { type: 'enum', vname: 'LBL_STATUS', options: 'merge_status_list' },
      merge_type: { type: 'enum', options: 'merge_type_list' },
      file_type: { type: 'enum', options: 'file_type_list' },
      message: { type: 'varchar' },
      seen: { type: 'bool' },
      dismissed: { type: 'bool' },
      record_ids: { type: 'multimerge-records' },
    }),
  },
  views: { list: defineRecentView('name', 'status', 'parent_name', 'template', 'date_modified') },
  layouts: {},
  filters: defineFilters(['name', 'status', 'assigned_user_name', 'date_modified']),
};
