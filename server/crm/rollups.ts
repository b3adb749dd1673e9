import { groupBy, isEmpty, isEqual, mapKeys, pick, pickBy, round, sumBy } from 'lodash-es';
import { purchasedLineItems, purchases } from '../modules/purchases.ts';
import { productBundles, products, quotes } from '../modules/quotes.ts';
import { closedStages } from '../modules/sales.ts';
import { convertAmount } from './exchange.ts';
import { calculateFields } from './record-formulas.ts';
import type { RecordStore, StoredRecord } from './record-store.ts';
import type { Values } from './record-values.ts';
import type { Scope } from './scope.ts';
import { totalsOf } from './totals.ts';

const ENDING = '_cascade';

interface Rollup {
  /**
   * The module with the calculated values. `source` is the module that they are calculated from, if they depend on
   * other records.
   */
  module: string;
  source?: string;
  /** The field of a source record that holds the id of its owner. */
  key?: string;
  /** The field that users fill in themselves while there are no source records. */
  typed?: string;
  values(sources: StoredRecord[], owner: StoredRecord): Record<string, unknown>;
}

const ROLLUPS: Rollup[] = [
  {
    module: 'Opportunities',
    source: 'RevenueLineItems',
    key: 'opportunity_id',
    typed: 'amount',
    values: (items, deal) => ({
      // Clients add up the waiting changes with all decimals that amounts have.
      amount: round(
        sumBy(items, (item) => convertAmount(item.likely_case, item, deal)),
        6,
      ),
      total_revenue_line_items: items.length,
      closed_revenue_line_items: items.filter(isClosed).length,
    }),
  },
  // A quote adds up its groups, and a group its line items, with the same formulas that clients use.
  { module: 'Products', values: totalsOf(products) },
  {
    module: 'ProductBundles',
    source: 'Products',
    key: 'bundle_id',
    values: totalsOf(productBundles, products),
  },
  {
    module: 'Activities',
    source: 'Comments',
    key: 'parent_id',
    values: (comments) => ({
      comment_count: comments.length,
      last_comment: pick(comments.at(-1), ['id', 'data', 'date_entered', 'created_by']),
    }),
  },
  { module: 'PurchasedLineItems', values: totalsOf(purchasedLineItems) },
  {
    module: 'Purchases',
    source: 'PurchasedLineItems',
    key: 'purchase_id',
    values: (items, purchase) => ({
      ...totalsOf(purchases, purchasedLineItems)(items, purchase),
      start_date: items.map((item) => String(item.service_start_date ?? '')).sort()[0] ?? '',
      end_date:
        items
          .map((item) => String(item.service_end_date ?? ''))
          .sort()
          .at(-1) ?? '',
    }),
  },
  { module: 'Quotes', source: 'ProductBundles', key: 'quote_id', values: totalsOf(quotes, productBundles) },
];

/** Updates calculated values when the records that they depend on change. */
export function keepRollups(records: RecordStore): void {
  for (const rollup of ROLLUPS) renew(records, rollup);
  records.onChange = (changed) => {
    const affected = ROLLUPS.filter(({ module, source }) => [module, source].includes(changed._module));
    const renewed = affected.flatMap((rollup) => renew(records, rollup));
    for (const owner of renewed) if (owner !== changed) records.touch(owner);
  };
}

/** Returns the records whose values have changed. */
function renew(
  records: RecordStore,
  { module, source = '', key = '', typed, values }: Rollup,
): StoredRecord[] {
  const sources = groupBy([...records.all(source)], key);
  return [...records.all(module)].filter((owner) => {
    const own = sources[owner.id] ?? [];
    const next = values(own, owner);
    if (typed) {
      if (!own.length && isEmpty(owner._calculated)) delete next[typed];
      next._calculated = own.length ? { [typed]: { write: 'no' } } : {};
    }
    if (isEqual(pick(owner, Object.keys(next)), next)) return false;
    Object.assign(owner, next);
    return true;
  });
}

/** Whether a value of a deal is for its line items. Its name is that of their field, with an ending. */
export function isForLineItems(name: string): boolean {
  return name.endsWith(ENDING);
}

/** Copies new values of a deal to its open line items, with what follows from them, such as the probability of a stage. */
export function passOn(scope: Scope, deal: StoredRecord, values: Values): void {
  const { records } = scope.crm;
  const given = pickBy(values, (value, name) => value && isForLineItems(name));
  const copies = mapKeys(given, (_value, name) => name.slice(0, -ENDING.length));
  if (isEmpty(copies)) return;
  for (const item of records.all('RevenueLineItems')) {
    if (item.opportunity_id !== deal.id || isClosed(item)) continue;
    Object.assign(item, copies);
    calculateFields({ ...scope, module: item._module }, item, copies);
    records.touch(item);
  }
}

function isClosed({ sales_stage }: StoredRecord): boolean {
  return closedStages.includes(String(sales_stage));
}
