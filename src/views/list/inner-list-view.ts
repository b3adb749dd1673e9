import { isUndefined, omitBy, pick, range } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { Initiator, NavigationTarget } from '../../app/screens/navigation-target';
import type { OfflineChange } from '../../app/screens/record-events';
import type { ScreenOptions } from '../../app/screens/screen-options';
import { isOnline } from '../../app/utils/connection';
import { untilIdle } from '../../app/utils/page';
import { forgetRecord, isModelSynchronized } from '../../app/utils/records';
import { buildRoute, type RouteWishes } from '../../app/utils/routes';
import { toggleMark } from '../../fields/favorite/toggle-mark';
import type { HttpError } from '../../framework/api/http-error';
import type { RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldDefinition, Relationship, ViewField } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { ContextMeta } from '../../framework/records/context-meta';
import type { Attributes, SetOptions } from '../../framework/records/model';
import type { SyncOptions } from '../../framework/records/sync-options';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ContextMenuView, MenuOwner } from '../../ui/context-menu/context-menu-view';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { pullToRefreshScroller } from '../../ui/scrolling/pull-to-refresh-scroller';
import { SyncView } from '../../ui/sync-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { getLinkFields } from '../../ui/view-field-lists';
import { isSearchModule } from '../filters/ready-filters';
import type { ListParams } from './configurable-list-fields';
import { CurrentRecord } from './current-record';
import { checkWidth, deferItems } from './defer-items';
import { deleteItem } from './item-actions';
import { CellWriter } from './item-data/cell-writer';
import { listItemDataProviderRegistry } from './item-data/list-item-data-provider';
import { ListItems } from './list-items';
import type { LayoutField, ListPanel } from './list-layout';
import { describeLink, getRouteLink } from './list-link';
import { ListLoads } from './list-loads';
import { isUnloading, ListPages } from './list-pages';
import { applyState, hasConditions, type ListLoadOptions, type ListState } from './list-state';
import { MultiSelectMode } from './multi-select-mode';
import { followRelatedName } from './related-names';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The user has changed which fields the list items show. */
    'app:list:fields:changed': [];
  }
}

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'inner-list': typeof InnerListView;
  }
}

/** Settings that the creator of a list can override. Missing ones keep the class's defaults. */
const SETTINGS = [
  'listItemDataProvider',
  'listItemTpl',
  'noRecordsTemplate',
  'labelNoRecords',
  'isConfigurableListEnabled',
  'isMultiSelectAvailable',
  'isPaginationEnabled',
  'contextMenuDisabled',
] as const;

export interface InnerListOptions
  extends TarvoViewOptions,
    Partial<Pick<InnerListView, (typeof SETTINGS)[number]>> {
  isInfiniteScrollEnabled?: boolean;
  /** Changes the options of a load. May be asynchronous. */
  extendLoadOptions?: (options: ListLoadOptions, list: InnerListView) => Promise<ListLoadOptions>;
  /** Like `extendLoadOptions`, but synchronous, and used for further pages as well. */
  getListStateParams?: (options: ListLoadOptions) => ListLoadOptions;
  /** The user's choices outside the list that determine its records. */
  getChoice?: () => object;
  initOptions?: TarvoViewOptions['initOptions'] & Pick<InnerListOptions, 'getListStateParams'>;

  /** Values that override the data of every item. */
  itemsConfig?: Record<string, unknown>;
  listViewId?: string;
  /** The list view in the module's metadata that defines the fields of the items. */
  listViewMetaRef?: string;
  /** Field names by panel and row, used until the user arranges the items. */
  defaultFieldsLayout?: Record<string, string[][]>;

  contextMenuOnSwipeDisabled?: boolean;
  /** The place whose record actions the items offer. */
  contextMenuType?: string;
  /** Replaces all other actions of the items. */
  contextMenuActions?: RecordAction[];
  /** Replaces opening the record. */
  onItemClick?: (record: TarvoBean | undefined, event: JQuery.TriggeredEvent) => unknown;
  buildRecordRoute?: (target: RouteTarget) => string;
  /** The list is shown next to the open record. */
  isRootScreen?: boolean;
}

interface RouteTarget {
  model: TarvoBean;
  hash: RouteWishes;
}

/** The scrolling list of records on which all lists of the app are built. */
export class InnerListView extends SyncView implements MenuOwner {
  /** Providers that turn records into item data, by name. */
  static readonly listItemDataProviders = listItemDataProviderRegistry.storage;

  declare options: InnerListOptions;
  declare collection: BeanCollection;
  override _stringType = 'list';
  override className = 'view__list';
  override navigationName?: Initiator = NavigationInitiator.LIST;
  ptrContainerClass = 'view__list-ptr-container';
  isPtrEnabled = true;

  // Loading
  isPaginationEnabled = true;
  /** The next page loads as soon as the user scrolls near the end. */
  isInfiniteScrollEnabled = true;
  _currentState: ListState = {};
  /** Name of the selected filter, if it hides records. */
  filterName?: string;

  // Texts
  labelNoRecords = '';
  labelShowMoreTop = '';
  labelShowMoreBottom = '';
  /** Placeholders shown while the first records load. */
  readonly skeletonRows = range(8);

  // Items
  listItemDataProvider = 'list-item';
  listItemTpl = 'list-item';
  noRecordsTemplate = 'list-no-records';
  itemsConfig: Record<string, unknown> = {};
  listViewId = '';
  /** For lists whose items the user can't arrange. */
  listParams?: ListParams;
  /** The user can arrange the fields of the items. */
  isConfigurableListEnabled = true;
  /** Overridden by the list of what is near a record. Its records are for the map. */
  isMapsList = false;
  hasConfiguredFields = false;
  panels: ListPanel[] = [];
  panelsFields: LayoutField[] = [];
  /** The field that the list is sorted by, if the items don't already show it. */
  sortBy: ViewField | null = null;
  /** A field of the relationship between the listed records and their parent. */
  relationshipField?: ViewField;
  modContextData: Record<string, ContextMeta | undefined> = {};
  cells = new CellWriter(this);

  // Actions
  isMultiSelectAvailable = false;
  contextMenuDisabled = false;
  contextMenu?: ContextMenuView;
  contextMenuType?: string;
  contextMenuActions?: RecordAction[];
  /** Swiping an item aside opens its menu. */
  isListItemSwippable = true;

  // Related records
  relationship: Relationship | null = null;
  relateFields: FieldDefinition[] = [];
  /** The user can unlink records without deleting them. */
  unlinkVisible = false;

  readonly loads = new ListLoads(this, () => this.#onLoadEnd());
  readonly #items = new ListItems(this);
  readonly #pages = new ListPages(this);
  readonly #multiSelect = new MultiSelectMode(this);
  #currentRecord?: CurrentRecord;
  #reloads = 0;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      // The creator of the list may have overridden these methods.
      'click .show-more-top-btn': () => this.paginateTop({ byUser: true }),
      'click .show-more-bottom-btn': () => this.paginateBottom({ byUser: true }),
      'click .list-error__retry': this.#retry,
      'click .list-item': this.onItemElementClick,
      'click .grip': this.onGripClick,
      'click .menu-container': (event: JQuery.ClickEvent) => event.stopPropagation(),
      'click .list-item__multi-select': this.onMultiSelectClick,
      'longTap .list-item': this.onItemLongTap,
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'network:changed': () => this.loads.followConnection(),
      'app:list:fields:changed': () => this.onFieldsChanged(),
    };
  }

  override initialize(options: InnerListOptions): void {
    Object.assign(this, omitBy(pick(options, SETTINGS), isUndefined));
    this.isInfiniteScrollEnabled =
      app.config.infiniteScrollEnabled && (options.isInfiniteScrollEnabled ?? this.isInfiniteScrollEnabled);
    // The layout of the items determines which fields to load.
    this.setPanels(options);
    this.hasConfiguredFields = this.panels.length > 0;
    this.modContextData = app.contextMetaManager.getContextMeta('list');
    super.initialize(options);
    const { orderBy, listItemTpl } = this.meta ?? {};
    // The template may belong to an extension that this phone doesn't have.
    if (!options.listItemTpl && app.template.has(String(listItemTpl))) this.setListItemTpl(listItemTpl);
    // Use the server's default order until the user selects another. It refuses one by a hidden field.
    const isOpen = orderBy && app.acl.hasAccess('read', this.module ?? '', { field: orderBy.field });
    this.setCurrentState(isOpen ? { order_by: `${orderBy.field}:${orderBy.direction}` } : {});
    this.labelNoRecords ||= app.lang.get('LBL_MOBILE_NO_RECORDS', this.module);
    this.labelShowMoreTop = app.lang.get('LBL_SHOW_MORE');
    this.labelShowMoreBottom = this.labelShowMoreTop;
    this.itemsConfig = { ...this.itemsConfig, ...options.itemsConfig };
    this.listViewId = options.listViewId ?? `listing-${this.module}`;
    this.isListItemSwippable = !options.contextMenuOnSwipeDisabled || isSearchModule(this.module ?? '');
    this.contextMenuType = options.contextMenuType;
    this.contextMenuActions = options.contextMenuActions;
    [this.relationshipField] = getLinkFields(this);
    Object.assign(this, describeLink(this.context));
    this.bindCollectionEvents();
    // A hidden list keeps its records, and a dashlet can't load them again without a connection.
    this.listenTo(app.events, 'offline:data:updated', this.#followStoredRecord);
    this.listenTo(app.events, 'data:sync:error', (_method, target, _options, { isGone }) => {
      // Another user has deleted the record, which an action in this list has revealed.
      const isOwn = this.getAllSyncableCollections().some(({ models }) =>
        models.some((each) => each === target),
      );
      if (isGone && isOwn && target instanceof TarvoBean) forgetRecord(target);
    });
    this.#currentRecord = new CurrentRecord(this);
    if (!this.contextMenuDisabled) this.#createContextMenu();
    if (this.isPtrEnabled) {
      pullToRefreshScroller({ view: this, loadTopHandler: () => this.#pages.loadBack() });
    }
  }

  #createContextMenu(): void {
    const name = app.componentRegistry.getViewClass('context-menu');
    if (name) this.contextMenu = app.view.createView({ name, parentView: this, context: this.context });
  }

  // What to load

  getCurrentState(): ListState {
    return this._currentState;
  }

  /** Identifies which records the list shows: search, filter, order, and choices made outside the list. */
  getQuestion(): object {
    return { ...this.getCurrentState(), chosenAround: this.options.getChoice?.() };
  }

  setCurrentState(state: ListState): void {
    this._currentState = state;
  }

  /** The text in the search box. */
  get searchText(): string | undefined {
    return this._currentState.searchQuery || this._currentState.q;
  }

  /** Offline, the list only has the records on the device, and others may be missing. */
  get mayMissRecords(): boolean {
    return !isOnline();
  }

  get emptyIcon(): string {
    return this.searchText ? 'search' : 'folder-open';
  }

  get emptyTitle(): string {
    return this.mayMissRecords ? app.lang.get('LBL_MOBILE_NOTHING_ON_DEVICE') : this.labelNoRecords;
  }

  /** Tells the user what to do about an empty list. */
  get emptyHint(): string {
    if (this.mayMissRecords) return 'ERR_MOBILE_INTERNET_UNAVAILABLE';
    if (this.searchText) return 'LBL_MOBILE_NOTHING_FOUND_HINT';
    // A filter or tags hide records.
    const isNarrowed = hasConditions(this._currentState);
    return isNarrowed ? 'LBL_MOBILE_NOTHING_FITS_HINT' : 'LBL_MOBILE_NO_RECORDS_HINT';
  }

  /** Adds the list's current settings to the options of a load. */
  _applyCurrentStateParams(options: ListLoadOptions = {}): ListLoadOptions {
    const collectionFields = this.displayFields.filter((field) => field.isCollection).map(({ name }) => name);
    const wanted = applyState(this._currentState, options, this.module ?? '');
    const settings = { ...wanted, apiOptions: { ...wanted.apiOptions, collectionFields } };
    const { getListStateParams } = this.options.initOptions ?? this.options;
    return getListStateParams?.(settings) ?? settings;
  }

  async applyLoadOptions(options: ListLoadOptions): Promise<ListLoadOptions> {
    const settings = this._applyCurrentStateParams(options);
    return (await this.options.extendLoadOptions?.(settings, this)) ?? settings;
  }

  /** Loads the first page. Never rejects: the list itself shows the error. */
  override async loadData(options: ListLoadOptions = {}): Promise<void> {
    if (options.forceFetch) this.#reloads += 1;
    const reload = this.#reloads;
    const settings = await this.loads.prepare(this.applyLoadOptions(options));
    // The user may have started another load meanwhile.
    if (this.disposed || reload !== this.#reloads) return;
    const limit = options.forceFetch ? undefined : this.loads.getLengthToKeep();
    const forceFetch = options.forceFetch || this.loads.isDue;
    // Say why loading failed, however often that happens, if the user asked for it or no records are left.
    const forceAlert = options.byPtr || options.byUser || !this.collection.length || this.loads.isOutdated;
    const keepsRecords = !this.loads.isOutdated;
    await super
      .loadData({ ...(limit && { limit }), ...settings, forceFetch, forceAlert, keepsRecords, message: null })
      .catch((error: HttpError) => this.#onLoadFailed(error));
    // The header stays open until the server has answered.
    if (options.byPtr) await this.loads.untilDone();
  }

  #retry(): void {
    app.alert.dismissAll('error');
    this.loadData({ forceFetch: true });
  }

  /** If the records on show belong to an earlier search or filter, an error notice replaces them. */
  #onLoadFailed({ isForbidden }: HttpError): void {
    if (this.disposed || isForbidden || !this.collection.length || !this.loads.isOutdated) return;
    this.collection.reset();
  }

  /** Returns true if the list has nothing to show until it loads again. */
  override abortActiveRequests(): boolean {
    return this.loads.giveUp();
  }

  setOfflineEnabled(isEnabled: boolean): void {
    this.collection.offlineReadDisabled = !isEnabled;
  }

  // Pages

  /** Maximum number of records in the list. */
  getMaxPageSize(): number {
    const { fetchLimit, maxQueryResult } = app.config;
    const limit = this.isInfiniteScrollEnabled ? fetchLimit.maxInfinitePageSize : fetchLimit.maxPageSize;
    return Math.max(maxQueryResult, limit);
  }

  /** True if records were removed from the top of the list. */
  needShowMoreTopButton(): boolean {
    const { length, next_offset, offset } = this.collection;
    return length > 0 && Math.max(Number(next_offset), Number(offset)) > this.getMaxPageSize();
  }

  needShowMoreBottomBtn(): boolean {
    return this.collection.length > 0 && (this.collection.hasMoreRecords() || this.loads.isPartial);
  }

  paginateBottom({ byUser = false } = {}): void {
    if (!this.isPaginationEnabled) return;
    if (this.loads.isRestMissing) this.loads.loadRest();
    else this.#pages.loadNext(byUser);
  }

  paginateTop({ byUser = false } = {}): void {
    if (this.isPaginationEnabled) this.#pages.loadPrevious(byUser);
  }

  onScrollerScroll(): void {
    this.#pages.loadAhead();
  }

  // Changes of the records

  bindCollectionEvents(): void {
    const { collection } = this;
    this.listenTo(collection, 'data:sync:start', this.onDataSyncStart);
    this.listenTo(collection, 'sync', this.onDataSyncSuccess);
    this.listenTo(collection, 'data:sync:error', this.onDataSyncError);
    this.listenTo(collection, 'data:sync:complete', this.onDataSyncComplete);
    this.listenTo(collection, 'reset', this.onReset);
    this.listenTo(collection, 'add', this.onItemAdded);
    this.listenTo(collection, 'change', this.onItemChanged);
    this.listenTo(collection, 'remove', this.onItemRemoved);
  }

  onReset(_collection: BeanCollection, options: SetOptions = {}): void {
    this.#multiSelect.dropMissing(options);
    this.#items.keepFocus(() => this.#pages.replaceItems(options, () => this.render()));
    // Scroll to the top when the list shows different records.
    if (this.loads.isOutdated) this.scroll?.scrollTo(0, 0);
  }

  onDataSyncStart(_method: string, options: SyncOptions): void {
    if (this.collection.isLoadingWith(options)) this.loads.start(options);
  }

  /** The collection also fires this event for single records. */
  onDataSyncSuccess(target: unknown, _answer: unknown, options: SyncOptions = {}): void {
    if (target instanceof TarvoBean) this.publishSyncData(target.toJSON(), undefined, options);
    if (target === this.collection) {
      this.loads.noteAnswer();
      this.#currentRecord?.follow();
    }
    if (this.isPaginationEnabled) this.#pages.update();
    // The user may have opened the menu before the server has confirmed the device's records, or answered for another one.
    if (target === this.collection && !options.isReadAgain) this.hideContextMenu();
  }

  onDataSyncError(_method: string, options: SyncOptions, error: HttpError): void {
    if (!this.loads.noteFailure(options)) return;
    if (error.isForbidden) this.#showRefusal();
  }

  #showRefusal(): void {
    // The notice replaces the alert.
    takeFailureText();
    this.$el.html(app.template.render('list-not-authorized', this));
  }

  onDataSyncComplete(_method: string, options: SyncOptions, request?: RequestHandle): void {
    this.loads.complete(options, request);
  }

  async #onLoadEnd(): Promise<void> {
    if (this.isPaginationEnabled) this.#pages.goOn();
    await untilIdle();
    if (this.el.clientWidth) deferItems(this.el);
  }

  /** Finds an element outside the items. Doesn't search the items, because there can be hundreds. */
  findPart(selector: string): JQuery {
    return this.$el.children('.listing').children(selector);
  }

  /** Shows or hides the notice that there are no records. */
  setNoRecLabelVisible(isVisible: boolean): void {
    this.loads.setEmptyKnown(isVisible);
  }

  // Changes in other views

  getAllSyncableCollections(): BeanCollection[] {
    return [this.collection];
  }

  override receiveSyncData(data: Attributes, error?: HttpError, options?: SyncOptions): void {
    if (!data.id) return;
    for (const collection of this.getAllSyncableCollections()) {
      this.processCollection(collection, data, error, options);
      if (!error) followRelatedName(collection.models, data);
    }
  }

  /** Updates a record in the list. Removes it if it was deleted or the user may no longer see it. */
  processCollection(
    collection: BeanCollection,
    data: Attributes,
    error?: HttpError,
    { method }: SyncOptions = {},
  ): void {
    const record = collection.get(data.id);
    if (!record) return;
    if (error ? error.isGone : method === 'delete') {
      collection.removeOutdated(record);
    } else if (!error && !isModelSynchronized(record, data)) {
      record.set(data);
      if (!app.acl.hasAccessToModel('list', record)) collection.removeOutdated(record);
    }
  }

  /**
   * The device has another version of a record, for example because the user has merged it with a colleague's or changed a line
   * item of a deal. Or the server has told that the record is gone, and not only its link or the right to see it.
   */
  #followStoredRecord({ action, id, isCollection, status, data }: OfflineChange): void {
    const isGone = action === 'delete' && status === 404 && !data?.link;
    if (isGone) this.receiveSyncData({ id }, undefined, { method: 'delete' });
    if (action !== 'update' || !id || isCollection) return;
    for (const collection of this.getAllSyncableCollections())
      collection
        .get(id)
        ?.fetch({ params: { skipServerSync: true }, backgroundSync: true, isReadAgain: true });
  }

  // Fields of the items

  override getDataView(): string {
    return 'list';
  }

  /** Applies the user's current layout to the items. */
  setPanels({ defaultFieldsLayout, listViewMetaRef, module = '' }: InnerListOptions): void {
    const layout = this.isConfigurableListEnabled
      ? app.listLayouts.getListConfigPopulated(module, defaultFieldsLayout, listViewMetaRef)
      : undefined;
    this.panels = layout?.panels ?? [];
    this.panelsFields = layout?.fields ?? [];
    this.cells = new CellWriter(this);
  }

  override getDisplayFields(): ViewField[] {
    if (this.hasConfiguredFields) return this.panelsFields;
    const count = app.listLayouts.getDefaultListFieldNumber(this.module ?? '', this.listParams);
    return super.getDisplayFields().slice(0, count);
  }

  /** Determines whether the items must show the field that the list is sorted by. */
  setSortByField(): void {
    const module = this.module ?? '';
    const [name] = this.getCurrentState().order_by?.split(':') ?? [];
    const shown = this.hasConfiguredFields
      ? this.panelsFields
      : this.modContextData[module]?.additionalListFields;
    const isShown = !name || shown?.some((field) => field.name === name);
    const column = isShown ? undefined : this.getFieldMeta(name, true);
    const definition = isShown ? undefined : (column ?? app.metadata.getField({ module, name }));
    const label = definition?.label || definition?.vname || name;
    this.sortBy = definition ? { name, type: column?.type, label: String(label) } : null;
  }

  onFieldsChanged(): void {
    this.trigger('multiselect:toggle', false);
    this.setPanels(this.options);
    this.displayFields = this.getDisplayFields();
    this.setSortByField();
    this.render();
  }

  // Items

  /** The template for a record's item. Lists with several kinds of items choose by record. */
  getListItemTpl(_record?: TarvoBean): string {
    return this.listItemTpl;
  }

  setListItemTpl(name?: string): void {
    if (name) this.listItemTpl = name;
  }

  getListItemDataProvider(_record?: TarvoBean): string {
    return this.listItemDataProvider;
  }

  /** Finds the record of an item by the id in its markup. */
  getModel(itemId: string): TarvoBean | undefined {
    return this.#items.getRecord(itemId);
  }

  /** Finds the element of a record, given the record or its id. The result may be empty. */
  getListItemEl(record: TarvoBean | string): JQuery {
    return this.#items.find(record);
  }

  onItemAdded(record: TarvoBean, _collection?: BeanCollection, { addTop }: SetOptions = {}): void {
    // The first item takes the place of a notice.
    if (!this.findPart('.items').get(0)?.firstElementChild) this.loads.draw();
    this.#items.add(record, Boolean(addTop));
    this.#multiSelect.markDrawn(record);
  }

  onItemRemoved(record: TarvoBean, _collection?: BeanCollection, options: SetOptions = {}): void {
    const el = this.getListItemEl(record).get(0);
    if (el && this.contextMenu?.isItemHasContextMenuOpened(el)) this.hideContextMenu();
    this.#items.remove(record);
    this.#multiSelect.drop([record], isUnloading(options));
    if (this.collection.length || this.collection.inSync) return;
    // The list isn't empty if only its first page has left it.
    if (this.collection.hasMoreRecords()) this.loadData({ forceFetch: true });
    else this.setNoRecLabelVisible(true);
  }

  onItemChanged(record: TarvoBean): void {
    this.#items.redraw(record);
    this.#multiSelect.markDrawn(record);
    this.#currentRecord?.mark();
  }

  // On the screen

  /** Lists have no one-time setup before rendering. */
  override onBeforeRender(): void {
    this.hideContextMenu();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#multiSelect.mark();
    this.#currentRecord?.mark();
    this.loads.draw();
    // Without the right, nothing has been drawn.
    if (!app.acl.hasAccessToModel(this.action, this.model)) this.#showRefusal();
  }

  override onAfterShow(): void {
    checkWidth(this.el);
    super.onAfterShow();
    this.contextMenu?.addTouchEvents();
    this.loads.resume();
  }

  override onDetachFromDom(): void {
    super.onDetachFromDom();
    this.loads.giveUp();
    deferItems(this.el);
  }

  override onHeaderClick(): void {
    this.scrollTo(0, 0, true);
  }

  scrollTo(x: number, y: number, isAnimated?: boolean): void {
    this.scroll?.scrollTo(x, y, isAnimated);
  }

  protected override _dispose(): void {
    this.#multiSelect.toggle();
    this.contextMenu?.dispose();
    super._dispose();
  }

  // Opening a record

  #getRecordOf({ currentTarget }: JQuery.TriggeredEvent): TarvoBean | undefined {
    return this.getModel(currentTarget.closest('[data-id]')?.getAttribute('data-id') ?? '');
  }

  onItemElementClick(event: JQuery.ClickEvent): unknown {
    if (event.isDefaultPrevented()) return undefined;
    // Screen readers and keyboards also reach the title below the button that selects the item.
    if (this.isSelecting) return this.onMultiSelectClick(event);
    this.hideContextMenu();
    this.trigger('list:item:clicked');
    return this.onItemClick(this.#getRecordOf(event), event);
  }

  onItemClick(record: TarvoBean | undefined, event: JQuery.TriggeredEvent): unknown {
    const { onItemClick } = this.options;
    if (onItemClick) return onItemClick(record, event);
    if (record && app.acl.hasAccessToModel('view', record)) {
      app.controller.navigate(this.getNavigationOptions(record));
    }
    return undefined;
  }

  getNavigationOptions(record: TarvoBean): NavigationTarget {
    const link = getRouteLink(this.context, record);
    const url = this._buildRecordRoute({ model: record, hash: { link, appendRoot: true } });
    return { url, initiator: this.navigationName };
  }

  _buildRecordRoute(target: RouteTarget): string {
    return this.options.buildRecordRoute?.(target) ?? buildRoute(target.model, { hash: target.hash });
  }

  // Record actions

  hideContextMenu(): void {
    this.contextMenu?.hide();
  }

  closeContextMenu(): void {
    this.hideContextMenu();
  }

  _renderActionButtons(): void {
    this.contextMenu?._refresh();
  }

  /** Hide disabled actions: there is no room for them. */
  isActionVisible({ isVisible, isEnabled }: RecordAction): boolean {
    return Boolean(isVisible && isEnabled);
  }

  onGripClick(event: JQuery.ClickEvent): false {
    event.stopImmediatePropagation();
    return this.contextMenu?.onGripClick(event, this.#getRecordOf(event)) ?? false;
  }

  async _deleteRecord(record: TarvoBean, isUnlink = false): Promise<void> {
    this.hideContextMenu();
    await deleteItem(record, isUnlink);
  }

  onToggleFieldValue(record: TarvoBean, mark: 'favorite' | 'follow'): void {
    // The menu returns the focus to the item, which is drawn again with the mark.
    this.hideContextMenu();
    toggleMark(record, mark);
  }

  // Several records at once

  /** True while a tap selects a record instead of opening it. */
  get isSelecting(): boolean {
    return this.#multiSelect.isOn;
  }

  onToggleMultiSelectMode(isOn: boolean, { collection }: { collection?: BeanCollection }): void {
    this.#multiSelect.toggle(isOn ? collection : undefined);
    this.#currentRecord?.mark();
  }

  /** The ids of selected records that the list has unloaded. They may have left it since. */
  getUnloadedSelection(): string[] {
    return this.#multiSelect.unloaded;
  }

  markMultiSelectedItems(): void {
    this.#multiSelect.mark();
  }

  selectAllVisible(): void {
    this.trigger('multiselect:add', this.collection);
  }

  onItemLongTap(event: JQuery.TriggeredEvent): void {
    const record = this.#getRecordOf(event);
    // The rows of a list that is loading have no records.
    if (!record || !this.isMultiSelectAvailable || this.isSelecting) return;
    event.preventDefault();
    this.trigger('multiselect:toggle', true, record);
    this.hideContextMenu();
  }

  /** A keyboard user presses the button of the first record instead of holding its item. */
  onMultiSelectClick(event: JQuery.ClickEvent): false {
    if (!this.isSelecting) {
      this.onItemLongTap(event);
      return false;
    }
    const isSelected = this.#multiSelect.flip(this.$(event.currentTarget).closest('.list-item'));
    this.trigger(isSelected ? 'multiselect:add' : 'multiselect:remove', this.#getRecordOf(event));
    return false;
  }

  /** Ends selection mode, because the records are about to be replaced. */
  onBeforePtr(): void {
    this.trigger('multiselect:toggle', false);
  }

  // For extensions

  unbindCollectionEvents(): void {
    this.stopListening(this.collection);
  }

  getPanels(): ListPanel[] {
    return this.panels;
  }

  setListItemDataProvider(name?: string): void {
    if (name) this.listItemDataProvider = name;
  }

  selectCurrentRecord(screen: ScreenOptions): void {
    this.#currentRecord?.select(screen);
  }
}
