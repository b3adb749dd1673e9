import { groupBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';

/** The subscriptions that are active today, and the period that all purchases cover. Times are in milliseconds. */
export interface Subscriptions {
  records: Attributes[];
  start: number;
  end: number;
}

/** Adds up the active line items of each purchase. Leaves out purchases without any. */
export function summarizeSubscriptions(purchases: Attributes[], items: Attributes[]): Subscriptions {
  const today = app.date().formatServer(true);
  const itemsByPurchase = groupBy(items, 'purchase_id');
  const bought = purchases.filter(({ id }) => itemsByPurchase[String(id)]);
  const records = bought.flatMap((purchase) => {
    const running = itemsByPurchase[String(purchase.id)]?.filter(
      ({ service_start_date: start, service_end_date: end }) =>
        String(start) <= today && String(end) >= today,
    );
    return running?.length ? [{ ...purchase, ...addUp(running), ...measure(purchase) }] : [];
  });
  const now = Date.now();
  return {
    records,
    start: Math.min(now, ...bought.map(({ start_date }) => Date.parse(String(start_date)) || now)),
    end: Math.max(now, ...bought.map(({ end_date }) => Date.parse(String(end_date)) || now)),
  };
}

/** Adds up the revenue in the base currency, because the items can have different currencies. */
function addUp(items: Attributes[]): Attributes {
  const add = (values: unknown[]) => values.reduce((sum, value) => app.math.add(sum, value || 0), 0);
  return {
    total_quantity: add(items.map(({ quantity }) => quantity)),
    total_revenue: add(
      items.map(({ total_amount, base_rate }) => app.currency.convertWithRate(total_amount || 0, base_rate)),
    ),
  };
}

function measure({ start_date, end_date }: Attributes): Attributes {
  return {
    service_duration_ms: Date.parse(String(end_date)) - Date.parse(String(start_date)),
    // Until the last day is over where the user is.
    service_remaining_time_ms: app.date(String(end_date)).add(1, 'day').valueOf(),
  };
}
