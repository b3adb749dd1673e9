/*
 * Combines shared groups of fields for people, addresses, ownership and comments with the fields
 * peculiar to leads, and adds views, filters and the layout for converting a lead. The company is
 * free text in account_name, while account_id, the contact and the opportunity are read-only
 * references to other records. The conversion layout refers to lead fields by name, as do the
 * views and filters, so renaming a field means changing it in all of these places. Such names are
 * plain strings in this file.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { activityLinks } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { personFields, personNameFormat } from './people.ts';
import { recordSettings } from './settings.ts';
import {
  addressFieldNames,
  addressFields,
  commentFields,
  descriptionField,
  linkField,
  ownershipFields,
  recordFields,
  relatedRecord,
  relateField,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { comments, history, listView, recordView } from './views.ts';

/**
 * Shared by the detail and edit views. The person's name is left out because the two differ there:
 * detail shows the single field "name", edit asks for first name, last name and salutation. The
 * address names are spread from a prefix, which must be the same "primary_address" that creates
 * the address fields below; the account mapping of the conversion layout spells out names with
 * that prefix too.
 */
const profile = [
  'account_name',
  'title',
  'status',
  'phone_mobile',
  'phone_work',
  'email',
  'website',
  'interests',
  'lead_source',
  'description',
  ...addressFieldNames('primary_address'),
  'assigned_user_name',
  'department',
  'do_not_call',
  'tag',
  'team_name',
];

/**
 * In a fieldMapping, the key is the field of the new record and the value is the field it comes
 * from. For the account, phone_office is filled from the lead's phone_work, and
 * billing_address_city from primary_address_city. The opportunity takes its account_id and
 * account_name from the account's id and name instead, through dependentModules, so it depends on
 * the Accounts entry. Contact and account are required, the opportunity is optional. A new lead
 * starts with the status New, which is one of the three that the ready-made filter open_leads
 * accepts; a new open status must be added there as well.
 */
export const leads: ModuleDefinition = {
  name: 'Leads',
  ...moduleNames.Leads,
  fields: {
    ...recordFields,
    ...personFields,
    account_name: {
      type: 'varchar',
      label: texts('Company', 'Firma'),
      len: 255,
      unified_search: true,
    },
    status: {
      type: 'enum',
      label: texts('Status'),
      options: 'lead_status_dom',
      default: 'New',
      required: true,
    },
    lead_source: { type: 'enum', label: texts('Heard of us by', 'Kam durch'), options: 'lead_source_dom' },
    interests: {
      type: 'multienum',
      label: texts('Interested in', 'Interesse an'),
      options: 'product_group_dom',
    },
    website: { type: 'url', label: texts('Website', 'Webseite'), len: 255 },
    do_not_call: { type: 'bool', label: texts('Do not call', 'Nicht anrufen'), default: false },
    converted: { type: 'bool', label: texts('Converted', 'Umgewandelt'), readonly: true, default: false },
    account_id: { type: 'id', label: moduleNames.Accounts.singular, readonly: true },
    ...relatedRecord('contact', 'Contacts', moduleNames.Contacts.singular, {
      link: 'contact_link',
      readonly: true,
    }),
    opportunity_id: { type: 'id', label: moduleNames.Opportunities.singular, readonly: true },
    converted_opp_name: relateField('opportunity_id', 'Opportunities', moduleNames.Opportunities.singular, {
      link: 'opportunity_link',
      readonly: true,
    }),
    ...addressFields('primary_address'),
    ...descriptionField,
    ...ownershipFields,
    ...commentFields('lead'),
    account_link: linkField('Accounts', 'account_leads', { link_type: 'one' }),
    contact_link: linkField('Contacts', 'contact_leads', { link_type: 'one' }),
    opportunity_link: linkField('Opportunities', 'opportunity_leads', { link_type: 'one' }),
    ...activityLinks('lead'),
  },
  views: {
    list: listView(
      ['name', 'title', 'account_name', 'date_entered', 'status'],
      ['phone_mobile', 'phone_work', 'email1', 'lead_source', 'assigned_user_name', 'date_modified'],
      'date_entered:desc',
    ),
    detail: recordView('name', 'picture', ...profile, comments, ...history),
    edit: recordView('first_name', 'last_name', 'salutation', 'picture', ...profile),
    'dupecheck-list': recordView('name', 'account_name', 'email1', 'phone_mobile'),
  },
  subpanels: ['calls', 'meetings', 'tasks', 'notes'],
  layouts: {
    'convert-main': {
      modules: [
        {
          module: 'Contacts',
          required: true,
          copyData: true,
          duplicateCheckOnStart: true,
          duplicateCheckRequiredFields: ['last_name'],
          fieldMapping: {},
        },
        {
          module: 'Accounts',
          required: true,
          copyData: true,
          duplicateCheckOnStart: true,
          duplicateCheckRequiredFields: ['name'],
          fieldMapping: {
            name: 'account_name',
            phone_office: 'phone_work',
            billing_address_street: 'primary_address_street',
            billing_address_postalcode: 'primary_address_postalcode',
            billing_address_city: 'primary_address_city',
            billing_address_state: 'primary_address_state',
            billing_address_country: 'primary_address_country',
          },
        },
        {
          module: 'Opportunities',
          required: false,
          copyData: true,
          duplicateCheckOnStart: false,
          duplicateCheckRequiredFields: ['account_id'],
          fieldMapping: {},
          dependentModules: { Accounts: { fieldMapping: { account_id: 'id', account_name: 'name' } } },
          hiddenFields: { account_name: 'Accounts' },
        },
      ],
    },
  },
  filters: moduleFilters({
    search: ['name', ['first_name', 'last_name'], 'account_name', 'email1'],
    fields: [
      'first_name',
      'last_name',
      'account_name',
      'status',
      'lead_source',
      'interests',
      'primary_address_city',
    ],
    ready: [
      {
        id: 'open_leads',
        name: 'LBL_FILTER_OPEN',
        filter_definition: [{ status: { $in: ['New', 'Contacted', 'Qualified'] } }],
      },
    ],
  }),
  labels: {
    LBL_PRIMARY_ADDRESS: texts('Address', 'Adresse'),
    LBL_FILTER_OPEN: texts('Open leads', 'Offene Leads'),
  },
  settings: recordSettings('orange', 'qicon-lead-lg', {
    activityStreamEnabled: true,
    dupCheckEnabled: true,
    nameFormat: personNameFormat,
  }),
};
