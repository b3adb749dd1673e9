import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { RECENTLY_VIEWED } from '../filters/ready-filters';
import { type FilteredListOptions, FilteredListView } from './filtered-list-view';
import type { InnerListView } from './inner-list-view';
import { getSearchEnabledModules } from './search-modules';

/**
 * Finds records of all modules. Before anything is typed it shows those that the user has seen lately, which are a
 * list of their own. The screen is always about the list that is on show.
 */
export class GlobalSearchListView extends FilteredListView {
  override _stringType = 'global-search';
  override isTagsFilterEnabled = true;
  #activeList?: InnerListView;
  #recents?: Context;

  override initialize(options: FilteredListOptions): void {
    super.initialize(options);
    this.context.set({ module_list: this.getSearchEnabledModules() });
    // Only as long as no text is typed: then the best hits come first.
    this.collection.orderBy = { field: 'date_modified', direction: 'desc' };
  }

  /** The modules that a search goes through. */
  getSearchEnabledModules(): string[] {
    return getSearchEnabledModules();
  }

  /** The server knows by itself what to say of records of several modules. */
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

  /** What is found stands in the screen's own context. */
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

  /** Shows what is found, or the records seen lately. */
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

  /** What the user asks for can only be found by a search. */
  get #isSearchNeeded(): boolean {
    const hasText = Boolean(this.searchBox?.getPreparedState().searchQuery);
    const hasTags = Boolean(this.tagPanel?.getSelectedTags().length);
    return hasText || hasTags || this.filterBar?.getActiveFilter()?.id !== RECENTLY_VIEWED;
  }

  /** What is asked for also decides which list is on show. */
  override updateListViewState(): void {
    this.toggleSearchList(this.#isSearchNeeded);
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
    // The screen ends with the context that it was made with.
    this.toggleSearchList(true);
    super._dispose();
    this.#recents?.clear();
  }
}

/** What the user has seen lately changes with every record, except those just opened from this list. */
class RecentsContext extends Context {
  override isDataFetched(): boolean {
    const former = app.navigation.history.getPrevStep({ includeSkipped: true });
    return super.isDataFetched() && former?.screenOptions?.root === 'Search';
  }
}
