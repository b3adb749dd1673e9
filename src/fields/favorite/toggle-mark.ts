import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../is-on';

const MARKS = { favorite: 'my_favorite', follow: 'following' };

/** Turns a user's mark of a record over. It turns back when the server doesn't take it. */
export function toggleMark(record: TarvoBean, mark: keyof typeof MARKS): void {
  const name = MARKS[mark];
  const value = record.get(name);
  record[mark](!isOn(value), { error: () => record.set(name, value) });
}
