import { app } from '../../framework/app';
import type { SetOptions } from '../../framework/records/model';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { InnerListView } from './inner-list-view';
import { keepInPlace } from './keep-in-place';

/** Marks the response that replaces the list with earlier records. */
const EARLIER_PAGE = 'isEarlierPage';

/** True if a load adds a page to the list, false if it loads the list from the start. */
export function isPageLoad(options: SyncOptions): boolean {
  return Boolean(options.update || options[EARLIER_PAGE]);
}

/** What the pages need from their list. */
type PagedList = Pick<
  InnerListView,
  | '$'
  | '_applyCurrentStateParams'
  | 'collection'
  | 'disposed'
  | 'el'
  | 'findPart'
  | 'getMaxPageSize'
  | 'isInfiniteScrollEnabled'
  | 'loads'
  | 'needShowMoreBottomBtn'
  | 'needShowMoreTopButton'
  | 'paginateBottom'
  | 'paginateTop'
  | 'scroll'
>;

/**
 * The window of records that a list holds. It moves down page by page and drops records at the top when it gets too
 * long. It moves back up in a single step.
 */
export class ListPages {
  readonly #list: PagedList;

  constructor(list: PagedList) {
    this.#list = list;
  }

  /** If the user asked for the page, they are told about every failure. */
  loadNext(byUser: boolean): void {
    const { collection } = this.#list;
    collection.paginate({
      ...this.#list._applyCurrentStateParams(),
      add: true,
      message: null,
      byUser,
      forceAlert: byUser,
    });
  }

  /** Loads the dropped records again. They replace the records of the list. */
  loadPrevious(byUser: boolean): void {
    const { collection } = this.#list;
    const start = Number(collection.offset) - collection.length - app.config.maxQueryResult;
    collection.fetch({
      ...this.#list._applyCurrentStateParams(),
      offset: Math.max(0, start),
      limit: this.#list.getMaxPageSize(),
      message: null,
      byUser,
      forceAlert: byUser,
      [EARLIER_PAGE]: true,
    });
  }

  // Automatic loading

  /** Loads the next page before the user reaches the end of this one. */
  loadAhead(): void {
    const { loads, collection } = this.#list;
    const { position = 0, maxPosition = 0, visibleHeight = 0 } = this.#list.scroll ?? {};
    const isNearEnd = visibleHeight > 0 && maxPosition - position < visibleHeight / 2;
    // Records that only the server has are loaded when it can be reached, or when the user asks for them.
    const isOpen = collection.hasMoreRecords() && !loads.hasFailed && !loads.isRestMissing;
    if (isNearEnd && isOpen && this.#canLoad() && this.#list.needShowMoreBottomBtn()) {
      this.#list.paginateBottom();
    }
  }

  /**
   * The user has scrolled to the first record. Keyboard focus also scrolls to the button there, but then the user has
   * to press it.
   */
  loadBack(): void {
    const isAtButton = this.#list.findPart('.show-more-top-btn').is(':focus-within');
    if (!isAtButton && this.#canLoad() && this.#list.needShowMoreTopButton()) this.#list.paginateTop();
  }

  #canLoad(): boolean {
    const { disposed, isInfiniteScrollEnabled, loads } = this.#list;
    return !disposed && isInfiniteScrollEnabled && !loads.isRunning;
  }

  /**
   * Renders a list after its records were replaced. After a step back up, the item that was first keeps its position.
   */
  replaceItems(options: SetOptions, draw: () => void): void {
    const id = this.#list.$('[data-id]').first().attr('data-id') ?? '';
    const findItem = () => this.#list.$(`[data-id="${CSS.escape(id)}"]`).get(0);
    if (options[EARLIER_PAGE]) keepInPlace(this.#list, findItem, draw);
    else draw();
  }

  /** Trims the list to its maximum size and shows whether there are more records to load. */
  update(): void {
    const list = this.#list;
    const { collection } = list;
    const surplus = collection.slice(0, Math.max(0, collection.length - list.getMaxPageSize()));
    const last = surplus.length ? list.$('[data-id]').get().at(-1) : undefined;
    const change = () => {
      // Remove them like a server response would, not like a user who unlinks records.
      collection.remove(surplus, { method: 'read' });
      list.findPart('.show-more-top-btn').toggleClass('hide', !list.needShowMoreTopButton());
      list.findPart('.show-more-bottom-btn').toggleClass('hide', !list.needShowMoreBottomBtn());
    };
    keepInPlace(list, () => last, change);
  }
}
