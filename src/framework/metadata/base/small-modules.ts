import type { ModuleMetadata } from '../metadata-types';
import { ALL_RECORDS, defineFilters } from './filters';
import { defineFields, getRecordFields } from './record-fields';
import { defineRecentView, defineView } from './views';

/** What the user wrote or did, the names of the records in it, and the record that it's about. */
const postFields = {
  data: { type: 'json' },
  parent_id: { type: 'id' },
  parent_type: { type: 'varchar' },
};

/** The activity stream. Its dashlet has no fields. The maximum number of posts is a setting of the server. */
export const activities: ModuleMetadata = {
  _hash: 'ActivitiesHash',
  fields: defineFields({
    ...postFields,
    activity_type: { type: 'varchar' },
    comments: { type: 'link', relationship: 'comments' },
  }),
  views: { 'activitystream-dashlet': { meta: { view: {} } } },
  layouts: {},
};

/** Comments on an entry of the stream. */
export const comments: ModuleMetadata = {
  _hash: 'CommentsHash',
  fields: defineFields(postFields),
  views: {},
  layouts: {},
};

export const tags: ModuleMetadata = {
  _hash: 'TagsHash',
  fields: {
    ...getRecordFields('Tags'),
    ...defineFields({ name_lower: { type: 'varchar', len: 255 } }),
  },
  views: {
    list: defineRecentView('name', 'assigned_user_name', 'date_modified'),
    detail: defineView('name', 'description', 'assigned_user_name', 'date_entered'),
  },
  layouts: {},
  filters: defineFilters(['name', 'assigned_user_name', 'date_modified'], [ALL_RECORDS]),
};

/** Tasks that business processes assign to the user. */
export const processInbox: ModuleMetadata = {
  _hash: 'zulo_InboxHash',
  fields: defineFields({
    id: { type: 'id', required: true },
    name: { type: 'name', vname: 'LBL_RECORD_NAME' },
    cas_id: { type: 'int', vname: 'LBL_CAS_ID' },
    cas_due_date: { type: 'datetimecombo', vname: 'LBL_ZULO_LABEL_DUE_DATE' },
    cas_assignment_method: { type: 'varchar' },
    date_entered: { type: 'datetimecombo', vname: 'LBL_DATE_ENTERED' },
    date_modified: { type: 'datetimecombo', vname: 'LBL_DATE_MODIFIED' },
  }),
  views: { list: defineView('name', 'cas_id', 'cas_due_date', 'date_entered') },
  layouts: {},
  filters: defineFilters(['name'], [ALL_RECORDS]),
};
