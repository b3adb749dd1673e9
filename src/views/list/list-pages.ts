import { app } from '../../framework/app';
import type { SetOptions } from '../../framework/records/model';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { InnerListView } from './inner-list-view';
import { keepInPlace } from './keep-in-place';

/** Marks the answer that replaces the list by records from further up. */
const EARLIER_PAGE = 'isEarlierPage';

/** Whether a load brings further records, and no others than the list has had. */
export function isPageLoad(options: SyncOptions): boolean {
  return Boolean(options.update || options[EARLIER_PAGE]);
}

/** What the pages need of their list. */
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
 * The window of records that a list holds. It moves down page by page, loses records at the top when it gets too long,
 * and goes back up in one step.
 */
export class ListPages {
  readonly #list: PagedList;

  constructor(list: PagedList) {
    this.#list = list;
  }

  loadNext(): void {
    const { collection } = this.#list;
    collection.paginate({ ...this.#list._applyCurrentStateParams(), add: true, message: null });
  }

  /** Goes back to records that have made way: they replace those of the list. */
  loadPrevious(): void {
    const { collection } = this.#list;
    const start = Number(collection.offset) - collection.length - app.config.maxQueryResult;
    collection.fetch({
      ...this.#list._applyCurrentStateParams(),
      offset: Math.max(0, start),
      limit: this.#list.getMaxPageSize(),
      message: null,
      [EARLIER_PAGE]: true,
    });
  }

  // Loading without being asked

  /** Loads the next page before the user has come to the end of this one. */
  loadAhead(): void {
    const { loads, collection } = this.#list;
    const { position = 0, maxPosition = 0, visibleHeight = 0 } = this.#list.scroll ?? {};
    const isNearEnd = visibleHeight > 0 && maxPosition - position < visibleHeight / 2;
    // What only the server knows waits until it can be asked, or until the user insists.
    const isOpen = collection.hasMoreRecords() && !loads.hasFailed && !loads.isRestMissing;
    if (isNearEnd && isOpen && this.#canLoad() && this.#list.needShowMoreBottomBtn()) {
      this.#list.paginateBottom();
    }
  }

  /** The user has scrolled to the first record. The keyboard, too, scrolls to the button there: that waits to be pressed. */
  loadBack(): void {
    const isAtButton = this.#list.findPart('.show-more-top-btn').is(':focus-within');
    if (!isAtButton && this.#canLoad() && this.#list.needShowMoreTopButton()) this.#list.paginateTop();
  }

  #canLoad(): boolean {
    const { disposed, isInfiniteScrollEnabled, loads } = this.#list;
    return !disposed && isInfiniteScrollEnabled && !loads.isRunning;
  }

  /** Draws a list whose records were replaced. After a step back up, the first item from before keeps its place. */
  replaceItems(options: SetOptions, draw: () => void): void {
    const id = this.#list.$('[data-id]').first().attr('data-id') ?? '';
    const findItem = () => this.#list.$(`[data-id="${CSS.escape(id)}"]`).get(0);
    if (options[EARLIER_PAGE]) keepInPlace(this.#list, findItem, draw);
    else draw();
  }

  /** Brings the list down to its size and shows whether there is more to load. */
  update(): void {
    const list = this.#list;
    const { collection } = list;
    const surplus = collection.slice(0, Math.max(0, collection.length - list.getMaxPageSize()));
    const last = surplus.length ? list.$('[data-id]').get().at(-1) : undefined;
    const change = () => {
      // As an answer does it, and not as a user who ends a link.
      collection.remove(surplus, { method: 'read' });
      list.findPart('.show-more-top-btn').toggleClass('hide', !list.needShowMoreTopButton());
      list.findPart('.show-more-bottom-btn').toggleClass('hide', !list.needShowMoreBottomBtn());
    };
    keepInPlace(list, () => last, change);
  }
}
