/*
 * Checks where the columns for a quote's line items and totals come from: the module's
 * configuration if there is one, otherwise the views. Each test assigns its own metadata to app,
 * which replaces that of the test before.
 */
import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import { getQuotesQLIFields, getQuotesQLIFooterFields } from './quotes';

const discount = { type: 'fieldset', fields: [{ type: 'discount' }, { type: 'discount-select' }] };
const panel = (fields: unknown[]) => ({ panels: [{ fields }] });

test('uses the columns that an administrator has chosen for line items and totals', () => {
  const config = {
    worksheet_columns: [{ name: 'line_num' }, { name: 'quantity' }, discount],
    footer_rows: [{ name: 'tax' }],
  };
  Object.assign(app, {
    metadata: { getModule: () => config, getField: () => ({ name: 'tax', vname: 'LBL_TAX' }) },
  });
  // The line number is left out, and the discount fieldset becomes horizontal with its select
  // first.
  expect(getQuotesQLIFields()).toEqual([
    { name: 'quantity' },
    {
      type: 'fieldset',
      orientation: 'horizontal',
      fields: [{ type: 'discount-select' }, { type: 'discount' }],
    },
  ]);
  // The configured fieldset must keep its order, because the metadata is shared with other
  // readers.
  expect(discount.fields[0]).toEqual({ type: 'discount' });
  expect(getQuotesQLIFooterFields()).toEqual([{ name: 'tax', label: 'LBL_TAX' }]);
});

test('uses the columns of the views by default', () => {
  // Each view's only field carries the name of the requested module, so the results show which
  // module was asked.
  Object.assign(app, {
    metadata: { getModule: () => undefined, getView: (module: string) => panel([module]) },
  });
  expect(getQuotesQLIFields()).toEqual([{ name: 'Products' }]);
  expect(getQuotesQLIFooterFields()).toEqual([{ name: 'Quotes' }]);
});
