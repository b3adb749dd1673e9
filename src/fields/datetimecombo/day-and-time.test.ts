/*
 * Checks how stored moments become the texts of a day input and a time input and back, and how a
 * half-filled pair is completed. The user has no preferences here, so the formats fall back to
 * Y-m-d and H:i.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { app } from '../../framework/app';
import { formatDay, formatMoment } from '../date/date-text';
import { completeDayAndTime, type DayAndTime, toDayAndTime, toMoment } from './day-and-time';

beforeEach(() => {
  Object.assign(app, { user: { getPreference: () => undefined } });
});
afterEach(() => {
  vi.unstubAllEnvs();
});

it.each([
  ['Pacific/Honolulu', '2024-02-29 13:30'],
  ['UTC', '2024-02-29 23:30'],
  ['Pacific/Auckland', '2024-03-01 12:30'],
])('in %s, keeps days unchanged and shows times in local time', (zone, text) => {
  vi.stubEnv('TZ', zone);
  // Honolulu is 10 hours behind UTC and Auckland 13 ahead on this date, so the same moment falls
  // on two different days.
  const moment = '2024-02-29T23:30:00.000Z';
  expect(formatDay('2024-02-29')).toBe('2024-02-29');
  expect(formatMoment(moment)).toBe(text);
  expect(toMoment(toDayAndTime(moment))).toBe(moment);
});

const both = { date: '2024-02-29', time: '09:15' };
const none = { date: '', time: '' };

it.each<[string, DayAndTime, DayAndTime, DayAndTime]>([
  ['a day alone gets the current time', { ...both, time: '' }, none, { ...both, time: '17:05' }],
  ['a time alone gets the current day', { ...both, date: '' }, none, { ...both, date: '2026-05-04' }],
  ['clearing the day clears the time', { ...both, date: '' }, both, none],
  ['clearing the time clears the day', { ...both, time: '' }, both, none],
  ['both stay as entered', both, none, both],
])('%s', (_rule, entered, before, completed) => {
  // Passes a fixed current time, so 17:05 and 2026-05-04 can be expected literally.
  expect(completeDayAndTime(entered, before, new Date(2026, 4, 4, 17, 5))).toEqual(completed);
});
