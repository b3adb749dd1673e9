/*
 * Defines the opportunities module, whose figures come largely from its revenue line items.
 * Formulas read the items through the link revenuelineitems, so that link's name is part of each
 * formula and can't be renamed alone. Two helpers describe the special kinds of fields: values
 * that are only calculated, and values that travel from the opportunity down to its open items.
 * The field names are then used again, as strings, in the views, filters, subpanels and the
 * dependency.
 */
import type { ModuleDefinition, SampleField } from '../module-definition.ts';
import { dealButtons } from './action-buttons.ts';
import { activityLinks } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { dealFilterLabels, dealFilters, salesFields } from './sales.ts';
import { recordSettings } from './settings.ts';
import {
  commentFields,
  currencyField,
  descriptionField,
  linkField,
  nameField,
  ownershipFields,
  recordFields,
  relatedRecord,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { comments, history, listView, recordView } from './views.ts';

/** A value that is calculated from the line items, and can't be edited. */
const fromLineItems = (formula: string): Partial<SampleField> => ({
  formula,
  calculated: true,
  enforced: true,
  readonly: true,
});

/** A value that is also set on the open line items when a user changes it. */
const passedOn = (type: string, label: SampleField['label'], options?: string): SampleField => ({
  type,
  label,
  options,
  source: 'non-db',
});

/**
 * Only labels the field sales_stage_cascade, which isn't stored. It offers the choices of
 * sales_stage_dom.
 */
const stage = texts('Stage', 'Phase');
/**
 * Labels date_closed_cascade. That field gets no list, so passedOn leaves its options undefined,
 * which the module tests treat as having no list to check.
 */
const closesOn = texts('Closes on', 'Abschluss am');

/**
 * The edit view shows exactly these fields in this order. The detail view puts the next_steps
 * buttons before them, and the comments and the history after them. A name added here therefore
 * appears in both views, and it must be a key of the fields below.
 */
const profile = [
  'name',
  'account_name',
  'amount',
  'date_closed',
  'sales_stage',
  'next_step',
  'probability',
  'commit_stage',
  'assigned_user_name',
  'description',
  'best_case',
  'worst_case',
  'opportunity_type',
  'lead_source',
  'contract_name',
  'tag',
  'team_name',
];

/**
 * The amount is calculated but, unlike the two counts, neither enforced nor read-only, which is
 * what leaves it open for input. The counts go through fromLineItems: with three items in the
 * stages Closed Won, Closed Lost and Proposal, total_revenue_line_items is 3 and
 * closed_revenue_line_items is 2. The dependency is tied to sales_stage and also set to run on
 * load, so next_step is required in Proposal and Negotiation even before the stage is touched. Its
 * stage names are keys that must match the stored values exactly, not the translated texts.
 */
export const opportunities: ModuleDefinition = {
  name: 'Opportunities',
  ...moduleNames.Opportunities,
  fields: {
    ...recordFields,
    ...nameField(texts('Name')),
    ...relatedRecord('account', 'Accounts', moduleNames.Accounts.singular, {
      link: 'accounts',
      required: true,
    }),
    // Users can enter the amount while there are no line items.
    amount: currencyField(texts('Amount', 'Betrag'), {
      formula: 'rollupCurrencySum($revenuelineitems, "likely_case")',
      calculated: true,
    }),
    ...salesFields,
    sales_stage_cascade: passedOn('enum', stage, 'sales_stage_dom'),
    date_closed_cascade: passedOn('date', closesOn),
    sales_status: {
      type: 'enum',
      label: texts('Status'),
      options: 'sales_status_dom',
      default: 'New',
      readonly: true,
    },
    opportunity_type: {
      type: 'enum',
      label: texts('Kind of business', 'Geschäftsart'),
      options: 'opportunity_type_dom',
    },
    lead_source: { type: 'enum', label: texts('Came through', 'Kam durch'), options: 'lead_source_dom' },
    ...relatedRecord('contract', 'Documents', texts('Contract', 'Vertrag'), { link: 'contract' }),
    contract: linkField('Documents', 'opportunity_contract', { link_type: 'one' }),
    total_revenue_line_items: {
      type: 'int',
      label: moduleNames.RevenueLineItems.plural,
      ...fromLineItems('count($revenuelineitems)'),
    },
    closed_revenue_line_items: {
      type: 'int',
      label: texts('Closed line items', 'Abgeschlossene Positionen'),
      ...fromLineItems(
        'countConditional($revenuelineitems, "sales_stage", createList("Closed Won", "Closed Lost"))',
      ),
    },
    next_steps: {
      type: 'actionbutton',
      label: texts('Next steps', 'Nächste Schritte'),
      options: dealButtons,
    },
    ...descriptionField,
    ...ownershipFields,
    ...commentFields('opportunity'),
    accounts: linkField('Accounts', 'accounts_opportunities', { link_type: 'one' }),
    revenuelineitems: linkField('RevenueLineItems', 'opportunities_revenuelineitems', {
      populate_list: ['account_id', 'account_name', 'currency_id', 'sales_stage', 'date_closed'],
    }),
    contacts: linkField('Contacts', 'opportunities_contacts'),
    quotes: linkField('Quotes', 'opportunity_quotes', {
      populate_list: {
        account_id: ['billing_account_id', 'shipping_account_id'],
        account_name: ['billing_account_name', 'shipping_account_name'],
        currency_id: 'currency_id',
      },
    }),
    leads: linkField('Leads', 'opportunity_leads'),
    ...activityLinks('opportunity'),
  },
  views: {
    list: listView(
      ['name', 'amount', 'account_name', 'date_closed', 'sales_stage'],
      ['probability', 'next_step', 'opportunity_type', 'assigned_user_name', 'date_modified', 'date_entered'],
      'date_closed:desc',
    ),
    detail: recordView('next_steps', ...profile, comments, ...history),
    edit: recordView(...profile),
    'dupecheck-list': recordView('name', 'account_name', 'date_closed', 'sales_stage'),
  },
  subpanels: ['revenuelineitems', 'quotes', 'contacts', 'meetings', 'calls', 'tasks', 'notes'],
  filters: moduleFilters({
    search: ['name'],
    fields: [
      'name',
      'account_name',
      'amount',
      'sales_stage',
      'date_closed',
      'probability',
      'opportunity_type',
    ],
    ready: dealFilters,
  }),
  dependencies: [
    {
      name: 'next_step_required',
      hooks: ['edit'],
      trigger: 'true',
      triggerFields: ['sales_stage'],
      onload: true,
      actions: [
        {
          action: 'SetRequired',
          params: { target: 'next_step', value: 'isInList($sales_stage, enum("Proposal", "Negotiation"))' },
        },
      ],
    },
  ],
  labels: dealFilterLabels,
  settings: recordSettings('green', 'qicon-opportunity-lg', {
    activityStreamEnabled: true,
    isTBAEnabled: true,
    config: { opps_view_by: 'RevenueLineItems' },
  }),
};
