import { partition } from 'lodash-es';
import type { PreparedSeries } from './chart-data';

/** A series that the user can hide, and those that go with it. */
export type Toggle = [series: PreparedSeries, ...others: PreparedSeries[]];

/**
 * Hides the series in new data that the user has hidden before, and forgets the keys of all others. Returns whether it
 * has hidden any.
 */
export function hideAgain(toggles: Toggle[], hiddenKeys: Set<string>): boolean {
  const [hidden, others] = partition(toggles, ([{ key }]) => hiddenKeys.has(key));
  hiddenKeys.clear();
  // An empty chart has no legend, so the user couldn't show the series again.
  if (others.every(([{ disabled }]) => disabled)) return false;
  for (const [{ key }] of hidden) hiddenKeys.add(key);
  for (const series of hidden.flat()) series.disabled = true;
  return hidden.length > 0;
}
