/** What stands in the place of a list's items while there are none, by its class. */
const NOTICES = ['list-loading', 'no-records-found', 'list-error'] as const;

/** Shows one of the notices, or none. */
export function showNotice(list: Element, shown?: (typeof NOTICES)[number]): void {
  for (const notice of NOTICES) {
    list.querySelector(`:scope > .listing > .${notice}`)?.classList.toggle('hide', notice !== shown);
  }
}
