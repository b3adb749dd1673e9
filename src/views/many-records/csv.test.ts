import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { getCellText } from './cell-text';
import { writeCsv } from './csv';

beforeEach(() => {
  startApp({ user: { preferences: { datepref: 'd.m.Y', timepref: 'H:i' } } });
});

test.each([
  ['24" monitor, black', '"24"" monitor, black"'],
  ['two\nlines', '"two\nlines"'],
  ['', '""'],
  ['=HYPERLINK("http://x")', '"\'=HYPERLINK(""http://x"")"'],
  ['+SUM(A1)', '"\'+SUM(A1)"'],
  ['\t=1', '"\'\t=1"'],
  ["-2+cmd|' /C calc'!A0", "\"'-2+cmd|' /C calc'!A0\""],
  ['-1+\nLOG10(5)', '"\'-1+\nLOG10(5)"'],
  ['+49(0)30 123-01.02 ext. 4', '"+49(0)30 123-01.02 ext. 4"'],
  ['-50% Sale (May)', '"-50% Sale (May)"'],
  ['@home GmbH', '"@home GmbH"'],
])('writes %j as %s', (text, cell) => {
  expect(writeCsv(['Name', 'Size, "cm"'], [[text, 'x']])).toBe(`Name,"Size, ""cm"""\n${cell},"x"\n`);
});

test.each<[type: string, value: unknown, text: string]>([
  ['email', [], ''],
  [
    'email',
    [
      { email_address: 'a@x', primary_address: '0' },
      { email_address: 'b@x', primary_address: '1' },
    ],
    'b@x',
  ],
  ['email', [{ email_address: 'a@x' }, { email_address: '', primary_address: true }], 'a@x'],
  ['tag', [{ name: 'VIP' }, { name: 'Fair' }], 'VIP, Fair'],
  ['email-sender', [{ parent_name: 'Rui', email_address: 'r@x' }, { email_address: 's@x' }], 'Rui <r@x>,s@x'],
  ['date', '', ''],
  ['date', '2026-03-05', '05.03.2026'],
  ['datetimecombo', '2026-03-05T12:25:00', '05.03.2026 12:25'],
  ['currency', '12.345', '£12.35'],
  ['currency', 1250000, '£1250000'],
  ['currency', null, '£0'],
  ['enum', 'Food', 'Food'],
  ['int', 0, '0'],
  ['varchar', null, ''],
])('a value of type %s, %j, is exported as "%s"', (type, value, text) => {
  const record = app.data.createBean('Accounts', { value, currency_id: 'gbp' });
  expect(getCellText(record, { name: 'value', type })).toBe(text);
});
