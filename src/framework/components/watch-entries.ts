import { isEqual } from 'lodash-es';
import type { Bean } from '../records/bean';

/**
 * Remembers the values of a record before the app waits for others. The returned function tells whether the user has
 * left a field alone since then.
 */
export function watchEntries<Target extends Bean>(
  view: { isTyping(name: string, record: Target): boolean },
  record: Target,
): (name: string) => boolean {
  const before = { ...record.attributes };
  return (name) => isEqual(record.get(name), before[name]) && !view.isTyping(name, record);
}
