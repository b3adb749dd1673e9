import { sortBy } from 'lodash-es';
import { toPairs } from '../list-pairs';
import type { Reduction } from './reduction';

/** Users must not be able to select an empty language. */
export function dropEmptyLanguage({ metadata }: Reduction): void {
  const lists = metadata.app_list_strings;
  if (!lists?.available_language_dom) return;
  lists.available_language_dom = toPairs(lists.available_language_dom).filter(([code]) => code !== '');
}

/** The keys of reminder times are seconds. Sorts them in ascending order, after "none" with the key -1. */
export function orderReminderTimes({ metadata }: Reduction): void {
  const lists = metadata.app_list_strings;
  if (!lists?.reminder_time_options) return;
  const times = sortBy(toPairs(lists.reminder_time_options), ([seconds]) => Number(seconds));
  const hasNone = times.some(([seconds]) => Number(seconds) === -1);
  lists.reminder_time_options = hasNone ? times : [['-1', metadata.app_strings?.LBL_NONE ?? ''], ...times];
}
