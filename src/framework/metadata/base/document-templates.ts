import type { ModuleMetadata } from '../metadata-types';
import { defineFilters } from './filters';
import { defineFields, getRecordFields } from './record-fields';
import { defineView } from './views';

/** Documents with placeholders, which a merge fills with the values of a record. */
export const documentTemplates: ModuleMetadata = {
  _hash: 'DocumentTemplatesHash',
  isTBAEnabled: false,
  archiveEnabled: true,
  isEscalatable: false,
  dupCheckEnabled: false,
  activityStreamEnabled: false,
  ftsEnabled: false,
  isBwcEnabled: false,
  globalSearchEnabled: false,
  favoritesEnabled: true,
  followingEnabled: true,
  fields: {
    ...getRecordFields('DocumentTemplates'),
    ...defineFields({
      filename: { type: 'file', vname: 'LBL_FILENAME', required: true },
      file_ext: { type: 'varchar' },
      file_mime_type: { type: 'varchar' },
      file_size: { type: 'int' },
      template_module: { type: 'enum', vname: 'LBL_TEMPLATE_MODULE' },
      use_revisions: { type: 'bool' },
      label_merging: { type: 'bool' },
      prefix: { type: 'varchar' },
      postfix: { type: 'varchar' },
    }),
  },
  views: {
    list: defineView(
      'name',
      'template_module',
      'filename',
      'assigned_user_name',
      'created_by_name',
      'date_entered',
    ),
    detail: defineView('name', 'filename', 'assigned_user_name', 'date_entered'),
    edit: defineView('name', 'filename', 'assigned_user_name', 'date_entered'),
  },
  layouts: {},
  filters: defineFilters(['name', 'template_module', 'assigned_user_name', 'date_entered']),
};
