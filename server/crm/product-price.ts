import { membersOf } from '../../src/framework/utils/members.ts';
import { mayField } from './access.ts';
import { convertAmount } from './exchange.ts';
import type { StoredRecord } from './record-store.ts';
import type { Values } from './record-values.ts';
import type { Scope } from './scope.ts';

const PRICE = 'discount_price';

/**
 * Gives a line item the price of its product, in its own currency, if it was sent without a price. Users who may not see
 * or change prices can choose products nevertheless. `before` has the former values of an existing line item. Returns the price.
 */
export function takePrice(
  { crm, user, module }: Scope,
  item: StoredRecord,
  values: Values,
  before?: Values,
): Values {
  const field = crm.schema.module(module).fields.get('product_template_name');
  const list = field?.populate_list;
  const isPriced = Array.isArray(list) ? list.includes(PRICE) : PRICE in membersOf(list);
  if (!isPriced || values[PRICE] !== undefined) return {};
  const { product_template_id: id } = values;
  const product = crm.records.find('ProductTemplates', id);
  // A user who may change the price has decided to keep it.
  const isKept = before && mayField(user, 'write', module, PRICE, item);
  if (!product || isKept || id === before?.product_template_id) return {};
  item[PRICE] = convertAmount(product[PRICE], product, item);
  return { [PRICE]: item[PRICE] };
}
