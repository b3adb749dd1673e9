import { membersOf } from '../../src/framework/utils/members.ts';
import { mayField } from './access.ts';
import { convertAmount } from './exchange.ts';
import type { StoredRecord } from './record-store.ts';
import type { Values } from './record-values.ts';
import type { Scope } from './scope.ts';

/**
 * Gives a line item the price of its product, in its own currency, if it was sent without a price. Users who may not see
 * or change prices can choose products nevertheless. `before` has the former values of an existing line item.
 */
export function takePrice(
  { crm, user, module }: Scope,
  item: StoredRecord,
  values: Values,
  before?: Values,
): void {
  const field = crm.schema.module(module).fields.get('product_template_name');
  if (!('discount_price' in membersOf(field?.populate_list)) || values.discount_price !== undefined) return;
  const { product_template_id: id } = values;
  const product = crm.records.find('ProductTemplates', id);
  // A user who may change the price has decided to keep it.
  const isKept = before && mayField(user, 'write', module, 'discount_price', item);
  if (!product || isKept || id === before?.product_template_id) return;
  item.discount_price = convertAmount(product.discount_price, product, item);
}
