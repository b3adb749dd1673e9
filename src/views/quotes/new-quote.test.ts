import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import { SaveProgress } from '../edit/save-progress';
import { describeProduct } from './new-quote';
import { QuoteLineItems } from './quote-line-items';

beforeEach(() => {
  startApp();
});

const item = {
  id: 'i1',
  name: 'Oven',
  likely_case: 70,
  quantity: 2,
  quote_id: 'old',
  date_entered: '2026-01-01',
};
const priced = { discount_price: 40, discount_amount: 5 };
const noDiscount = { discount_amount: 0, discount_select: true };

test.each<[what: string, source: Attributes, product: Attributes]>([
  ['without a price', {}, { ...noDiscount, discount_price: '35', name: 'Oven' }],
  ['without a price or a quantity', { quantity: 0 }, { discount_price: '70', quantity: 1 }],
  ['whose total includes a discount', { discount_amount: 5 }, { ...noDiscount, discount_price: '35' }],
  ['with a price', { discount_price: 30 }, { ...noDiscount, discount_price: 30 }],
  ['of a product', { product_template_name: 'Deck oven' }, { name: 'Deck oven' }],
  ['with a percentage discount', { ...priced, discount_select: true }, { discount_select: true }],
  ['with a fixed discount', { ...priced, discount_select: false }, { discount_select: false }],
])('quotes a revenue line item %s', (_what, source, product) => {
  const values = describeProduct(app.data.createBean('RevenueLineItems', { ...item, ...source }));
  expect(values).toMatchObject({ revenuelineitem_id: 'i1', quantity: 2, ...product });
  expect(values.product_template_name).toBe(values.name);
  for (const name of ['id', 'quote_id', 'date_entered']) expect(values).not.toHaveProperty(name);
});

test('restores a new quote without duplicates when the user starts the same quote again', () => {
  const begin = () => {
    const lineItems = new QuoteLineItems(app.data.createBean('Quotes'), new SaveProgress({ syncAlert() {} }));
    lineItems.addItem(lineItems.ensureDefaultGroup(), 'products').set('name', 'Oven');
    return lineItems;
  };
  const former = begin();
  former.products[0]?.set('quantity', 3);
  const again = begin();
  again.enterDraft(former.getDraft());
  expect(again.products.map(({ attributes }) => attributes)).toMatchObject([{ name: 'Oven', quantity: 3 }]);
});
