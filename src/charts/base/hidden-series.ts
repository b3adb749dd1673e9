import { partition } from 'lodash-es';
import type { PreparedSeries } from './chart-data';

/** A series that the user can hide, and those that go with it. */
export type Toggle = [series: PreparedSeries, ...others: PreparedSeries[]];

/** The names under which the chart remembers what is hidden. Series with the same key get different ones. */
function nameToggles(toggles: Toggle[]): [name: string, toggle: Toggle][] {
  const counts = new Map<string, number>();
  return toggles.map((toggle) => {
    const [{ key }] = toggle;
    const count = counts.get(key) ?? 0;
    counts.set(key, count + 1);
    return [count ? `${key}\n${count}` : key, toggle];
  });
}

/** Remembers whether the user has hidden a series. */
export function noteHidden(toggles: Toggle[], chosen: Toggle, hiddenKeys: Set<string>): void {
  const [name = ''] = nameToggles(toggles).find(([, toggle]) => toggle === chosen) ?? [];
  if (chosen[0].disabled) hiddenKeys.add(name);
  else hiddenKeys.delete(name);
}

/**
 * Hides the series in new data that the user has hidden before, and forgets the names of all others. Returns whether it
 * has hidden any.
 */
export function hideAgain(toggles: Toggle[], hiddenKeys: Set<string>): boolean {
  const [hidden, others] = partition(nameToggles(toggles), ([name]) => hiddenKeys.has(name));
  hiddenKeys.clear();
  // An empty chart has no legend, so the user couldn't show the series again.
  if (others.every(([, [{ disabled }]]) => disabled)) return false;
  for (const [name] of hidden) hiddenKeys.add(name);
  for (const series of hidden.flatMap(([, toggle]) => toggle)) series.disabled = true;
  return hidden.length > 0;
}
