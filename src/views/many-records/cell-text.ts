/*
 * Turns a record's value into the text of one table cell. The type comes from the view's field or
 * else from the record's definition, and selects a format. Types without a format get a plain
 * conversion, in which null becomes an empty text but 0 stays 0.
 */
import { isObject } from 'lodash-es';
import { getCurrencyId, isCurrencyHidden } from '../../fields/currency/amount-text';
import { formatDay, formatMoment } from '../../fields/date/date-text';
import { readAddresses } from '../../fields/email/addresses';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { listOf, membersOf } from '../../framework/utils/members';

type Format = (value: unknown, record: TarvoBean, field: ViewField) => string;

const joinNames: Format = (value) =>
  listOf(value)
    .map(({ name }) => name)
    .join(', ');

/** How a table shows values that aren't plain text, by field type. */
const FORMATS: Record<string, Format> = {
  tag: joinNames,
  teamset: joinNames,
  date: formatDay,
  datetimecombo: formatMoment,
  // Takes the first entry that has an address, skipping empty ones. Without any, the cell is
  // empty.
  email: (value) => readAddresses(value).find(({ email_address }) => email_address)?.email_address ?? '',
  'email-sender': (value) =>
    listOf(value)
      .map(({ parent_name: name, email_address: address }) =>
        name && address ? `${name} <${address}>` : (name ?? address),
      )
      .join(),
  /** Removes the currency symbol and the digit grouping, so that spreadsheets recognize the number. */
  currency(value, record, field) {
    const settings = { name: '', ...field };
    const symbol = app.currency.getCurrencySymbol(getCurrencyId(settings, record));
    // Null and text that isn't a number count as 0.
    const amount = Number(value) || 0;
    // Rounds to two decimals without padding them. 1.005 * 100 is 100.49999999999999 and would
    // round down to 1, but with EPSILON added first the result is 1.01.
    return `${isCurrencyHidden(settings, record) ? '' : symbol}${Math.round((amount + Number.EPSILON) * 100) / 100}`;
  },
};

/** A record's value as it appears in an exported table. */
export function getCellText(record: TarvoBean, field: ViewField): string {
  const { name = '' } = field;
  const value = record.get(name);
  const type = field.type ?? record.getFieldDefinition(name)?.type ?? '';
  const format = FORMATS[type];
  if (format) return format(value, record, field);
  // Must come before the last line, because isObject is also true for arrays.
  if (Array.isArray(value)) return value.join(', ');
  return String((isObject(value) ? membersOf(value).name : value) ?? '');
}
