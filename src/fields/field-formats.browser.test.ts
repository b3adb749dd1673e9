/*
 * Checks the plain text that field classes produce for a list through their static listText,
 * without opening a field or a view. The app is set up once with fixed preferences, two currencies
 * and real number helpers. Each row then passes a value, optional field settings and one shared
 * kind of record, and compares the resulting text.
 */
import { beforeAll, expect, it } from 'vitest';
import { app } from '../framework/app';
import type { FieldSettings } from '../framework/components/field-settings';
import { CurrencyHelper } from '../framework/format/currency';
import { MathHelper } from '../framework/format/math';
import { setUpApp } from '../framework/records/test-app';
import { AddressField } from './address/address-field';
import type { TarvoField } from './base/tarvo-field';
import { BoolField } from './bool/bool-field';
import { CurrencyField } from './currency/currency-field';
import { DateField } from './date/date-field';
import { DateTimeComboField } from './datetimecombo/date-time-combo-field';
import { EmailField } from './email/email-field';
import { EnumField } from './enum/enum-field';
import { FloatField } from './float/float-field';
import { IntField } from './int/int-field';
import { MultienumField } from './multienum/multienum-field';
import { TeamsetField } from './teamset/teamset-field';

const options = { A: 'Apple', B: 'Bread' };

beforeAll(() => {
  // Runs before the assignments below, which add to the app and its metadata or replace parts of
  // them.
  setUpApp();
  // The precision of 2 applies unless a field has its own: 0.12345 becomes "0,12" here, but
  // "0,1235" in the row with a precision of 4.
  const preferences: Record<string, unknown> = {
    datepref: 'd.m.Y',
    timepref: 'h:ia',
    decimal_separator: ',',
    number_grouping_separator: '.',
    decimal_precision: 2,
  };
  Object.assign(app, {
    currency: new CurrencyHelper(),
    math: new MathHelper(),
    user: { getPreference: (name: string) => preferences[name] },
  });
  // The euro is the base currency and the record below uses dollars. The same 48200 therefore
  // shows "$" by default and "€" if the field is marked as being in the base currency.
  Object.assign(app.metadata, {
    getBaseCurrencyId: () => '-99',
    getConfig: () => ({}),
    getCurrency: (id: string) => ({ '-99': { symbol: '€' }, usd: { symbol: '$' } })[id],
  });
});

// The key "constructor" exists on every plain object by inheritance, so a careless lookup in the
// options would find a function instead of falling back to the key. For several values, a key
// without a label is left out if there are options, as with "C", but the raw keys are shown if
// there are none. The primary email address wins over the first one, and the primary team moves to
// the front.
it.each<[typeof TarvoField, unknown, string, Partial<FieldSettings>?]>([
  [IntField, 1234567, '1.234.567'],
  [IntField, 0, '0'],
  [IntField, ' ', ''],
  [IntField, 'about 5', 'about 5'],
  [IntField, 1234, '1234', { disable_num_format: true }],
  [FloatField, '0.12345', '0,12'],
  [FloatField, 0.12345, '0,1235', { precision: 4 }],
  [CurrencyField, 48200, '$48.200,00'],
  [CurrencyField, 48200, '€48.200,00', { is_base_currency: true }],
  [DateField, '2026-03-05', '05.03.2026'],
  [DateField, '0000-00-00', ''],
  [DateTimeComboField, '2026-03-05T14:05:00', '05.03.2026 02:05pm', { name: 'date_modified' }],
  [DateTimeComboField, '0000-00-00 00:00:00', ''],
  [EnumField, 'A', 'Apple', { options }],
  [EnumField, 'constructor', 'constructor', { options }],
  [MultienumField, '^A^,^B^', 'Apple, Bread', { options }],
  [MultienumField, ['B', 'C'], 'Bread', { options }],
  [MultienumField, ['B', 'C'], 'B, C'],
  [BoolField, '1', 'VIP: LBL_YES', { label: 'VIP' }],
  [BoolField, '0', 'VIP: LBL_NO', { label: 'VIP' }],
  [BoolField, false, '', { name: 'is_escalated' }],
  [
    EmailField,
    [{ email_address: 'a@x.example' }, { email_address: 'b@x.example', primary_address: '1' }],
    'b@x.example',
  ],
  [TeamsetField, [{ name: 'West' }, { name: 'Ann', name_2: 'Lee', primary: true }], 'Ann Lee, West'],
  [
    AddressField,
    undefined,
    'Quay 1, Floor 2, 1100 Lisbon, Portugal',
    { fields: ['street', 'postalcode', 'city', 'state', 'country'] },
  ],
])('a list shows %o %j as "%s"', (fieldClass, value, text, field) => {
  // The address is built from these attributes and not from the value, which is undefined in its
  // row. The line break in the street becomes a comma, and the missing state leaves no gap.
  const record = app.data.createBean('Accounts', {
    currency_id: 'usd',
    street: 'Quay 1\nFloor 2',
    postalcode: '1100',
    city: 'Lisbon',
    country: 'Portugal',
  });
  // Settings in a row override the default name, as the rows for "date_modified" and
  // "is_escalated" do. A class without listText yields undefined, which fails the comparison.
  expect(fieldClass.listText?.(value, { name: 'value', ...field }, record)).toBe(text);
});
