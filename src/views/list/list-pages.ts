import { isOnline } from '../../app/utils/connection';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { FROM_SERVER, type SetOptions } from '../../framework/records/model';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { InnerListView } from './inner-list-view';
import { keepInPlace } from './keep-in-place';

/** Marks the response that replaces the records of the list. Those that stay keep their position. */
const NEW_WINDOW = 'isNewWindow';

/** Marks responses and removals after which records can be missing that still belong to the list. */
const UNLOADS = 'unloadsRecords';

/** True if a load continues the list, false if it loads the list from the start. */
export function isPageLoad(options: SyncOptions): boolean {
  return Boolean(options.update || options[NEW_WINDOW]);
}

/** True if the missing records have only been unloaded, because the list is long. They may still belong to it. */
export function isUnloading(options: SetOptions): boolean {
  return Boolean(options[UNLOADS]);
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
  | 'getModel'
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
  /** The user has asked for the last page. */
  #isByUser = false;
  /** The offset of the page that didn't follow the list when the records were last replaced for that reason. */
  #missedOffset?: unknown;

  constructor(list: PagedList) {
    this.#list = list;
  }

  /** If the user asked for the page, they are told about every failure. */
  loadNext(byUser: boolean): void {
    const { collection } = this.#list;
    this.#isByUser = byUser;
    if (collection.hasShifted && isOnline()) {
      this.#loadShifted(byUser);
      return;
    }
    collection.paginate({
      ...this.#list._applyCurrentStateParams(),
      add: true,
      // If the records can't be loaded again, or that didn't help, take the page as it is.
      overlap: !collection.hasShifted && collection.offset !== this.#missedOffset,
      message: null,
      byUser,
      forceAlert: byUser,
    });
  }

  /** Records have left the list on the server. Loads it again, together with the next page. */
  #loadShifted(byUser: boolean): void {
    const { collection } = this.#list;
    this.#missedOffset = collection.offset;
    this.#loadAgain(Number(collection.offset) + collection.getPageSize(), byUser);
  }

  /** Loads the records before this position, as many as the list can hold. */
  #loadAgain(end: number, byUser: boolean): void {
    const limit = Math.min(end, this.#list.getMaxPageSize());
    // The device's records would only be on show until the server answers.
    this.#loadWindow(end - limit, limit, byUser, { skipOfflineRead: true });
  }

  /** Loads the dropped records again. They replace the records of the list. */
  loadPrevious(byUser: boolean): void {
    const { collection } = this.#list;
    this.#missedOffset = undefined;
    const start = Number(collection.offset) - collection.length - app.config.maxQueryResult;
    this.#loadWindow(Math.max(0, start), this.#list.getMaxPageSize(), byUser);
  }

  #loadWindow(offset: number, limit: number, byUser: boolean, wishes?: QueryParams): void {
    const settings = this.#list._applyCurrentStateParams();
    const { collection } = this.#list;
    const end = Number(collection.offset);
    const isCovered = offset <= Math.max(0, end - collection.length) && offset + limit >= end;
    collection.fetch({
      ...settings,
      params: { ...settings.params, ...wishes },
      offset,
      limit,
      message: null,
      byUser,
      forceAlert: byUser,
      [NEW_WINDOW]: true,
      [UNLOADS]: !isCovered,
    });
  }

  // Automatic loading

  /** A load has ended. */
  goOn(): void {
    this.update();
    const { collection, disposed, loads } = this.#list;
    const canGoOn = !loads.hasFailed && !disposed;
    // A list that looks complete has to be complete.
    const isIncomplete = collection.hasGained && !collection.hasMoreRecords();
    if (collection.hasShifted && canGoOn) this.loadNext(this.#isByUser);
    else if (isIncomplete && canGoOn && isOnline()) this.#loadAgain(Number(collection.offset), false);
    else this.loadAhead();
  }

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
   * Renders a list after its records were replaced. If the user is in the middle of it, the first visible item that
   * stays in the list keeps its position. New records at the top of the list are shown at once if the user is there.
   */
  replaceItems(options: SetOptions, draw: () => void): void {
    const isContinued = options[NEW_WINDOW];
    // The server may have returned fewer records than asked for. Then the same page can be missing again.
    if (!isContinued || Number(this.#list.collection.offset) > Number(this.#missedOffset)) {
      this.#missedOffset = undefined;
    }
    const isInMiddle = this.#list.scroll?.isAtTop === false && !this.#list.loads.isOutdated;
    if (!isContinued && !isInMiddle) {
      draw();
      return;
    }
    const top = this.#list.scroll?.el.getBoundingClientRect().top ?? 0;
    const isKept = ({ dataset }: HTMLElement) => this.#list.getModel(dataset.id ?? '') !== undefined;
    const items = this.#list.$('[data-id]').get().filter(isKept);
    const first = items.find((item) => item.getBoundingClientRect().bottom > top) ?? items.at(-1);
    const id = CSS.escape(first?.dataset.id ?? '');
    const findFirst = () => this.#list.$(`[data-id="${id}"]`).get(0);
    keepInPlace(this.#list, findFirst, draw, { canAddRoom: Boolean(isContinued) });
  }

  /** Trims the list to its maximum size and shows whether there are more records to load. */
  update(): void {
    const list = this.#list;
    const { collection } = list;
    const surplus = collection.slice(0, Math.max(0, collection.length - list.getMaxPageSize()));
    const last = surplus.length ? list.$('[data-id]').get().at(-1) : undefined;
    const change = () => {
      collection.remove(surplus, { ...FROM_SERVER, [UNLOADS]: true });
      list.findPart('.show-more-top-btn').toggleClass('hide', !list.needShowMoreTopButton());
      list.findPart('.show-more-bottom-btn').toggleClass('hide', !list.needShowMoreBottomBtn());
    };
    keepInPlace(list, () => last, change);
  }
}
