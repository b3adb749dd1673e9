import { isEqual } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { InnerListView } from './inner-list-view';
import type { ListState } from './list-state';

/** What stands in the place of a list's items while there are none, by its class. */
const NOTICES = ['list-loading', 'no-records-found', 'list-error'] as const;

type Notice = (typeof NOTICES)[number];

/** What the status needs of its list. */
type StatusOwner = Pick<InnerListView, 'collection' | 'findPart' | 'getCurrentState'>;

/**
 * Knows whether the records of a list still answer what the user asks for, and fades them when they don't. Where there
 * are none, it says why.
 */
export class ListStatus {
  readonly #list: StatusOwner;
  /** What the records on show are the answer to. */
  #answeredState?: ListState;
  #isSearchNear = false;
  #notice?: Notice;

  constructor(list: StatusOwner) {
    this.#list = list;
  }

  /** The records on show are those of an earlier search, filter or order. */
  get isOutdated(): boolean {
    const isAnswer = !this.#answeredState || isEqual(this.#answeredState, this.#list.getCurrentState());
    return this.#isSearchNear || !isAnswer;
  }

  noteAnswer(): void {
    this.#answeredState = this.#list.getCurrentState();
  }

  /** The user is typing: another search starts in a moment. Without one, all is as it was. */
  expectSearch(isNear: boolean): void {
    if (isNear === this.#isSearchNear) return;
    this.#isSearchNear = isNear;
    this.#update();
  }

  startLoading(): void {
    this.showNotice('list-loading');
  }

  endLoading(): void {
    this.showNotice(this.#notice === 'list-loading' ? undefined : this.#notice);
  }

  /** Says why there are no records, or no longer says so. */
  showNotice(notice?: Notice): void {
    this.#notice = notice;
    if (notice === 'list-error' && !this.#list.collection.length) this.#explainFailure();
    this.#update();
  }

  /** Of one failure the list may hear twice. */
  #explainFailure(): void {
    const text = takeFailureText();
    if (text) this.#list.findPart('.list-error').children('p').text(text);
  }

  #update(): void {
    const { length } = this.#list.collection;
    const notice = this.#isSearchNear ? 'list-loading' : this.#notice;
    for (const each of NOTICES) {
      this.#list.findPart(`.${each}`).toggleClass('hide', length > 0 || each !== notice);
    }
    this.#list.findPart('.items').attr('aria-busy', String(this.isOutdated));
  }
}
