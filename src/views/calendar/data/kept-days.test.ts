/*
 * Keeps days in one time zone and recalls them in another, where midnight comes an hour later.
 */
import dayjs from 'dayjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { KeptDays } from './kept-days';

const getPeriod = (first: string, last: string) => ({
  startDate: dayjs(first).startOf('day'),
  endDate: dayjs(last).endOf('day'),
});

test('stored days are still known after a flight to another time zone', async () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('TZ', 'Europe/Berlin');
  const days = new KeptDays();
  const event = { id: 'visit', name: 'Visit', _module: 'Calls', date_start: '2026-12-28T23:30:00Z' };
  const visit = { ...event, originalItem: event };
  await days.keep({ ...getPeriod('2026-12-27', '2026-12-29'), moduleRecords: { Calls: [visit] } });

  vi.stubEnv('TZ', 'Europe/Lisbon');
  // Lisbon's 28 December overlaps the Berlin days starting at 23:00 UTC on the 27th and 28th,
  // which together cover it. The 29th overlaps only the latter, so it is unknown.
  const { moduleRecords, unknownDays } = await days.recall(getPeriod('2026-12-28', '2026-12-29'), '');
  expect(moduleRecords).toEqual({ Calls: [visit] });
  expect(unknownDays).toEqual([dayjs('2026-12-29').valueOf()]);

  // Keeping this empty day removes both overlapping Berlin days, otherwise the visit would
  // reappear.
  await days.keep({ ...getPeriod('2026-12-28', '2026-12-28'), moduleRecords: {} });
  vi.stubEnv('TZ', 'Europe/Berlin');
  expect((await days.recall(getPeriod('2026-12-28', '2026-12-29'), '')).moduleRecords).toEqual({});
});
