const money = { currency_id: '-99', base_rate: 1 };
const inGroup = (bundle: object, ...records: object[]) => ({
  _module: 'ProductBundles',
  _link: 'product_bundles',
  ...money,
  ...bundle,
  product_bundle_items: { records, next_offset: { products: -1, product_bundle_notes: -1 } },
});
const product = (id: string, values: object) => ({
  ...{ id, _module: 'Products', _link: 'products', position: 0, discount_amount: 0, discount_select: true },
  ...{ name: id, subtotal: 100, total_amount: 100, deal_calc: 0, quantity: 1, discount_price: 100 },
  ...money,
  ...values,
});
const comment = {
  id: 'note',
  _module: 'ProductBundleNotes',
  _link: 'product_bundle_notes',
  position: 1,
  description: 'Oak',
};
/** A quote with the default group and a second one. */
export const quote = {
  ...{ id: 'q1', name: 'Ovens', date_modified: '2026-12-01T10:00:00Z', ...money, shipping: 0 },
  ...{
    subtotal: 300,
    deal_tot: 0,
    new_sub: 300,
    tax: 0,
    total: 300,
    taxrate_value: 0,
    deal_tot_discount_percentage: 5,
  },
  ...{ date_quote_expected_closed: '2027-01-01', billing_account_id: 'a1', billing_account_name: 'Bakery' },
  bundles: {
    records: [
      inGroup(
        { id: 'g1', subtotal: 200, deal_tot: 0, new_sub: 200, default_group: true, position: 0 },
        product('Oven', {}),
        comment,
        product('Chair', { position: 2 }),
      ),
      inGroup(
        { id: 'g2', subtotal: 100, deal_tot: 0, new_sub: 100, name: 'Extras', position: 1 },
        product('Table', {}),
      ),
    ],
    next_offset: { product_bundles: -1 },
  },
};
