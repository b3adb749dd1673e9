/*
 * Describes customer companies as plain data, evaluated once when the module loads. Shared
 * builders and local entries are merged into one record of fields, and the views, subpanels and
 * filters refer to those fields by name, as strings. `describeModule` takes a definition of this
 * shape and gives each field its name and label key, and each subpanel entry its component.
 * Renaming a field therefore means changing its key and the strings that name it, because the type
 * of `subpanels`, for one, is `string[]` and accepts a wrong name.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { activityLinks } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { recordSettings } from './settings.ts';
import {
  addressFieldNames,
  addressFields,
  commentFields,
  currencyField,
  currencyFields,
  descriptionField,
  emailFields,
  linkField,
  nameField,
  ownershipFields,
  recordFields,
  relatedRecord,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { comments, history, listView, recordView } from './views.ts';

/**
 * Shared by the `relatedRecord` fields and the `head_office` link, so that both carry the same
 * label in each language.
 */
const headOffice = texts('Head office', 'Hauptsitz');

/**
 * Goes into both `detail` and `edit`, so a field added here reaches both views in the same
 * position. `detail` appends the comments and the history, while `dupecheck-list` has its own
 * short list and is not affected.
 */
const profile = [
  'name',
  'phone_office',
  'email',
  'website',
  ...addressFieldNames('billing_address'),
  'industry',
  'account_type',
  'interests',
  'service_level',
  'on_credit_hold',
  'assigned_user_name',
  'description',
  ...addressFieldNames('shipping_address'),
  'phone_alternate',
  'annual_revenue',
  'employees',
  'customer_since',
  'head_office_name',
  'tag',
  'team_name',
];

/**
 * In `fields`, a later entry replaces an earlier one with the same key, so the position of a
 * spread matters. The `account_branches` relationship joins this module to itself: `branches` is
 * one end, and `head_office` is the other, with `link_type: 'one'`. The subpanels `meetings`,
 * `calls`, `tasks` and `notes` rely on the links from `activityLinks('account')`. A link that
 * `subpanels` leaves out, such as `purchases`, is still sent as a field but gets no panel. The
 * filter name `LBL_FILTER_CUSTOMERS` has its texts under the same key in `labels`.
 */
export const accounts: ModuleDefinition = {
  name: 'Accounts',
  ...moduleNames.Accounts,
  fields: {
    ...recordFields,
    ...nameField(texts('Name')),
    account_type: {
      type: 'enum',
      label: texts('Type', 'Art'),
      options: 'account_type_dom',
      default: 'Prospect',
    },
    industry: { type: 'enum', label: texts('Industry', 'Branche'), options: 'industry_dom' },
    phone_office: { type: 'phone', label: texts('Phone', 'Telefon'), len: 100, unified_search: true },
    phone_alternate: { type: 'phone', label: texts('Other phone', 'Weiteres Telefon'), len: 100 },
    website: { type: 'url', label: texts('Website', 'Webseite'), len: 255 },
    ...emailFields,
    ...addressFields('billing_address'),
    ...addressFields('shipping_address'),
    interests: {
      type: 'multienum',
      label: texts('Buys from us', 'Kauft bei uns'),
      options: 'product_group_dom',
    },
    service_level: {
      type: 'enum',
      label: texts('Service level', 'Servicestufe'),
      options: 'service_level_dom',
    },
    employees: { type: 'int', label: texts('Employees', 'Mitarbeiter') },
    annual_revenue: currencyField(texts('Annual revenue', 'Jahresumsatz')),
    ...currencyFields,
    customer_since: { type: 'date', label: texts('Customer since', 'Kunde seit') },
    on_credit_hold: { type: 'bool', label: texts('On credit hold', 'Liefersperre'), default: false },
    ...relatedRecord('head_office', 'Accounts', headOffice, { link: 'head_office' }),
    ...descriptionField,
    ...ownershipFields,
    ...commentFields('account'),
    contacts: linkField('Contacts', 'accounts_contacts'),
    opportunities: linkField('Opportunities', 'accounts_opportunities'),
    revenuelineitems: linkField('RevenueLineItems', 'account_revenuelineitems'),
    cases: linkField('Cases', 'account_cases'),
    quotes: linkField('Quotes', 'account_quotes'),
    purchases: linkField('Purchases', 'account_purchases'),
    documents: linkField('Documents', 'accounts_documents'),
    leads: linkField('Leads', 'account_leads'),
    ...activityLinks('account'),
    emails: linkField('Emails', 'account_emails'),
    branches: linkField('Accounts', 'account_branches', {
      label: texts('Branches', 'Standorte'),
    }),
    head_office: linkField('Accounts', 'account_branches', {
      link_type: 'one',
      label: headOffice,
    }),
  },
  views: {
    list: listView(
      ['name', 'billing_address_city', 'industry', 'account_type'],
      [
        'date_modified',
        'phone_office',
        'email1',
        'billing_address_country',
        'assigned_user_name',
        'date_entered',
      ],
      'name:asc',
    ),
    detail: recordView(...profile, comments, ...history),
    edit: recordView(...profile),
    'dupecheck-list': recordView('name', 'billing_address_city', 'phone_office', 'website'),
  },
  subpanels: [
    'contacts',
    'opportunities',
    'quotes',
    'meetings',
    'calls',
    'tasks',
    'notes',
    'emails',
    'documents',
    'cases',
    'leads',
    'revenuelineitems',
    'branches',
  ],
  filters: moduleFilters({
    search: ['name', 'email1', 'billing_address_city'],
    fields: [
      'name',
      'account_type',
      'industry',
      'interests',
      'billing_address_city',
      'billing_address_country',
    ],
    special: { $distance: { type: 'maps-distance', vname: 'LBL_MAP_DISTANCE' } },
    ready: [
      {
        id: 'customers',
        name: 'LBL_FILTER_CUSTOMERS',
        filter_definition: [{ account_type: { $in: ['Customer'] } }],
      },
    ],
  }),
  labels: {
    LBL_BILLING_ADDRESS: texts('Address', 'Adresse'),
    LBL_SHIPPING_ADDRESS: texts('Delivery address', 'Lieferadresse'),
    LBL_FILTER_CUSTOMERS: texts('Customers', 'Kunden'),
  },
  settings: recordSettings('ocean', 'qicon-account-lg', {
    activityStreamEnabled: true,
    dupCheckEnabled: true,
  }),
};
