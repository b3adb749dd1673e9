import { compact } from 'lodash-es';
import type { Attributes } from '../../framework/records/model';

/** What the device knows of a page. */
interface OwnPage {
  /** Its records as the device has them. */
  stored: Attributes[];
  /** Ids of the records that the user has changed since the server knew them. */
  changed: Set<string>;
  /** Those whose changes can move them in the list, into it, or out of it. */
  moved: Set<string>;
}

/**
 * Merges the user's own changes into a page of the server. The server decides which records are on the page and their
 * order, except for records that the user has changed: they are shown where and as the device has them. If the device
 * doesn't find one, it only leaves the page when the user has changed what decides that.
 */
export function addOwnChanges(records: Attributes[], { stored, changed, moved }: OwnPage): Attributes[] {
  // A new link changes no value of the record, but it can put the record into the list.
  const isOwn = ({ id }: Attributes) => changed.has(String(id)) || moved.has(String(id));
  const own = new Map(stored.filter(isOwn).map((record) => [record.id, record]));
  const known = records.map(
    (record) => own.get(record.id) ?? (moved.has(String(record.id)) ? undefined : record),
  );
  const result = compact(known);
  for (const [index, record] of stored.entries()) {
    if (!own.has(record.id) || result.includes(record)) continue;
    const before = new Set(stored.slice(0, index).map(({ id }) => id));
    result.splice(result.findLastIndex(({ id }) => before.has(id)) + 1, 0, record);
  }
  return result;
}
