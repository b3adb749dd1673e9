/*
 * Checks how a provider registry fills in inherited members and names, and how a subscription's
 * dates become bar widths in percent.
 */
import { expect, it, test } from 'vitest';
import { app } from '../../../framework/app';
import { createDateHelper } from '../../../framework/format/date-helper';
import { setUpApp } from '../../../framework/records/test-app';
import { baseProvider } from './base-provider';
import { ListItemDataProviderRegistry } from './list-item-data-provider';
import { prepareTimeline } from './subscription-timeline';

test('inherits from the parent provider, and finds a provider by both forms of its name', () => {
  const registry = new ListItemDataProviderRegistry();
  const { storage } = registry;
  registry.add({ name: 'my-item' });
  // Both keys hold the same object, so `toBe` compares identity.
  expect(storage.MyItem).toBe(storage['my-item']);
  expect(storage.MyItem).toMatchObject({
    prepareItemData: baseProvider.prepareItemData,
    parent: baseProvider,
  });
  // The parent is looked up by name while adding, so it must already be registered; its members
  // are copied, and `extractId` replaces the inherited one.
  registry.add({ name: 'my-picker', parent: 'list-item-picker', extractId: (id) => `x${id}` });
  expect(storage.MyPicker?.buildId).toBe(storage.ListItemPicker?.buildId);
  expect(storage.MyPicker?.parent).toBe(storage.ListItemPicker);
  expect(storage.ListItem?.parent).toBeNull();
});

/**
 * The span below lasts ten days, so each day is 10 percent of the bar.
 */
const DAY = 86_400_000;

// A section that rounds to 0 gets 1 percent: with days 2 to 5 and now 5, the remaining 50 - 50
// becomes 1, leaving 100 - 20 - 30 - 1 = 49. The last row hits the 0.9 limit exactly, which counts
// as expiring.
it.each([
  ['begins first and ends last', 0, 10, 5, [0, 50, 50, 0], false],
  ['ends now', 2, 5, 5, [20, 30, 1, 49], true],
  ['has just begun', 5, 10, 5, [50, 1, 50, 0], false],
  ['is nearly over', 0, 10, 9, [0, 90, 10, 0], true],
])('draws the timeline of a subscription that %s', (_name, start, end, now, widths, isExpiringSoon) => {
  setUpApp();
  // `prepareTimeline` calls `app.date` for the remaining time, even though no assertion reads
  // that.
  app.date = createDateHelper();
  const toDate = (day: number) => new Date(day * DAY).toISOString();
  const record = app.data.createBean('Accounts', { start_date: toDate(start), end_date: toDate(end) });
  const timeline = prepareTimeline(record, { start: 0, end: 10 * DAY, now: now * DAY });
  const { widthBeginning, widthPassed, widthRemaining, widthEnding } = timeline;
  expect([widthBeginning, widthPassed, widthRemaining, widthEnding]).toEqual(widths);
  expect(timeline.isExpiringSoon).toBe(isExpiringSoon);
});
