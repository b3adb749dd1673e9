/*
 * Describes the Contacts module, whose records point to an account and also to other contacts.
 * Each such reference has two parts that belong together: the fields from `relatedRecord`, and a
 * link field whose key is passed to it as `link`. Values also travel along these references: a
 * chosen account supplies its billing address, and a record created for a contact takes over the
 * contact's company. The detail and edit screens share one list of names and differ in how they
 * start.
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
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { comments, history, listView, recordView } from './views.ts';

/**
 * Used for the fields of the reference and for its link `reports_to_link`, so that both read the
 * same. The opposite link, `direct_reports`, runs over the same relationship but has a label of
 * its own.
 */
const reportsTo = texts('Reports to', 'Berichtet an');

/**
 * Shared in the same way by the reference to the deputy and its link.
 */
const deputy = texts('Deputy', 'Vertretung');

/**
 * The common part of the detail and edit screens. Names of a person stay out of it, because the
 * detail screen shows the whole `name`, while the edit screen asks for first name, last name and
 * salutation separately. The two addresses are spread in at different places, the main one near
 * the top and the other one towards the end.
 */
const profile = [
  'account_name',
  'title',
  'phone_mobile',
  'phone_work',
  'email',
  'preferred_channel',
  'do_not_call',
  ...addressFieldNames('primary_address'),
  'department',
  'reports_to_name',
  'deputy_name',
  'languages',
  'birthdate',
  'lead_source',
  'service_level',
  'assigned_user_name',
  'description',
  ...addressFieldNames('alt_address'),
  'tag',
  'team_name',
];

/** A record that is created for a contact gets the contact's company. */
const companyOfContact = { populate_list: ['account_id', 'account_name'] };

/**
 * In the account's `populate_list` the keys are fields of the account and the values are fields of
 * the contact: `billing_address_city` fills `primary_address_city`. `companyOfContact` is a plain
 * list instead, since its names are the same on both sides. `service_level` is calculated from the
 * linked account and read-only, so it is changed at the account. The link `deputy` has the same
 * key as the prefix of its reference and stands after that spread, so the link definition is the
 * one that holds.
 */
export const contacts: ModuleDefinition = {
  name: 'Contacts',
  ...moduleNames.Contacts,
  fields: {
    ...recordFields,
    ...personFields,
    ...relatedRecord('account', 'Accounts', moduleNames.Accounts.singular, {
      link: 'accounts',
      populate_list: {
        billing_address_street: 'primary_address_street',
        billing_address_postalcode: 'primary_address_postalcode',
        billing_address_city: 'primary_address_city',
        billing_address_state: 'primary_address_state',
        billing_address_country: 'primary_address_country',
      },
    }),
    service_level: {
      type: 'enum',
      label: texts('Service level', 'Servicestufe'),
      options: 'service_level_dom',
      formula: 'related($accounts, "service_level")',
      calculated: true,
      enforced: true,
      readonly: true,
    },
    ...relatedRecord('reports_to', 'Contacts', reportsTo, { link: 'reports_to_link' }),
    ...relatedRecord('deputy', 'Contacts', deputy, { link: 'deputy' }),
    deputy: linkField('Contacts', 'contact_deputy', { link_type: 'one', label: deputy }),
    preferred_channel: {
      type: 'radioenum',
      label: texts('Prefers', 'Bevorzugt'),
      options: 'contact_channel_dom',
    },
    do_not_call: { type: 'bool', label: texts('Do not call', 'Nicht anrufen'), default: false },
    languages: { type: 'multienum', label: texts('Speaks', 'Spricht'), options: 'spoken_language_dom' },
    birthdate: { type: 'date', label: texts('Birthday', 'Geburtstag') },
    lead_source: { type: 'enum', label: texts('Heard of us by', 'Kam durch'), options: 'lead_source_dom' },
    ...addressFields('primary_address'),
    ...addressFields('alt_address'),
    ...descriptionField,
    ...ownershipFields,
    ...commentFields('contact'),
    mapped_accounts: {
      type: 'collection',
      label: moduleNames.Accounts.plural,
      links: ['accounts'],
      source: 'non-db',
    },
    accounts: linkField('Accounts', 'accounts_contacts'),
    opportunities: linkField('Opportunities', 'opportunities_contacts', companyOfContact),
    cases: linkField('Cases', 'contact_cases', companyOfContact),
    leads: linkField('Leads', 'contact_leads'),
    ...activityLinks('contact'),
    direct_reports: linkField('Contacts', 'contact_direct_reports', {
      label: texts('Team members', 'Mitarbeiter'),
    }),
    reports_to_link: linkField('Contacts', 'contact_direct_reports', {
      link_type: 'one',
      label: reportsTo,
    }),
  },
  views: {
    list: listView(
      ['name', 'title', 'account_name'],
      [
        'date_modified',
        'phone_mobile',
        'phone_work',
        'email1',
        'primary_address_city',
        'assigned_user_name',
        'date_entered',
      ],
      'name:asc',
    ),
    detail: recordView('name', 'picture', ...profile, comments, ...history),
    edit: recordView('first_name', 'last_name', 'salutation', 'picture', ...profile),
    'dupecheck-list': recordView('name', 'account_name', 'email1', 'phone_mobile'),
  },
  subpanels: ['opportunities', 'meetings', 'calls', 'tasks', 'notes', 'cases', 'accounts', 'direct_reports'],
  filters: moduleFilters({
    search: ['name', ['first_name', 'last_name'], 'email1'],
    fields: [
      'first_name',
      'last_name',
      'account_name',
      'title',
      'languages',
      'primary_address_city',
      'primary_address_country',
      'do_not_call',
      'birthdate',
    ],
  }),
  labels: {
    LBL_PRIMARY_ADDRESS: texts('Address', 'Adresse'),
    LBL_ALT_ADDRESS: texts('Other address', 'Weitere Adresse'),
  },
  settings: recordSettings('purple', 'qicon-contact-lg', {
    activityStreamEnabled: true,
    dupCheckEnabled: true,
    nameFormat: personNameFormat,
  }),
};
