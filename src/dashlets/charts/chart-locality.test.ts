import { expect, it } from 'vitest';
import { startApp } from '../../test-app';
import { getBillions, readTimeFormats, writeUserPercent } from './chart-locality';

it.each([
  ['m/d/Y', 'h:ia', '%m/%d/%Y', '%I:%M', ['am', 'pm']],
  ['m/d/Y', 'G.i', '%m/%d/%Y', '%-H.%M', ['', '']],
  ['d.m.Y', 'H:i', '%d.%m.%Y', '%H:%M', ['', '']],
  ['Y-m-d', 'h.i A', '%Y-%m-%d', '%I.%M', [' AM', ' PM']],
  [undefined, undefined, '%b %-d, %Y', '%-I:%M:%S', ['AM', 'PM']],
])('formats dates and times like %s and %s', (datepref, timepref, date, time, periods) => {
  expect(readTimeFormats({ datepref, timepref })).toEqual({ date, time, periods });
});

it.each([
  ['en', 'B'],
  ['de', '\u00a0Mrd.'],
  ['es', ' mil millones'],
  ['ja', undefined],
])('finds the word for billions in "%s"', (language, word) => {
  expect(getBillions(language)).toBe(word);
});

it("formats percentages with the user's separators", () => {
  startApp({ user: { preferences: { decimal_separator: ',', number_grouping_separator: '.' } } });
  expect(['6.6', 0.57, 1250].map(writeUserPercent)).toEqual(['6,6%', '0,57%', '1.250%']);
});
