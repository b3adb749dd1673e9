/*
 * Defines quotes and the modules they are built from: groups of line items, the items, comments
 * between them, the products for sale and the tax rates. Amounts flow upwards through formulas: an
 * item calculates its subtotal and discount, a group sums its items, and the quote sums its groups
 * and adds tax and delivery. Each step reads the one below through a link, so the link names
 * product_bundles and products are part of the formulas. Items and comments share one collection
 * in their group, ordered by position. The item columns serve both the worksheet settings of
 * quotes and the list view of products.
 */
import type { ViewField } from '../../src/framework/metadata/metadata-types.ts';
import type { ModuleDefinition, SampleField } from '../module-definition.ts';
import { quoteButtons } from './action-buttons.ts';
import { moduleFilters, searchOnly } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { lineTotal } from './sales.ts';
import { recordSettings, serviceSettings } from './settings.ts';
import {
  addressFieldNames,
  addressFields,
  currencyField,
  currencyFields,
  descriptionField,
  linkField,
  nameField,
  ownershipFields,
  partFields,
  recordFields,
  relatedRecord,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { history, listView, recordView } from './views.ts';

/** An amount that is calculated from others, and can't be edited. */
const computed = (label: SampleField['label'], formula: string) =>
  currencyField(label, { formula, calculated: true, enforced: true, readonly: true, default: 0 });

/**
 * One object for groups, items and comments. The collection product_bundle_items mixes items and
 * comments and sorts them by position:asc, so both modules need this field under the same name.
 * The groups need it too, for the order of bundles in a quote. As the object is shared, a change
 * to it applies to all three modules.
 */
const position: SampleField = { type: 'int', label: texts('Position'), default: 0 };
/**
 * The label of the sum before discounts on all three levels. The fields have the same name as this
 * constant, but the first argument of computed is this text, while "$subtotal" in a formula means
 * the field. In an item it is quantity times unit price, so 3 pieces at 9.99 give 29.97.
 */
const subtotal = texts('Subtotal', 'Zwischensumme');
/**
 * Labels new_sub in a group and in the quote, which is the subtotal less the discount. In the
 * quote it is also the base for the tax: a subtotal of 100 and a discount of 10 leave 90, and 19
 * percent of that is 17.10. The delivery isn't part of this base, so no tax is added for it.
 */
const discounted = texts('Discounted subtotal', 'Zwischensumme nach Rabatt');
/**
 * Labels both what is entered and what is calculated. The discount_amount is the input in an item,
 * and discount_select says how to read it. The deal_calc is the resulting money: an item with a
 * subtotal of 30 and a total of 27 has 3. Groups add up deal_calc as deal_tot, and the quote adds
 * up the deal_tot of its groups. The quote also shows it in percent, which is 0 unless the
 * subtotal is above 0, so an empty quote doesn't divide by zero.
 */
const discount = texts('Discount', 'Rabatt');
/**
 * Used on two levels with different contents. In an item, total_amount is the price after the
 * discount, without tax. In the quote, total is the final sum: 90 after discounts, 17.10 tax and 5
 * for delivery give 112.10.
 */
const total = texts('Total', 'Gesamt');
/**
 * Labels the id and the name of the chosen rate. The name is a relate field that finds its record
 * through taxrate_id. The tax formula doesn't read that record: it uses taxrate_value, a field of
 * the quote with a default of 0, so without a value there the tax is 0.
 */
const taxRate = moduleNames.TaxRates.singular;

/** The columns of a line item. */
const itemColumns: ViewField[] = [
  { name: 'quantity', label: 'LBL_QUANTITY' },
  { name: 'product_template_name', label: 'LBL_PRODUCT_TEMPLATE_NAME' },
  { name: 'discount_price', label: 'LBL_DISCOUNT_PRICE' },
  {
    name: 'discount',
    type: 'fieldset',
    label: 'LBL_DISCOUNT_AMOUNT',
    fields: [
      { name: 'discount_amount', type: 'discount' },
      { name: 'discount_select', type: 'discount-select' },
    ],
  },
  { name: 'total_amount', label: 'LBL_TOTAL_AMOUNT' },
];

/**
 * The rows below the line items, in the order in which the sum is built: discount, discounted
 * subtotal, tax, delivery, total. The list feeds both the footer view and footer_rows in the
 * settings, where tax becomes { name: 'tax', type: 'currency' }, so the two stay the same. Apart
 * from shipping, which is entered, the values are calculated and can't be edited.
 */
const totals = ['deal_tot', 'new_sub', 'tax', 'shipping', 'total'];

/**
 * Used by the detail and edit views. The address names come from addressFieldNames, as they do in
 * the populate_list of the billing account, so the fields shown are the ones that choosing a
 * customer refers to. Of the amounts, only shipping is listed, because the others are results and
 * have their place in the footer.
 */
const profile = [
  'name',
  'quote_num',
  'quote_stage',
  'date_quote_expected_closed',
  'opportunity_name',
  'billing_account_name',
  ...addressFieldNames('billing_address'),
  'shipping_account_name',
  ...addressFieldNames('shipping_address'),
  'currency_id',
  'taxrate_name',
  'shipping',
  'description',
  'assigned_user_name',
  'tag',
  'team_name',
];

/** An offer to a customer. Its line items are in groups; the first group has no title. */
export const quotes: ModuleDefinition = {
  name: 'Quotes',
  ...moduleNames.Quotes,
  fields: {
    ...recordFields,
    ...nameField(texts('Subject', 'Betreff')),
    quote_num: {
      type: 'int',
      label: texts('Number', 'Nummer'),
      readonly: true,
      auto_increment: true,
      disable_num_format: true,
    },
    quote_stage: { type: 'enum', label: texts('Status'), options: 'quote_stage_dom', default: 'Draft' },
    date_quote_expected_closed: {
      type: 'date',
      label: texts('Valid until', 'Gültig bis'),
      required: true,
      display_default: '+1 month',
    },
    ...relatedRecord('opportunity', 'Opportunities', moduleNames.Opportunities.singular, {
      link: 'opportunities',
    }),
    ...relatedRecord('billing_account', 'Accounts', texts('Customer', 'Kunde'), {
      link: 'billing_accounts',
      required: true,
      populate_list: Object.fromEntries(addressFieldNames('billing_address').map((name) => [name, name])),
    }),
    ...relatedRecord('shipping_account', 'Accounts', texts('Deliver to', 'Lieferung an')),
    ...addressFields('billing_address'),
    ...addressFields('shipping_address'),
    ...currencyFields,
    taxrate_id: { type: 'id', label: taxRate },
    taxrate_name: {
      type: 'relate',
      label: taxRate,
      module: 'TaxRates',
      id_name: 'taxrate_id',
      rname: 'name',
    },
    taxrate_value: {
      type: 'decimal',
      label: texts('Tax in percent', 'Steuer in Prozent'),
      precision: 2,
      default: 0,
    },
    subtotal: computed(subtotal, 'rollupSum($product_bundles, "subtotal")'),
    deal_tot: computed(discount, 'rollupSum($product_bundles, "deal_tot")'),
    deal_tot_discount_percentage: {
      type: 'decimal',
      label: texts('Discount in percent', 'Rabatt in Prozent'),
      formula: 'ifElse(greaterThan($subtotal, 0), round(multiply(divide($deal_tot, $subtotal), 100), 2), 0)',
      calculated: true,
      enforced: true,
      readonly: true,
      precision: 2,
    },
    new_sub: computed(discounted, 'subtract($subtotal, $deal_tot)'),
    tax: computed(texts('Tax', 'Steuer'), 'round(multiply($new_sub, divide($taxrate_value, 100)), 2)'),
    shipping: currencyField(texts('Delivery', 'Lieferung'), { default: 0 }),
    total: computed(total, 'add($new_sub, $tax, $shipping)'),
    bundles: {
      type: 'collection',
      label: moduleNames.ProductBundles.plural,
      links: ['product_bundles'],
      order_by: 'position:asc',
      max_num: -1,
      source: 'non-db',
    },
    product_bundles: linkField('ProductBundles', 'quote_bundles'),
    products: linkField('Products', 'quote_products'),
    revenuelineitems: linkField('RevenueLineItems', 'quote_revenuelineitems'),
    opportunities: linkField('Opportunities', 'opportunity_quotes', { link_type: 'one' }),
    billing_accounts: linkField('Accounts', 'account_quotes', { link_type: 'one' }),
    next_steps: {
      type: 'actionbutton',
      label: texts('Next steps', 'Nächste Schritte'),
      options: quoteButtons,
    },
    ...descriptionField,
    ...ownershipFields,
  },
  views: {
    list: listView(
      ['name', 'total', 'billing_account_name', 'date_quote_expected_closed', 'quote_stage'],
      ['quote_num', 'opportunity_name', 'assigned_user_name', 'date_modified'],
      'date_modified:desc',
    ),
    detail: recordView('next_steps', ...profile, ...history),
    edit: recordView(...profile),
    'quote-data-grand-totals-footer': recordView(...totals),
  },
  subpanels: [],
  filters: moduleFilters({
    search: ['name', 'quote_num'],
    fields: [
      'name',
      'quote_num',
      'quote_stage',
      'billing_account_name',
      'date_quote_expected_closed',
      'total',
    ],
  }),
  labels: {
    LBL_BILLING_ADDRESS: texts('Billing address', 'Rechnungsadresse'),
    LBL_SHIPPING_ADDRESS: texts('Delivery address', 'Lieferadresse'),
    LBL_QUOTE_TO_OPPORTUNITY_LABEL: texts('Create opportunity', 'Verkaufschance anlegen'),
    LBL_QUOTE_TO_OPPORTUNITY_STATUS: texts('Creating the opportunity', 'Verkaufschance wird angelegt'),
  },
  settings: recordSettings('purple', 'qicon-quote-lg', {
    config: {
      worksheet_columns: itemColumns,
      footer_rows: totals.map((name) => ({ name, type: 'currency' })),
    },
  }),
};

/** The groups of line items in a quote. */
export const productBundles: ModuleDefinition = {
  name: 'ProductBundles',
  ...moduleNames.ProductBundles,
  fields: {
    ...partFields,
    name: { type: 'name', label: texts('Group', 'Gruppe'), len: 255 },
    position,
    default_group: { type: 'bool', label: texts('Without a title', 'Ohne Titel'), default: false },
    ...currencyFields,
    subtotal: computed(subtotal, 'rollupSum($products, "subtotal")'),
    deal_tot: computed(discount, 'rollupSum($products, "deal_calc")'),
    new_sub: computed(discounted, 'subtract($subtotal, $deal_tot)'),
    product_bundle_items: {
      type: 'collection',
      label: moduleNames.Products.plural,
      links: ['products', 'product_bundle_notes'],
      order_by: 'position:asc',
      max_num: -1,
      source: 'non-db',
    },
    quote_id: { type: 'id', label: moduleNames.Quotes.singular },
    quotes: linkField('Quotes', 'quote_bundles', { link_type: 'one' }),
    products: linkField('Products', 'bundle_products'),
    product_bundle_notes: linkField('ProductBundleNotes', 'bundle_notes'),
  },
  views: { 'quote-data-group-footer': recordView('new_sub') },
  subpanels: [],
  tab: false,
};

/** The line items of quotes. */
export const products: ModuleDefinition = {
  name: 'Products',
  ...moduleNames.Products,
  fields: {
    ...recordFields,
    ...nameField(texts('What is offered', 'Was angeboten wird')),
    position,
    ...relatedRecord('product_template', 'ProductTemplates', moduleNames.ProductTemplates.singular, {
      populate_list: { name: 'name', discount_price: 'discount_price', currency_id: 'currency_id' },
      auto_populate: true,
    }),
    quantity: { type: 'decimal', label: texts('Quantity', 'Menge'), precision: 2, default: 1 },
    ...currencyFields,
    discount_price: currencyField(texts('Unit price', 'Einzelpreis'), { required: true }),
    discount_amount: currencyField(discount, { default: 0 }),
    discount_select: {
      type: 'bool',
      label: texts('Type of discount', 'Art des Rabatts'),
      default: true,
    },
    // Rounded like the total, or the difference would be a discount.
    subtotal: computed(subtotal, 'round(multiply($quantity, $discount_price), 2)'),
    total_amount: computed(total, lineTotal),
    deal_calc: computed(discount, 'subtract($subtotal, $total_amount)'),
    quote_id: { type: 'id', label: moduleNames.Quotes.singular },
    bundle_id: { type: 'id', label: moduleNames.ProductBundles.singular },
    revenuelineitem_id: { type: 'id', label: moduleNames.RevenueLineItems.singular },
    quotes: linkField('Quotes', 'quote_products', { link_type: 'one' }),
    product_bundles: linkField('ProductBundles', 'bundle_products', { link_type: 'one' }),
    ...ownershipFields,
  },
  views: { 'quote-data-group-list': { panels: [{ fields: itemColumns }] } },
  subpanels: [],
  labels: {
    LBL_QUANTITY: texts('Quantity', 'Menge'),
    LBL_PRODUCT_TEMPLATE_NAME: moduleNames.ProductTemplates.singular,
    LBL_DISCOUNT_PRICE: texts('Unit price', 'Einzelpreis'),
    LBL_DISCOUNT_AMOUNT: discount,
    LBL_TOTAL_AMOUNT: total,
  },
  settings: serviceSettings('teal', 'qicon-quoted-line-items-lg'),
  tab: false,
};

/** Comments between the line items of a quote. */
export const productBundleNotes: ModuleDefinition = {
  name: 'ProductBundleNotes',
  ...moduleNames.ProductBundleNotes,
  fields: {
    ...partFields,
    name: { type: 'name', label: texts('Name'), len: 255 },
    description: { type: 'text', label: texts('Comment', 'Kommentar') },
    position,
    bundle_id: { type: 'id', label: moduleNames.ProductBundles.singular },
    product_bundles: linkField('ProductBundles', 'bundle_notes', { link_type: 'one' }),
  },
  views: { 'quote-data-group-list': recordView('description') },
  subpanels: [],
  tab: false,
};

/** The products that the company sells, with their prices. */
export const productTemplates: ModuleDefinition = {
  name: 'ProductTemplates',
  ...moduleNames.ProductTemplates,
  fields: {
    ...partFields,
    ...nameField(texts('Name')),
    product_group: {
      type: 'enum',
      label: texts('Product group', 'Warengruppe'),
      options: 'product_group_dom',
    },
    discount_price: currencyField(texts('Price', 'Preis')),
    ...currencyFields,
    service: { type: 'bool', label: texts('Is a service', 'Ist eine Dienstleistung'), default: false },
    service_duration_value: { type: 'int', label: texts('Runs for', 'Laufzeit') },
    service_duration_unit: {
      type: 'enum',
      label: texts('Unit', 'Einheit'),
      options: 'service_duration_unit_dom',
    },
    renewable: { type: 'bool', label: texts('Can be renewed', 'Verlängerbar'), default: false },
    ...descriptionField,
  },
  views: {
    list: listView(['name', 'discount_price', 'product_group'], [], 'name:asc'),
    detail: recordView('name', 'product_group', 'discount_price', 'service', 'description'),
  },
  subpanels: [],
  filters: searchOnly(['name']),
  settings: serviceSettings('teal', 'qicon-products-lg'),
  tab: false,
};

/**
 * The rates that a quote can refer to. The value is in percent, like taxrate_value in a quote, so
 * 19 means 19 percent and not 0.19; the tax formula does the division by 100. The list is sorted
 * by list_order, which isn't one of its columns but must stay a field for that reason. There is
 * only a list view, with no detail or edit view.
 */
export const taxRates: ModuleDefinition = {
  name: 'TaxRates',
  ...moduleNames.TaxRates,
  fields: {
    ...partFields,
    ...nameField(texts('Name')),
    value: { type: 'decimal', label: texts('Percent', 'Prozent'), precision: 2 },
    status: { type: 'enum', label: texts('Status'), options: 'user_status_dom', default: 'Active' },
    list_order: { type: 'int', label: texts('Position') },
  },
  views: { list: listView(['name', 'value'], [], 'list_order:asc') },
  subpanels: [],
  settings: serviceSettings('army', 'qicon-products-lg'),
  tab: false,
};
