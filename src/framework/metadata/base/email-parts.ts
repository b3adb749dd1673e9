import type { ModuleMetadata } from '../metadata-types';
import { ALL_RECORDS, defineFilter, defineFilters } from './filters';
import { defineFields, relateField } from './record-fields';
import { defineView } from './views';

const ofType = (type: string) => ({ $or: [{ type: { $empty: '' } }, { type: { $equals: type } }] });

/** Texts for starting an e-mail. */
export const emailTemplates: ModuleMetadata = {
  _hash: 'EmailTemplatesHash',
  fields: defineFields({
    name: { type: 'name', vname: 'LBL_NAME', required: true },
    created_by_name: relateField('Users', 'created_by', 'LBL_CREATED'),
    date_modified: { type: 'datetimecombo', vname: 'LBL_DATE_MODIFIED' },
    has_variables: { type: 'bool', vname: 'LBL_HAS_VARIABLES' },
    description: { type: 'textarea', vname: 'LBL_DESCRIPTION' },
    assigned_user_name: relateField('Users', 'assigned_user_id', 'LBL_ASSIGNED_TO'),
    date_entered: { type: 'datetimecombo', vname: 'LBL_DATE_ENTERED' },
  }),
  views: {
    list: defineView(
      'name',
      'created_by_name',
      'date_modified',
      'has_variables',
      'description',
      'assigned_user_name',
      'date_entered',
    ),
  },
  layouts: {},
  filters: defineFilters(
    ['name', 'assigned_user_name', 'date_modified'],
    [
      ALL_RECORDS,
      defineFilter('all_email_type', 'LBL_FILTER_EMAIL_TYPE_TEMPLATES', ofType('email')),
      defineFilter('all_campaign_type', 'LBL_FILTER_CAMPAIGN_TYPE_TEMPLATES', ofType('campaign')),
      defineFilter('all_workflow_type', 'LBL_FILTER_WORKFLOW_TYPE_TEMPLATES', ofType('workflow')),
      defineFilter('all_system_type', 'LBL_FILTER_SYSTEM_TYPE_TEMPLATES', ofType('system')),
    ],
  ),
};

/** The user's e-mail signatures. */
export const userSignatures: ModuleMetadata = {
  _hash: 'UserSignaturesHash',
  fields: defineFields({
    name: { type: 'name', vname: 'LBL_NAME', required: true },
    is_default: { type: 'bool', vname: 'LBL_DEFAULT' },
    date_entered: { type: 'datetimecombo', vname: 'LBL_DATE_ENTERED' },
    date_modified: { type: 'datetimecombo', vname: 'LBL_DATE_MODIFIED' },
  }),
  views: { list: defineView('name', 'is_default', 'date_entered', 'date_modified') },
  layouts: {},
  filters: defineFilters(['name'], [ALL_RECORDS]),
};
