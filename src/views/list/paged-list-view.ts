import { range } from 'lodash-es';
import type { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SetOptions } from '../../framework/records/model';
import { hasMoreRecords } from '../../framework/records/offsets';
import type { SyncOptions, SyncResult } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { keepInPlace } from './keep-in-place';
import { applyState, hasConditions, type ListLoadOptions, type ListState } from './list-state';
import { ListStatus } from './list-status';
import { SyncedListView } from './synced-list-view';

/** What a list is loaded with. */
export interface PagedListOptions extends TarvoViewOptions {
  isPaginationEnabled?: boolean;
  isInfiniteScrollEnabled?: boolean;
  /** Changes how the list is loaded, with all the time it needs. */
  extendLoadOptions?: (options: ListLoadOptions, list: PagedListView) => Promise<ListLoadOptions>;
  /** The same at once, for pages as well. */
  getListStateParams?: (options: ListLoadOptions) => ListLoadOptions;
}

/** Marks the answer that replaces the list by records from further up. */
const EARLIER_PAGE = 'isEarlierPage';

/** Loads the records of a collection page by page, and says so when there are none. */
export abstract class PagedListView extends SyncedListView {
  declare options: PagedListOptions;
  isPaginationEnabled = true;
  /** The next page loads as soon as the user comes near the end. */
  isInfiniteScrollEnabled = true;
  labelNoRecords = '';
  labelShowMoreTop = '';
  labelShowMoreBottom = '';
  /** Stand in for the first records while these are on their way. */
  readonly skeletonRows = range(8);
  _currentState: ListState = {};
  readonly status = new ListStatus(this);
  #reloads = 0;
  /** The last request for records further down or up. */
  #pageRequest?: SyncResult;
  /** The last load has failed: the next one waits for the user. */
  #hasFailed = false;
  /** Records have come that may not fill the screen. */
  #hasNewRecords = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .show-more-top-btn': this.paginateTop,
      'click .show-more-bottom-btn': this.paginateBottom,
      'click .list-error__retry': this.#retry,
      ...own,
    });
  }

  override initialize(options: PagedListOptions): void {
    this.isPaginationEnabled = options.isPaginationEnabled ?? this.isPaginationEnabled;
    this.isInfiniteScrollEnabled =
      app.config.infiniteScrollEnabled && (options.isInfiniteScrollEnabled ?? this.isInfiniteScrollEnabled);
    super.initialize(options);
    // The server's order, until somebody asks for another one.
    const { orderBy } = this.meta ?? {};
    this.setCurrentState(orderBy ? { order_by: `${orderBy.field}:${orderBy.direction}` } : {});
    this.labelNoRecords = app.lang.get('LBL_MOBILE_NO_RECORDS', this.module);
    this.labelShowMoreTop = app.lang.get('LBL_SHOW_MORE');
    this.labelShowMoreBottom = this.labelShowMoreTop;
    this.bindCollectionEvents();
  }

  // What to load

  getCurrentState(): ListState {
    return this._currentState;
  }

  setCurrentState(state: ListState): void {
    this._currentState = state;
  }

  /** What the user has typed to find records. */
  get searchText(): string | undefined {
    return this._currentState.searchQuery || this._currentState.q;
  }

  /** A filter or tags keep records out of the list. */
  get isNarrowed(): boolean {
    return hasConditions(this._currentState);
  }

  /** Name of the filter above the list, while that keeps records out. */
  filterName?: string;

  /** How a page is loaded as the list is set now. */
  _applyCurrentStateParams(options: ListLoadOptions = {}): ListLoadOptions {
    const collectionFields = this.displayFields.filter((field) => field.isCollection).map(({ name }) => name);
    const wanted = applyState(this._currentState, options, this.module ?? '');
    const settings = { ...wanted, apiOptions: { ...wanted.apiOptions, collectionFields } };
    const { initOptions = this.options } = this.options;
    const adapt: PagedListOptions['getListStateParams'] = Object(initOptions).getListStateParams;
    return adapt?.(settings) ?? settings;
  }

  async applyLoadOptions(options: ListLoadOptions): Promise<ListLoadOptions> {
    const settings = this._applyCurrentStateParams(options);
    return (await this.options.extendLoadOptions?.(settings, this)) ?? settings;
  }

  /** Loads the first page. Always ends well: the list itself shows what went wrong. */
  override async loadData(options: ListLoadOptions = {}): Promise<void> {
    if (options.forceFetch) this.#reloads += 1;
    const reload = this.#reloads;
    const settings = await this.applyLoadOptions(options);
    // Meanwhile the user may have asked for something else.
    if (this.disposed || reload !== this.#reloads) return;
    const limit = options.forceFetch ? undefined : this.#getLengthToKeep();
    await super
      .loadData({ ...(limit && { limit }), ...settings, message: null })
      .catch((error: HttpError) => this.#onLoadFailed(error));
  }

  #retry(): void {
    app.alert.dismissAll('error');
    this.loadData({ forceFetch: true });
  }

  /** Records that nobody has asked for make way for the notice that the others could not be loaded. */
  #onLoadFailed({ status }: HttpError): void {
    if (this.disposed || status === 403 || !this.collection.length || !this.status.isOutdated) return;
    this.context.resetLoadFlag({ resetModel: false });
    this.collection.reset();
    this.status.showNotice('list-error');
  }

  /** When the app brings a list up to date by itself, the user stays in the same place. */
  #getLengthToKeep(): number | undefined {
    const { length } = this.collection;
    return length > app.config.maxQueryResult ? Math.min(length, this.getMaxPageSize()) : undefined;
  }

  /** True when the list has to load again. */
  override abortActiveRequests(): boolean {
    const request = this.collection?.getFetchRequest();
    if (!request) return false;
    this.collection.abortFetchRequest();
    if (request === this.#pageRequest) {
      // The records are as good as before, and the page comes when the user scrolls on.
      this.collection.dataFetched = true;
      return false;
    }
    this.context.resetLoadFlag({ resetCollection: false });
    return true;
  }

  setOfflineEnabled(isEnabled: boolean): void {
    this.collection.offlineReadDisabled = !isEnabled;
  }

  // Pages

  /** How many records the list holds at most. */
  getMaxPageSize(): number {
    const { fetchLimit, maxQueryResult } = app.config;
    const limit = this.isInfiniteScrollEnabled ? fetchLimit.maxInfinitePageSize : fetchLimit.maxPageSize;
    return Math.max(maxQueryResult, limit);
  }

  /** Whether records before the first one have made way. */
  needShowMoreTopButton(): boolean {
    const { dataFetched, next_offset, offset } = this.collection;
    return Boolean(dataFetched) && Math.max(Number(next_offset), Number(offset)) > this.getMaxPageSize();
  }

  needShowMoreBottomBtn(): boolean {
    return Boolean(this.collection.dataFetched) && hasMoreRecords(this.collection.next_offset);
  }

  paginateBottom(): void {
    if (!this.isPaginationEnabled) return;
    const options = { ...this._applyCurrentStateParams(), add: true, message: null };
    this.#pageRequest = this.collection.paginate(options);
  }

  /** Goes back to records that have made way: they replace those of the list. */
  paginateTop(): void {
    if (!this.isPaginationEnabled) return;
    const { length, offset } = this.collection;
    const start = Number(offset) - length - app.config.maxQueryResult;
    this.#pageRequest = this.collection.fetch({
      ...this._applyCurrentStateParams(),
      offset: Math.max(0, start),
      limit: this.getMaxPageSize(),
      message: null,
      [EARLIER_PAGE]: true,
    });
  }

  /** Loads the next page before the user has come to the end of this one. */
  onScrollerScroll(): void {
    const { position = 0, maxPosition = 0, visibleHeight = 0 } = this.scroll ?? {};
    const isNearEnd = visibleHeight > 0 && maxPosition - position < visibleHeight / 2;
    if (isNearEnd && !this.#hasFailed && this.#canLoadMore() && this.needShowMoreBottomBtn()) {
      this.paginateBottom();
    }
  }

  /** The user has come to the first record. */
  protected onReachTop(): void {
    if (this.#canLoadMore() && this.needShowMoreTopButton()) this.paginateTop();
  }

  /** Whether a page may load without the user asking for it. */
  #canLoadMore(): boolean {
    return !this.disposed && this.isInfiniteScrollEnabled && !this.collection.getFetchRequest();
  }

  /** Brings the list down to its size and shows whether there is more to load. */
  _updatePaginationElements(): void {
    const surplus = this.collection.slice(0, Math.max(0, this.collection.length - this.getMaxPageSize()));
    const last = surplus.length ? this.$('[data-id]').get().at(-1) : undefined;
    const update = () => {
      // As an answer does it, and not as a user who ends a link.
      this.collection.remove(surplus, { method: 'read' });
      this.findPart('.show-more-top-btn').toggleClass('hide', !this.needShowMoreTopButton());
      this.findPart('.show-more-bottom-btn').toggleClass('hide', !this.needShowMoreBottomBtn());
    };
    keepInPlace(this, () => last, update);
  }

  // What happens to the records

  override bindCollectionEvents(): void {
    super.bindCollectionEvents();
    const { collection } = this;
    this.listenTo(collection, 'data:sync:start', this.onDataSyncStart);
    this.listenTo(collection, 'data:sync:error', this.onDataSyncError);
    this.listenTo(collection, 'data:sync:complete', this.onDataSyncComplete);
    this.listenTo(collection, 'reset', this.onReset);
    this.listenTo(collection, 'add', this.onItemAdded);
    this.listenTo(collection, 'remove', this.onItemRemoved);
  }

  abstract onItemAdded(record: TarvoBean, collection?: BeanCollection, options?: SetOptions): void;
  abstract onItemRemoved(record: TarvoBean): void;

  onReset(_collection: BeanCollection, options: SetOptions = {}): void {
    const id = this.$('[data-id]').first().attr('data-id') ?? '';
    const findItem = () => this.$(`[data-id="${CSS.escape(id)}"]`).get(0);
    if (options[EARLIER_PAGE]) keepInPlace(this, findItem, () => this.render());
    else this.render();
    // Other records are read from the first one on.
    if (this.status.isOutdated) this.scroll?.scrollTo(0, 0);
  }

  onDataSyncStart(method: string): void {
    if (method !== 'read') return;
    this.#hasFailed = false;
    this.findPart('.show-more-btn').attr('aria-busy', 'true');
    this.status.startLoading();
  }

  override onDataSyncSuccess(target: unknown, answer: unknown, options: SyncOptions = {}): void {
    super.onDataSyncSuccess(target, answer, options);
    this.#hasNewRecords = target === this.collection;
    if (this.#hasNewRecords) this.status.noteAnswer();
    const isKeptOnDevice = app.offlineEnabled && app.offline?.isModuleOfflineEnabled(this.module ?? '');
    const isFromServer = !isKeptOnDevice || (options.params?.skipOfflineRead && options.endpoint);
    if (isFromServer) this.setNoRecLabelVisible(!this.collection.length);
    if (this.isPaginationEnabled) this._updatePaginationElements();
  }

  onDataSyncError(method: string, _options: SyncOptions, error: HttpError): void {
    if (method !== 'read') return;
    this.#hasFailed = true;
    if (error.status === 403) this.$el.html(app.template.render('list-not-authorized', error));
    else this.status.showNotice('list-error');
  }

  /** Also ends a load that was given up or has failed: the records from before still stand. */
  onDataSyncComplete(): void {
    this.collection.dataFetched ||= this.collection.length > 0;
    this.findPart('.show-more-btn').removeAttr('aria-busy');
    this.status.endLoading();
    if (this.#hasNewRecords) this.onScrollerScroll();
    this.#hasNewRecords = false;
  }

  /** What stands around the items, found without a look at these: there can be hundreds. */
  findPart(selector: string): JQuery {
    return this.$el.children('.listing').children(selector);
  }

  /** Says that there are no records, or no longer says so. */
  setNoRecLabelVisible(isVisible: boolean): void {
    this.status.showNotice(isVisible ? 'no-records-found' : undefined);
  }
}
