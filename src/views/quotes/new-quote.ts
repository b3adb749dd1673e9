import { defaults, isNil, pick, pickBy } from 'lodash-es';
import { skipPreferredCurrency } from '../../fields/currency/choose-currency';
import { app } from '../../framework/app';
import { isNeverCopied } from '../../framework/records/copy-rules';
import type { Attributes } from '../../framework/records/model';
import { readPopulateList } from '../../framework/records/populate-list';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { deepCopy } from '../../framework/utils';
import { isOn } from '../../framework/utils/is-on';
import type { QuoteLineItems } from './quote-line-items';

/** Fields of a quote, mapped to the fields of the revenue line item that fill them. */
const QUOTE_FIELDS = {
  name: 'name',
  opportunity_id: 'opportunity_id',
  opportunity_name: 'opportunity_name',
  billing_account_id: 'account_id',
  billing_account_name: 'account_name',
  shipping_account_id: 'account_id',
  shipping_account_name: 'account_name',
};

/** Links the line items of a copied quote to the copy, and names them after their products. */
export function alignCopiedItems(lineItems: QuoteLineItems): void {
  const records = lineItems.groups.flatMap((group) => [group, ...lineItems.getItems(group)]);
  for (const record of records) record.set({ quote_id: undefined, bundle_id: undefined }, { unset: true });
  for (const item of lineItems.products) {
    const { name, product_template_name } = item.attributes;
    if (!product_template_name) item.set('product_template_name', name);
    else if (name !== product_template_name) item.set('name', product_template_name);
  }
}

/** Names a new quote after a revenue line item, and addresses it to the same customer in the same currency. */
export function describeQuote(quote: TarvoBean, source: TarvoBean): void {
  for (const [name, from] of Object.entries(QUOTE_FIELDS)) quote.set(name, source.get(from));
  skipPreferredCurrency(quote).set(pick(source.attributes, ['currency_id', 'base_rate']));
}

/** Adds a revenue line item to a new quote. */
export function convertLineItem(lineItems: QuoteLineItems, source: TarvoBean): void {
  const { quote } = lineItems;
  const item = lineItems.addItem(lineItems.ensureDefaultGroup(), 'products');
  const values = describeProduct(source);
  const { base_rate, currency_id } = quote.attributes;
  item.set(
    defaults(values, {
      line_num: 0,
      currency_id,
      base_rate: base_rate ?? '1.0',
      assigned_user_id: app.user.get('id'),
    }),
  );
}

/** The values that a quoted product takes from a revenue line item. */
export function describeProduct(source: TarvoBean): Attributes {
  const fields = app.metadata.getModule('Products', 'fields') ?? {};
  const values: Attributes = deepCopy(
    pickBy(source.attributes, (_value, name) => name in fields && !isOwn(name)),
  );
  const { name, product_template_name, product_template_id } = source.attributes;
  if (product_template_id) {
    for (const [from, targets] of readPopulateList(fields.product_template_name?.populate_list)) {
      for (const target of targets) if (source.has(from)) values[target] = source.get(from);
    }
  }
  const title = product_template_name || name;
  const price = isBlank(values.discount_price) ? splitTotal(source) : {};
  const { discount_amount, discount_select } = { ...values, ...price };
  const hasDiscount = !isBlank(discount_amount);
  return {
    ...values,
    ...price,
    revenuelineitem_id: source.id,
    name: title,
    product_template_name: title,
    discount_amount: hasDiscount ? discount_amount : 0,
    // Make sure that ten percent doesn't become ten euros.
    discount_select: !hasDiscount || isOn(discount_select),
  };
}

/** The unit price if the user has only entered the total. That already includes any discount. */
function splitTotal(source: TarvoBean): Attributes {
  const quantity = Number(source.get('quantity')) || 1;
  const discount_price = app.math.div(source.get('likely_case'), quantity);
  return { quantity, discount_price, discount_amount: '' };
}

/** Fields that belong only to the original line item, or to the quote that already contains it. */
function isOwn(name: string): boolean {
  return ['id', 'following', 'quote_id', 'quotes'].includes(name) || isNeverCopied('Products', name);
}

function isBlank(value: unknown): boolean {
  return isNil(value) || value === '';
}
