import { isObject } from 'lodash-es';
import { getCurrencyId } from '../../fields/currency/amount-text';
import { formatDay, formatMoment } from '../../fields/date/date-text';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

type Format = (value: unknown, record: TarvoBean, field: ViewField) => string;

const readEntries = (value: unknown) => (Array.isArray(value) ? value.map(membersOf) : []);

const joinNames: Format = (value) =>
  readEntries(value)
    .map(({ name }) => name)
    .join(', ');

/** What a table says of values that are no plain text, by the type of their field. */
const FORMATS: Record<string, Format> = {
  tag: joinNames,
  teamset: joinNames,
  date: formatDay,
  datetimecombo: formatMoment,
  email(value) {
    const entries = readEntries(value);
    const primary = entries.find((entry) => entry.primary_address && entry.email_address) ?? entries[0];
    return String(primary?.email_address ?? '');
  },
  'email-sender': (value) =>
    readEntries(value)
      .map(({ parent_name: name, email_address: address }) =>
        name && address ? `${name} <${address}>` : (name ?? address),
      )
      .join(),
  /** Spreadsheets know the amount as a number once the symbol is gone: nothing groups its digits. */
  currency(value, record, field) {
    const symbol =
      app.currency.getCurrencySymbol(getCurrencyId({ name: '', ...field }, record)) ||
      app.currency.getCurrencySymbol(app.currency.getBaseCurrencyId());
    const amount = Number(value) || 0;
    return `${symbol}${Math.round((amount + Number.EPSILON) * 100) / 100}`;
  },
};

/** A record's value as it stands in an exported table. */
export function getCellText(record: TarvoBean, field: ViewField): string {
  const { name = '' } = field;
  const value = record.get(name);
  const type = field.type ?? record.getFieldDefinition(name)?.type ?? '';
  const format = FORMATS[type];
  if (format) return format(value, record, field);
  if (Array.isArray(value)) return value.join(', ');
  return String((isObject(value) ? membersOf(value).name : value) ?? '');
}
