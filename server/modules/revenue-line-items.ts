/*
 * Defines the line items of an opportunity: their fields, views, filters, labels and the rule that
 * shows or hides the service fields. The stage, forecast and currency fields come from
 * `salesFields`, and the total is calculated with `lineTotal`, whose inputs are the quantity,
 * price and discount fields declared here. Views, filters and dependencies refer to fields by
 * name, as plain strings, so a renamed field has to be changed in each of them.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { dealFilterLabels, dealFilters, lineTotal, salesFields } from './sales.ts';
import { recordSettings } from './settings.ts';
import {
  currencyField,
  descriptionField,
  linkField,
  nameField,
  ownershipFields,
  recordFields,
  relatedRecord,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { history, listView, recordView } from './views.ts';

/**
 * These names are used twice: `profile` shows them after `service`, and the dependency makes their
 * visibility follow it. A field added here gets both. `service` itself stays out, because once
 * hidden it could no longer be switched on.
 */
const serviceFields = [
  'service_start_date',
  'service_duration_value',
  'service_duration_unit',
  'service_end_date',
];

/**
 * The order here is the order passed to both record views. The detail view adds `history` at the
 * end, which the edit view leaves out.
 */
const profile = [
  'name',
  'product_template_name',
  'opportunity_name',
  'account_name',
  'likely_case',
  'quantity',
  'discount_price',
  'discount_amount',
  'sales_stage',
  'date_closed',
  'probability',
  'commit_stage',
  'product_group',
  'service',
  ...serviceFields,
  'renewable',
  'next_step',
  'assigned_user_name',
  'description',
  'best_case',
  'worst_case',
  'tag',
  'team_name',
];

/**
 * The `link` of a related record names a link field further down: `account_name` goes through
 * `account_link`, which uses the relationship `account_revenuelineitems`. `required` on the
 * opportunity applies to `opportunity_name` only, since `relatedRecord` doesn't pass the options
 * on to the id field. Choosing a product template also fills in `currency_id`, because a price
 * means little without its currency. The dependency has one `SetVisibility` action for each
 * service field and also runs on load, so a record opens with the right fields; as `service` is
 * false by default, they start hidden on a new one.
 */
export const revenueLineItems: ModuleDefinition = {
  name: 'RevenueLineItems',
  ...moduleNames.RevenueLineItems,
  fields: {
    ...recordFields,
    ...nameField(texts('What is sold', 'Was verkauft wird')),
    ...relatedRecord('opportunity', 'Opportunities', moduleNames.Opportunities.singular, {
      link: 'opportunities',
      required: true,
    }),
    ...relatedRecord('account', 'Accounts', moduleNames.Accounts.singular, { link: 'account_link' }),
    // Users can enter the amount while there is no price.
    likely_case: currencyField(texts('Total', 'Gesamt'), {
      required: true,
      calculated: true,
      formula: lineTotal,
    }),
    quantity: { type: 'decimal', label: texts('Quantity', 'Menge'), precision: 2, default: 1 },
    discount_price: currencyField(texts('Unit price', 'Einzelpreis')),
    discount_amount: currencyField(texts('Discount', 'Rabatt'), { default: 0 }),
    discount_select: {
      type: 'bool',
      label: texts('Type of discount', 'Art des Rabatts'),
      default: true,
    },
    ...salesFields,
    product_group: {
      type: 'enum',
      label: texts('Product group', 'Warengruppe'),
      options: 'product_group_dom',
    },
    service: { type: 'bool', label: texts('Is a service', 'Ist eine Dienstleistung'), default: false },
    service_start_date: {
      type: 'date',
      label: texts('Service starts', 'Leistung ab'),
      display_default: 'now',
    },
    service_duration_value: { type: 'int', label: texts('Runs for', 'Laufzeit'), default: 1 },
    service_duration_unit: {
      type: 'enum',
      label: texts('Unit', 'Einheit'),
      options: 'service_duration_unit_dom',
    },
    service_end_date: { type: 'date', label: texts('Service ends', 'Leistung bis'), readonly: true },
    renewable: { type: 'bool', label: texts('Can be renewed', 'Verlängerbar'), default: false },
    ...relatedRecord('product_template', 'ProductTemplates', moduleNames.ProductTemplates.singular, {
      populate_list: ['name', 'product_group', 'discount_price', 'currency_id'],
      auto_populate: true,
    }),
    ...relatedRecord('quote', 'Quotes', moduleNames.Quotes.singular, { link: 'quotes' }),
    ...descriptionField,
    ...ownershipFields,
    quotes: linkField('Quotes', 'quote_revenuelineitems', { link_type: 'one' }),
    opportunities: linkField('Opportunities', 'opportunities_revenuelineitems', { link_type: 'one' }),
    account_link: linkField('Accounts', 'account_revenuelineitems', { link_type: 'one' }),
  },
  views: {
    list: listView(
      ['name', 'likely_case', 'account_name', 'date_closed', 'sales_stage'],
      ['opportunity_name', 'quantity', 'product_group', 'probability', 'assigned_user_name', 'date_modified'],
      'date_closed:desc',
    ),
    detail: recordView(...profile, ...history),
    edit: recordView(...profile),
  },
  subpanels: [],
  filters: moduleFilters({
    search: ['name'],
    fields: [
      'name',
      'account_name',
      'opportunity_name',
      'likely_case',
      'sales_stage',
      'date_closed',
      'product_group',
    ],
    ready: dealFilters,
  }),
  labels: {
    ...dealFilterLabels,
    LBL_CONVERT_TO_QUOTE: texts('Create quote', 'Angebot anlegen'),
    LBL_CONVERT_INVALID_RLI_PRODUCT: texts('Choose a product first.', 'Bitte wählen Sie erst ein Produkt.'),
    LBL_CONVERT_INVALID_RLI_ALREADYQUOTED: texts(
      'This line item is in a quote already.',
      'Diese Position steht schon in einem Angebot.',
    ),
  },
  dependencies: [
    {
      name: 'service_fields',
      hooks: ['edit', 'view'],
      trigger: 'true',
      triggerFields: ['service'],
      onload: true,
      actions: serviceFields.map((target) => ({
        action: 'SetVisibility',
        params: { target, value: 'equal($service, true)' },
      })),
    },
  ],
  settings: recordSettings('teal', 'qicon-revenue-line-items-lg'),
};
