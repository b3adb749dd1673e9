import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { getPersonBadge, type RecordBadge } from '../list/item-data/record-badge';

/** The template data of a post, a comment or an activity. */
interface PostData {
  author: RecordBadge & { name: string };
  date: unknown;
  /** The text or the activity. */
  data: object;
}

export function describePost({ attributes }: TarvoBean): PostData {
  const { created_by, created_by_name, date_entered, data } = attributes;
  const name = String(created_by_name ?? '');
  return {
    author: { name, ...getPersonBadge(String(created_by ?? name), name) },
    date: date_entered,
    data: membersOf(data),
  };
}
