/*
 * Defines two modules that belong together: a purchase, which gathers what a customer bought of a
 * product, and its line items, the single orders. They are joined by the relationship
 * purchase_items. Amounts start in the line items and are summed in the purchase through the link
 * purchasedlineitems, so the purchase has no total of its own to type in. Purchases are also
 * related to each other, as parts of a machine and as successors. The constants at the top are
 * evaluated first, because both definitions use them while the module loads.
 */
import type { ModuleDefinition, SampleField } from '../module-definition.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { lineTotal } from './sales.ts';
import { recordSettings } from './settings.ts';
import {
  currencyField,
  currencyFields,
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
 * Returns a new object on each call, so start_date and end_date can add the rules of ofPeriod
 * without affecting the other dates.
 */
const day = (label: SampleField['label']): SampleField => ({ type: 'date', label });
/**
 * Used for the quantity of one order and for the total_quantity of a purchase. Both have two
 * decimals, so quantities of 2 and 3.5 add up to 5.5.
 */
const quantity = texts('Quantity', 'Menge');
/**
 * Labels total_amount in a line item and total_revenue in the purchase, which is the sum of those
 * amounts: items of 100 and 50 give 150.
 */
const total = texts('Total', 'Gesamt');
const product = moduleNames.ProductTemplates.singular;

/**
 * The four settings belong together for a sum: the formula gives the value, and enforced and
 * readonly keep it from being typed over. The type isn't included, so the caller sets it, as
 * total_quantity does with decimal, or leaves it to currencyField.
 */
const fromItems = (formula: string) => ({ formula, calculated: true, enforced: true, readonly: true });

/** The server finds the period of a purchase in its line items. A copy has none yet. */
const ofPeriod = { readonly: true, duplicate_on_record_copy: 'no' };

/**
 * The label of both the relate field for the machine and the link machine behind it. The other
 * side of purchase_parts is the link parts, which has its own text because it leads to many
 * purchases instead of one.
 */
const partOf = texts('Part of', 'Teil von');

/**
 * The relationship purchase_successor has both ends in this module, and both links have link_type
 * one. Module and relationship are therefore the same for successor and former, and only side
 * tells them apart: left for this text, right for the next. Swapping the sides would swap the
 * meaning of the two fields.
 */
const replacedBy = texts('Replaced by', 'Ersetzt durch');
const replaces = texts('Replaces', 'Ersetzt');

/**
 * The fields that a user can fill in, so the edit view shows only these. The totals and the period
 * are read-only and are added in the detail view alone.
 */
const purchaseProfile = [
  'name',
  'account_name',
  'product_template_name',
  'machine_name',
  'successor_name',
  'former_name',
  'service',
  'renewable',
  'description',
];

/** All purchases of one product by a customer, over the years. */
export const purchases: ModuleDefinition = {
  name: 'Purchases',
  ...moduleNames.Purchases,
  fields: {
    ...recordFields,
    ...nameField(texts('Name')),
    ...relatedRecord('account', 'Accounts', moduleNames.Accounts.singular, {
      link: 'accounts',
      required: true,
    }),
    ...relatedRecord('product_template', 'ProductTemplates', product),
    service: { type: 'bool', label: texts('Is a service', 'Ist eine Dienstleistung'), default: false },
    renewable: { type: 'bool', label: texts('Can be renewed', 'Verlängerbar'), default: false },
    start_date: { ...day(texts('From', 'Von')), ...ofPeriod },
    end_date: { ...day(texts('Until', 'Bis')), ...ofPeriod },
    total_quantity: {
      type: 'decimal',
      label: quantity,
      precision: 2,
      ...fromItems('rollupSum($purchasedlineitems, "quantity")'),
    },
    total_revenue: currencyField(total, fromItems('rollupSum($purchasedlineitems, "total_amount")')),
    ...currencyFields,
    pli_collection: {
      type: 'collection',
      label: moduleNames.PurchasedLineItems.plural,
      links: ['purchasedlineitems'],
      max_num: -1,
      source: 'non-db',
    },
    purchasedlineitems: linkField('PurchasedLineItems', 'purchase_items'),
    accounts: linkField('Accounts', 'account_purchases', { link_type: 'one' }),
    ...relatedRecord('machine', 'Purchases', partOf, { link: 'machine' }),
    machine: linkField('Purchases', 'purchase_parts', { link_type: 'one', label: partOf }),
    parts: linkField('Purchases', 'purchase_parts', {
      label: texts('Parts', 'Teile'),
      populate_list: ['account_id', 'account_name'],
    }),
    ...relatedRecord('successor', 'Purchases', replacedBy, { link: 'successor' }),
    successor: linkField('Purchases', 'purchase_successor', {
      link_type: 'one',
      side: 'left',
      label: replacedBy,
    }),
    ...relatedRecord('former', 'Purchases', replaces, { link: 'former' }),
    former: linkField('Purchases', 'purchase_successor', {
      link_type: 'one',
      side: 'right',
      label: replaces,
    }),
    ...descriptionField,
    ...ownershipFields,
  },
  views: {
    list: listView(
      ['name', 'total_revenue', 'account_name', 'end_date', 'total_quantity'],
      ['start_date', 'date_modified'],
      'name:asc',
    ),
    detail: recordView(
      ...purchaseProfile,
      'total_quantity',
      'total_revenue',
      'start_date',
      'end_date',
      ...history,
    ),
    edit: recordView(...purchaseProfile),
  },
  subpanels: ['purchasedlineitems', 'parts'],
  filters: moduleFilters({ search: ['name'], fields: ['name', 'account_name', 'service', 'end_date'] }),
  settings: recordSettings('purple', 'qicon-purchase-lg'),
  tab: false,
  visible: true,
};

/**
 * Both views of a line item use this order, from the product over the price to the service period.
 * The total_amount is included even though it is read-only, so the result can be seen next to the
 * quantity, price and discount while editing. Several names here are also in the populate_list of
 * the product, which maps each name to itself because both modules call these fields the same.
 */
const itemProfile = [
  'name',
  'purchase_name',
  'product_template_name',
  'quantity',
  'discount_price',
  'discount_amount',
  'total_amount',
  'date_closed',
  'service',
  'service_start_date',
  'service_duration_value',
  'service_duration_unit',
  'service_end_date',
  'renewable',
  'description',
];

/** A single order of a product. */
export const purchasedLineItems: ModuleDefinition = {
  name: 'PurchasedLineItems',
  ...moduleNames.PurchasedLineItems,
  fields: {
    ...recordFields,
    ...nameField(texts('What was bought', 'Was gekauft wurde')),
    ...relatedRecord('purchase', 'Purchases', moduleNames.Purchases.singular, {
      link: 'purchases',
      required: true,
    }),
    ...relatedRecord('product_template', 'ProductTemplates', product, {
      auto_populate: true,
      populate_list: Object.fromEntries(
        [
          'name',
          'discount_price',
          'currency_id',
          'service',
          'service_duration_value',
          'service_duration_unit',
          'renewable',
        ].map((name) => [name, name]),
      ),
    }),
    quantity: { type: 'decimal', label: quantity, precision: 2, default: 1 },
    discount_price: currencyField(texts('Unit price', 'Einzelpreis')),
    discount_amount: currencyField(texts('Discount', 'Rabatt'), { default: 0 }),
    discount_select: {
      type: 'bool',
      label: texts('Type of discount', 'Art des Rabatts'),
      default: true,
    },
    total_amount: currencyField(total, {
      formula: lineTotal,
      calculated: true,
      enforced: true,
      readonly: true,
    }),
    ...currencyFields,
    date_closed: { ...day(texts('Bought on', 'Gekauft am')), required: true, display_default: 'now' },
    service: { type: 'bool', label: texts('Is a service', 'Ist eine Dienstleistung'), default: false },
    service_start_date: day(texts('Service starts', 'Leistung ab')),
    service_end_date: day(texts('Service ends', 'Leistung bis')),
    service_duration_value: { type: 'int', label: texts('Runs for', 'Laufzeit'), default: 1 },
    service_duration_unit: {
      type: 'enum',
      label: texts('Unit', 'Einheit'),
      options: 'service_duration_unit_dom',
      default: 'day',
    },
    renewable: { type: 'bool', label: texts('Can be renewed', 'Verlängerbar'), default: false },
    ...relatedRecord('add_on_to', 'PurchasedLineItems', texts('Adds to', 'Ergänzt')),
    purchases: linkField('Purchases', 'purchase_items', { link_type: 'one' }),
    ...descriptionField,
    ...ownershipFields,
  },
  views: {
    list: listView(
      ['name', 'total_amount', 'date_closed', 'quantity'],
      ['purchase_name'],
      'date_closed:desc',
    ),
    detail: recordView(...itemProfile, ...history),
    edit: recordView(...itemProfile),
  },
  subpanels: [],
  filters: moduleFilters({
    search: ['name'],
    fields: ['name', 'purchase_name', 'date_closed', 'service'],
    names: { all_records: 'LBL_ALL_PURCHASED_ITEMS', assigned_to_me: 'LBL_MY_PURCHASED_ITEMS' },
  }),
  labels: {
    LBL_ALL_PURCHASED_ITEMS: texts('All purchased items', 'Alle gekauften Positionen'),
    LBL_MY_PURCHASED_ITEMS: texts('My purchased items', 'Meine gekauften Positionen'),
  },
  settings: recordSettings('purple', 'qicon-purchase-lg'),
  tab: false,
  visible: true,
};
