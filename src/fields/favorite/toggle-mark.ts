import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';

const MARKS = { favorite: 'my_favorite', follow: 'following' };

/** Toggles a user's mark on a record. Reverts it if the request fails. */
export function toggleMark(record: TarvoBean, mark: keyof typeof MARKS): void {
  const name = MARKS[mark];
  const value = record.get(name);
  record[mark](!isOn(value), { error: () => record.set(name, value) });
}
