import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import type { FiltersOptions } from '../filters/filters-options';
import { type InnerListOptions, InnerListView } from './inner-list-view';
import type { ListLoadOptions } from './list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    list: typeof FilteredListView;
  }
}

/** What the opener of a list can decide, for the screen and for the views it consists of. */
export interface FilteredListOptions
  extends ContainerViewOptions,
    Omit<FiltersOptions, 'initOptions'>,
    Omit<InnerListOptions, 'initOptions'> {
  isSearchEnabled?: boolean;
  isTagsFilterEnabled?: boolean;
  /** False shows the order of the records alone. */
  isFilterSelectorEnabled?: boolean;
  /** Fields to show, where the module's metadata isn't to decide. */
  listMeta?: InnerListOptions['meta'];
}

/** The list of a module's records with search box, tags, filter and order above it. */
export class FilteredListView extends ContainerView {
  declare options: FilteredListOptions;
  declare collection: BeanCollection;
  override _stringType = 'filtered-list';
  override className = 'view__filtered-list';
  isSearchEnabled = true;
  isFilterEnabled = true;
  isTagsFilterEnabled = false;
  isMultiSelectAvailable = true;

  // What the screen consists of. The options decide, before anything else is there.

  isSearchAvailable(_options: FilteredListOptions): boolean {
    return this.isSearchEnabled;
  }

  isFiltersAvailable(_options: FilteredListOptions): boolean {
    return this.isFilterEnabled;
  }

  isTagsFilterAvailable(_options: FilteredListOptions): boolean {
    return this.isTagsFilterEnabled;
  }

  isMultiSelectModeAvailable(_options: FilteredListOptions): boolean {
    return this.isMultiSelectAvailable;
  }

  getListViewClass(_options: FilteredListOptions): typeof InnerListView {
    return InnerListView;
  }

  /** Describes the list itself; an array, when the screen has several. */
  getListViewDef(_options: FilteredListOptions): ViewDefinition | ViewDefinition[] {
    return {};
  }

  /** The list that is on show. */
  getCurrentList(): InnerListView | undefined {
    return this.getListViews()[0];
  }

  getListViews(): InnerListView[] {
    return this.getViews().filter((view) => view instanceof InnerListView);
  }

  // Loading

  override loadData(_options: ListLoadOptions = {}): Promise<void> {
    return Promise.resolve();
  }

  /** Loads the list from its first page, as search box, tags, filter and order want it now. */
  reloadData(_extra?: ListLoadOptions): Promise<void> {
    return Promise.resolve();
  }

  search(): Promise<void> {
    return this.reloadData();
  }

  updateListViewState(): void {}

  // Several records at once

  toggleMultiSelect(_isOn: boolean, _record?: TarvoBean): void {}

  disableMultiSelectMode(): void {
    this.toggleMultiSelect(false);
  }

  /** Shows or hides the bar with filter and order. */
  toggleFiltersView(_isShown: boolean): void {}
}
