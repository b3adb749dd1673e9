import { omit } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { toDecimal } from '../../framework/utils/decimals';

/** The default duration of a purchased service, and the fixed value for a product. */
export function getDuration({ service, service_duration_unit: unit }: Attributes): Attributes {
  if (!service) return { service_duration_unit: 'day', service_duration_value: 1 };
  return unit ? {} : { service_duration_unit: 'year' };
}

/** A service ends one day before the next one would start. A product only has its purchase date. */
export function getPeriod(item: Attributes): Attributes {
  const { date_closed: closed, service_start_date: start } = item;
  if (!item.service) return { service_start_date: closed, service_end_date: closed };
  const { service_duration_value: value, service_duration_unit: unit, add_on_to_id: addOnTo } = item;
  // A number that the user typed is a string.
  const length = toDecimal(value)?.toNumber();
  if (addOnTo || !start || !unit || length === undefined) return {};
  const end = app.date(String(start)).add(length, toUnit(unit)).subtract(1, 'day');
  return { service_end_date: end.formatServer(true) };
}

function toUnit(unit: unknown): 'day' | 'week' | 'month' | 'year' {
  return (['week', 'month', 'year'] as const).find((each) => each === unit) ?? 'day';
}

/** Fills in the values of a product. Keeps a name and dates that the user has entered. */
export function takeProduct(item: TarvoBean, product: Attributes, enteredFields: string[] = []): void {
  const kept = item.get('name') ? ['name'] : [];
  // The user may have made a service of a product that is none, and so has no duration.
  if (!product.service_duration_unit) kept.push('service_duration_unit', 'service_duration_value');
  item.set(omit(product, kept));
  if (item.get('service') !== true) item.set({ service_duration_unit: 'day', service_duration_value: 1 });
  item.set(omit(getPeriod(item.attributes), enteredFields));
}
