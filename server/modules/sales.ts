/*
 * Holds what deals have in common: fields, the formula for a line total, and filters with their
 * labels. A change of `sales_stage` sets `probability` from a dropdown list, which in turn sets
 * `commit_stage`; `date_closed` likewise feeds its timestamp. In `lineTotal`, 3 pieces at 20 with
 * a discount of 10 cost 54 if `discount_select` is true (10 percent off 60), and 50 if it is
 * false.
 */
import { currencyField, currencyFields, type Fields } from './shared-fields.ts';
import { texts } from './texts.ts';

/** The stage and expected amount of a deal, shared by opportunities and their line items. */
export const salesFields: Fields = {
  sales_stage: {
    type: 'enum',
    label: texts('Stage', 'Phase'),
    options: 'sales_stage_dom',
    default: 'Prospecting',
    required: true,
  },
  probability: {
    type: 'int',
    label: texts('Probability (%)', 'Wahrscheinlichkeit (%)'),
    default: 10,
    calculated: true,
    formula: 'getDropdownValue("sales_probability_dom", $sales_stage)',
  },
  commit_stage: {
    type: 'enum',
    label: texts('Forecast', 'Prognose'),
    options: 'commit_stage_dom',
    default: 'exclude',
    calculated: true,
    formula: 'forecastCommitStage($probability)',
  },
  date_closed: {
    type: 'date',
    label: texts('Closes on', 'Abschluss am'),
    required: true,
    display_default: '+1 month',
  },
  date_closed_timestamp: {
    type: 'int',
    label: texts('Closes on', 'Abschluss am'),
    readonly: true,
    calculated: true,
    enforced: true,
    formula: 'timestamp($date_closed)',
  },
  best_case: currencyField(texts('At best', 'Bestenfalls')),
  worst_case: currencyField(texts('At worst', 'Schlimmstenfalls')),
  ...currencyFields,
  next_step: { type: 'varchar', label: texts('Next step', 'Nächster Schritt'), len: 100 },
};

/** The total of a line item. The discount is a percentage or an amount. */
export const lineTotal = `round(ifElse($discount_select,
  multiply($quantity, $discount_price, subtract(1, divide($discount_amount, 100))),
  subtract(multiply($quantity, $discount_price), $discount_amount)
), 2)`;

/**
 * These are stored values of `sales_stage`, not labels, so they must match the keys of its
 * dropdown list.
 */
export const closedStages = ['Closed Won', 'Closed Lost'];

/**
 * Both filters below include this condition, so a stage added to `closedStages` disappears from
 * both.
 */
export const openDeals = { sales_stage: { $not_in: closedStages } };

/** Filters for deals that need attention. */
export const dealFilters = [
  { id: 'open_deals', name: 'LBL_FILTER_OPEN', filter_definition: [openDeals] },
  {
    id: 'closing_this_month',
    name: 'LBL_FILTER_CLOSING',
    filter_definition: [openDeals, { date_closed: { $dateRange: 'this_month' } }],
  },
];

/**
 * The keys must equal the `name` of each filter above. A module that uses `dealFilters` has to
 * spread these into its `labels` as well.
 */
export const dealFilterLabels = {
  LBL_FILTER_OPEN: texts('Open', 'Offen'),
  LBL_FILTER_CLOSING: texts('Closing this month', 'Abschluss diesen Monat'),
};
