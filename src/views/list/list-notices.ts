import { takeFailureText } from '../../app/errors/take-failure-text';
import type { InnerListView } from './inner-list-view';

/** What stands in the place of a list's items while there are none, by its class. */
const NOTICES = ['list-loading', 'no-records-found', 'list-error'] as const;

export type ListNotice = (typeof NOTICES)[number];

/** Says why there are no records, or no longer says so. */
export function showNotice(list: Pick<InnerListView, 'findPart'>, notice?: ListNotice): void {
  const $error = list.findPart('.list-error');
  const isNew = notice === 'list-error' && $error.hasClass('hide');
  for (const each of NOTICES) list.findPart(`.${each}`).toggleClass('hide', each !== notice);
  // Alerts that come later tell of something else.
  if (isNew) $error.children('p').text(takeFailureText());
}
