import fc from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { calculateDateRange } from '../data/date-range';
import { layOutDay, placeSideBySide } from './day-layout';

const LINE = 16;

function layOut(date_start: string, date_end: string, _module = 'Calls', startDate = '2026-03-05') {
  const day = calculateDateRange({ interval: 'day', startDate }, 0);
  const activity = { id: 'a', name: 'A', _module, date_start, date_end, originalItem: {} };
  return layOutDay({ ...day, moduleRecords: { [_module]: [activity] } }, LINE, 'H:mm');
}

test.each<
  [what: string, start: string, end: string, top: number, height: number, isTiny?: boolean, module?: string]
>([
  ['is shown at its time', '2026-03-05T09:30', '2026-03-05T10:30', 456, 48],
  ['reaches the bottom when it ends the next day', '2026-03-05T23:00', '2026-03-06T01:00', 1104, 96],
  ['ends at the line of midnight when it ends then', '2026-03-05T23:00', '2026-03-06T00:00', 1104, 48],
  ['begins at the top when it started the day before', '2026-03-04T23:00', '2026-03-05T01:00', 0, 48],
  ['is one line high when it is short', '2026-03-05T09:30', '2026-03-05T09:40', 456, 16, true],
  ['ends where it starts when its end is earlier', '2026-03-05T09:30', '2026-03-04T09:30', 456, 16, true],
  ['ends where it starts when it has no end', '2026-03-05T09:30', '', 456, 16, true],
  ['is a bar when it is shorter than the day', '2026-03-05T00:00', '2026-03-05T23:57', 0, 1149.6],
  ['ends at its due time when it is a task', '', '2026-03-05T10:00', 468, 16, true, 'Tasks'],
])('an activity %s', (_what, start, end, top, height, isTinyHeight = false, module = 'Calls') => {
  const [bar, ...others] = layOut(start, end, module).dayActivities;
  expect(bar).toMatchObject({ top, height: expect.closeTo(height), isTinyHeight, width: 100, left: 0 });
  expect(others).toEqual([]);
});

test.each([
  ['2026-03-05T10:30', '9:30 – 10:30'],
  ['', '9:30'],
])('a screen reader says when an activity takes place that ends at "%s"', (end, times) => {
  expect(layOut('2026-03-05T09:30', end).dayActivities).toMatchObject([{ times }]);
});

test('an activity is shown at its time on a day without the hour after midnight', () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('TZ', 'Asia/Beirut');
  const { dayActivities } = layOut('2027-03-28T01:00', '2027-03-28T02:00', 'Calls', '2027-03-28');
  expect(dayActivities).toMatchObject([{ top: 48, height: 48 }]);
});

test.each([
  ['2026-03-05T00:00', '2026-03-05T23:59', 1],
  ['2026-03-05T00:00', '2026-03-06T00:00', 1],
  ['2026-03-04T10:00', '2026-03-07T10:00', 1],
  ['2026-03-05', '', 1],
  ['2026-03-03', '2026-03-05', 1],
  ['2026-03-03', '2026-03-04', 0],
  ['2026-03-04T22:00', '2026-03-05T00:00', 0],
  ['', '', 0],
])('splits "%s" to "%s" into all-day entries: %d', (start, end, count) => {
  expect(layOut(start, end)).toMatchObject({ dayActivities: [], allDayActivities: { length: count } });
});

const place = (hours: [from: number, to: number][]) => {
  const toBar = ([from, to]: [number, number]) => ({
    top: from * 48,
    height: (to - from) * 48,
    width: 100,
    left: 0,
  });
  return placeSideBySide(hours.map(toBar));
};
const describe = (hours: [number, number][]) =>
  place(hours)
    .map(({ left, width }) => `${left}+${width}`)
    .join(' ');

test.each<[hours: [number, number][], places: string]>([
  [
    [
      [9, 10],
      [10, 11],
    ],
    '0+100 0+100',
  ],
  [
    [
      [9, 10],
      [9.5, 10.5],
    ],
    '0+50 50+50',
  ],
  [
    [
      [9, 12],
      [9, 11],
      [9, 10],
    ],
    '0+33 33+33 66+33',
  ],
  [
    [
      [9, 11],
      [10, 13],
      [12, 14],
    ],
    '0+50 50+50 0+50',
  ],
  [
    [
      [10, 12],
      [11, 13],
      [12, 15],
      [14, 17],
      [15, 16],
      [15, 16],
    ],
    '0+33 33+33 0+33 33+33 0+33 66+33',
  ],
])('places %j at %s', (hours, places) => {
  expect(describe(hours)).toBe(places);
});

test('never lets bars overlap, whatever the day', () => {
  const span = fc.tuple(fc.integer({ min: 0, max: 92 }), fc.integer({ min: 1, max: 24 }));
  fc.assert(
    fc.property(fc.array(span, { maxLength: 30 }), (spans) => {
      const bars = place(spans.map(([from, length]) => [from / 4, (from + length) / 4]));
      for (const [index, a] of bars.entries()) {
        expect(a.left + a.width).toBeLessThanOrEqual(100);
        for (const b of bars.slice(index + 1)) {
          const isAtSameTime = a.top < b.top + b.height && b.top < a.top + a.height;
          const isInSamePlace = a.left < b.left + b.width && b.left < a.left + a.width;
          expect(isAtSameTime && isInSamePlace).toBe(false);
        }
      }
    }),
  );
});
