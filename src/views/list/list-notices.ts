import { takeFailureText } from '../../app/errors/take-failure-text';
import type { InnerListView } from './inner-list-view';

/** What stands in the place of a list's items while there are none, by its class. */
const NOTICES = ['list-loading', 'no-records-found', 'list-error'] as const;

export type ListNotice = (typeof NOTICES)[number];

/** Says why there are no records, or no longer says so. */
export function showNotice(list: Pick<InnerListView, 'findPart'>, notice?: ListNotice): void {
  for (const each of NOTICES) list.findPart(`.${each}`).toggleClass('hide', each !== notice);
  if (notice !== 'list-error') return;
  // Of one failure the list may hear twice.
  const text = takeFailureText();
  if (text) list.findPart('.list-error').children('p').text(text);
}
