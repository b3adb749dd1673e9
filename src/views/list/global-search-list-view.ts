import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { RECENTLY_VIEWED } from '../filters/ready-filters';
import { type FilteredListOptions, FilteredListView } from './filtered-list-view';
import type { InnerListView } from './inner-list-view';
import { getSearchEnabledModules } from './search-modules';

/**
 * Searches the records of all modules. Before the user types a text, it shows the recently viewed records, which are a
 * separate list. The screen always works with the visible list.
 */
export class GlobalSearchListView extends FilteredListView {
  override _stringType = 'global-search';
  override isTagsFilterEnabled = true;
  #activeList?: InnerListView;
  #recents?: Context;

  override initialize(options: FilteredListOptions): void {
    super.initialize(options);
    // Only used without a search text. With a text, the best matches come first.
    this.collection.orderBy = { field: 'date_modified', direction: 'desc' };
  }

  /** The modules to search. */
  getSearchEnabledModules(): string[] {
    return getSearchEnabledModules();
  }

  /** The server chooses the fields for records of several modules. */
  override getDataView(): null {
    return null;
  }

  override isFiltersAvailable(): boolean {
    return true;
  }

  override isMultiSelectModeAvailable(): boolean {
    return false;
  }

  // Two lists in one place

  /** The search results have the screen's own context. */
  override getListViewDef(options: FilteredListOptions): ViewDefinition[] {
    const list = { ...super.getListViewDef(options), itemsConfig: { isModuleVisible: true } };
    const found = { ...list, viewId: 'searchList' };
    if (!app.supportedFeatures.recents) return [found];
    this.#recents ??= new RecentsContext({ module: 'Recents' }).prepare();
    return [{ ...list, viewId: 'recentsList', module: 'Recents', context: this.#recents }, found];
  }

  override getCurrentList(): InnerListView | undefined {
    return this.#activeList ?? this.getListViews()[0];
  }

  /** Shows the search results or the recently viewed records. */
  toggleSearchList(showSearch: boolean): void {
    const target = this.getViewById(showSearch ? 'searchList' : 'recentsList');
    const lists = this.getListViews();
    const list = lists.find((each) => each === target) ?? lists.at(-1);
    if (!list || list === this.#activeList) return;
    this.#activeList?.abortActiveRequests();
    for (const each of lists) each.getViewContainer().toggleClass('hide', each !== list);
    this.setActiveView(list);
  }

  setActiveView(list: InnerListView): void {
    this.#activeList = list;
    const { context, collection } = list;
    Object.assign(this, { context, collection });
    if (this.layout) Object.assign(this.layout, { context, collection });
  }

  /** True if the conditions need a search, false if they match the recently viewed records. */
  get #isSearchNeeded(): boolean {
    const hasText = Boolean(this.searchBox?.getPreparedState().searchQuery);
    const hasTags = Boolean(this.tagPanel?.getSelectedTags().length);
    return hasText || hasTags || this.filterBar?.getActiveFilter()?.id !== RECENTLY_VIEWED;
  }

  /** The conditions also determine which list is visible. */
  override updateListViewState(): void {
    this.toggleSearchList(this.#isSearchNeeded);
    // This reads the metadata of all modules, so only do it for a search.
    if (this.context !== this.#recents) this.context.set({ module_list: this.getSearchEnabledModules() });
    super.updateListViewState();
    const list = this.getCurrentList();
    const { searchQuery: q = '', ...state } = list?.getCurrentState() ?? {};
    list?.setCurrentState({ ...state, q });
  }

  // Life on the screen

  override onAfterShow(): void {
    super.onAfterShow();
    this.toggleSearchList(this.#isSearchNeeded);
  }

  protected override _dispose(): void {
    // Switch back to the screen's original context, so that it is disposed with the screen.
    this.toggleSearchList(true);
    super._dispose();
    this.#recents?.clear();
  }
}

/** The recently viewed records change whenever the user opens a record, except when they open it from this list. */
class RecentsContext extends Context {
  override isDataFetched(): boolean {
    const former = app.navigation.history.getPrevStep({ includeSkipped: true });
    return super.isDataFetched() && former?.screenOptions?.root === 'Search';
  }
}
