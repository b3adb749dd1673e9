import { canChangeCurrency, enterValues } from '../../fields/currency/choose-currency';
import { app } from '../../framework/app';
import { convertAmount, isSameCurrency, listAmountFields } from '../../framework/records/amounts';
import { isKnown, isLeftOut } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import type { SyncSettings } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ComingValues } from '../../ui/coming-values';
import type { QuoteLineItems } from '../quotes/quote-line-items';
import { demandAccess, fail } from './action-failure';

/** The groups of a quote with its line items. */
export const LINE_ITEMS = 'bundles';

/** Loads a complete record, because a screen only has the values it shows. Without a connection, the device may lack some. */
export async function loadWhole({ module, id }: TarvoBean, settings: SyncSettings = {}): Promise<TarvoBean> {
  const whole = app.data.createBean(module, { id });
  await whole.fetchAsync({ ...settings, isServerFirst: true });
  return whole;
}

/**
 * Converts the amounts among values that were taken or calculated from one record to the currency that another record
 * will have with them and with others.
 */
export function convertTaken(
  values: Attributes,
  source: TarvoBean,
  record: TarvoBean,
  others: Attributes = {},
): Attributes {
  const target = { ...record.attributes, ...others, ...values };
  const names = listAmountFields(record.fieldsOfType('currency'), target)
    .map(({ name }) => name)
    .filter((name) => Number(values[name]));
  const isShown =
    app.acl.hasAccessToModel('view', source, 'currency_id') && !isLeftOut(source, 'currency_id');
  const hasCurrency = isKnown(source, 'currency_id') && isShown;
  const isOwn = source === record || !source.getFieldDefinition('currency_id');
  demandAccess(!names.length || isOwn || hasCurrency);
  const taken = { ...values, currency_id: source.get('currency_id') };
  return {
    ...values,
    ...Object.fromEntries(names.map((name) => [name, convertAmount(name, taken, target)])),
  };
}

/** Whether these values give the record another currency. Stops the step if the user can't convert all amounts. */
export function changesCurrency(record: TarvoBean, values: Attributes, label: string): boolean {
  if (!values.currency_id || isSameCurrency(record.attributes, values)) return false;
  if (ComingValues.of(record).lack === 'missing') {
    fail(app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE'), label);
  }
  demandAccess(canChangeCurrency(record));
  return true;
}

/** Converts the line items of a quote that is about to get another currency. Other records have none. */
export async function convertLineItems(
  record: TarvoBean,
  { currency_id }: Attributes,
): Promise<QuoteLineItems | undefined> {
  if (!record.getRecords(LINE_ITEMS)) return undefined;
  const quotes = await app.areas.load('quotes');
  return quotes.convertLineItems(record, String(currency_id));
}

/** Enters values in a new record. Another currency converts what it has, as in a form. */
export async function enterInNew(record: TarvoBean, values: Attributes, label: string): Promise<void> {
  if (changesCurrency(record, values, label)) await convertLineItems(record, values);
  enterValues(record, values);
}
