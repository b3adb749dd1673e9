import { takeFailureText } from '../../app/errors/take-failure-text';
import type { InnerListView } from './inner-list-view';

/** Notices that replace the items of an empty list, by CSS class. The first one can also follow the items. */
const NOTICES = ['list-loading', 'no-records-found', 'list-error'] as const;

export type ListNotice = (typeof NOTICES)[number];

/** Shows why there are no records, or hides the notice. */
export function showNotice(list: Pick<InnerListView, 'findPart'>, notice?: ListNotice): void {
  const $error = list.findPart('.list-error');
  const isNew = notice === 'list-error' && $error.hasClass('hide');
  for (const each of NOTICES) list.findPart(`.${each}`).toggleClass('hide', each !== notice);
  // Later alerts are about something else.
  if (isNew) $error.children('p').text(takeFailureText());
}
