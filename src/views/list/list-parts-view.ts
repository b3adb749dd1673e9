/*
 * Turns the options of a list screen into definitions of the views it consists of: optional bars
 * first, then one or more lists. `initialize` settles four flags from the options, with the class
 * fields as defaults, and `getViewDefs` builds the definitions from these flags. The list's
 * definition carries a callback that reaches back to the filter bar, so the active filter has its
 * position before the opener's own callback sees the load options. The getters at the end find the
 * created views by class, and find nothing for a part that was switched off.
 */
import { pick } from 'lodash-es';
import type { HeaderConfig } from '../../app/screens/header-config';
import { app } from '../../framework/app';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { setCurrentLocation } from '../filters/current-location';
import type { FiltersOptions } from '../filters/filters-options';
import { FiltersView } from '../filters/filters-view';
import { SearchBoxView } from '../filters/search-box-view';
import { TagPanelView } from '../filters/tag-panel-view';
import { type InnerListOptions, InnerListView } from './inner-list-view';
import { MultiSelectContainerView } from './multi-select-container-view';
import { MultiSelectPanelView } from './multi-select-panel-view';

/** What the opener of a list can decide, for the screen and for the views it consists of. */
export interface FilteredListOptions extends ContainerViewOptions, FiltersOptions, InnerListOptions {
  isSearchEnabled?: boolean;
  isTagsFilterEnabled?: boolean;
  /** False shows the order of the records alone. */
  isFilterSelectorEnabled?: boolean;
  initOptions?: FiltersOptions['initOptions'];
}

/** Options of the screen that are meant for the bar with filter and order. */
const BAR_OPTIONS = [
  'subType',
  'initOptions',
  'isSortEnabled',
  'isConfigurableListEnabled',
  'sortingConfig',
  'sortingMetaRef',
  'defaultSortingField',
  'lastStateStoreKey',
  'listViewMetaRef',
] as const;

/** Options of the screen that are meant for the list. */
const LIST_OPTIONS = [
  'collection',
  'korvelLogicEnabled',
  'listMeta',
  'onItemClick',
  'contextMenuDisabled',
  'defaultFieldsLayout',
  'itemsConfig',
  'onPullDownToRefresh',
  'navigationName',
  'contextMenuActions',
  'listViewMetaRef',
  'initOptions',
] as const;

/**
 * The two lists are independent: `TxLog` gets neither search nor filters, `Dashboards` only loses
 * the search box, and `Activities` only loses the filter bar.
 */
const WITHOUT_SEARCH = ['Dashboards', 'TxLog'];
const WITHOUT_FILTERS = ['Activities', 'Teams', 'TxLog'];

/** Knows which views a list's screen consists of. */
export abstract class ListPartsView extends MultiSelectContainerView {
  /**
   * With `declare`, no field is created here, so options that a base class has already stored
   * aren't reset to undefined.
   */
  declare options: FilteredListOptions;
  isSearchEnabled = true;
  isFilterEnabled = true;
  isTagsFilterEnabled = false;
  isMultiSelectAvailable = true;
  listItemDataProvider?: string;
  listItemTpl?: string;

  override initialize(options: FilteredListOptions): void {
    // The fields change their role here: until now they held defaults, afterwards they hold the
    // decisions for this screen. `getViewDefs` reads them, so they are set before the base class
    // goes on.
    this.isSearchEnabled = this.isSearchAvailable(options);
    this.isFilterEnabled = this.isFiltersAvailable(options);
    this.isTagsFilterEnabled = this.isTagsFilterAvailable(options);
    this.isMultiSelectAvailable = this.isMultiSelectModeAvailable(options);
    super.initialize(options);
  }

  // What the screen consists of: decided by the options, before anything else is there

  isSearchAvailable(options: FilteredListOptions): boolean {
    // The default only applies if the option is undefined. An explicit false wins over the field.
    const { isSearchEnabled = this.isSearchEnabled, subType, module = '' } = options;
    return isSearchEnabled && !WITHOUT_SEARCH.includes(module) && subType !== 'relationships';
  }

  isFiltersAvailable(options: FilteredListOptions): boolean {
    const { isFilterEnabled = this.isFilterEnabled, module = '' } = options;
    // A function has the last word: the excluded modules and the check for list metadata are
    // skipped.
    if (typeof isFilterEnabled === 'function') return isFilterEnabled();
    const isExcluded = [...WITHOUT_FILTERS, ...app.config.modules.readonlyModules].includes(module);
    return isFilterEnabled && !isExcluded && Boolean(app.metadata.getView(module, 'list'));
  }

  isTagsFilterAvailable({ isTagsFilterEnabled }: FilteredListOptions): boolean {
    return isTagsFilterEnabled ?? this.isTagsFilterEnabled;
  }

  /** There must be something that can be done with the selected records. */
  isMultiSelectModeAvailable({ isMultiSelectAvailable }: FilteredListOptions): boolean {
    return (isMultiSelectAvailable ?? this.isMultiSelectAvailable) && Boolean(app.multiSelectActions);
  }

  override getViewDefs(options: FilteredListOptions): ViewDefinition[] {
    const { def, module, subType, initOptions, isFilterSelectorEnabled } = options;
    // The screen's `isFilterEnabled` decides whether the bar exists at all. Inside the bar, the
    // option of the same name gets the value of `isFilterSelectorEnabled`, so false there still
    // leaves the bar with the order.
    const bar = { ...pick(options, BAR_OPTIONS), isFilterEnabled: isFilterSelectorEnabled };
    const definitions: [isEnabled: boolean, ViewDefinition][] = [
      [this.isMultiSelectAvailable, { viewId: 'multiSelectPanel', view: MultiSelectPanelView, initOptions }],
      [this.isSearchEnabled, { viewId: 'search', view: SearchBoxView, subType }],
      [this.isTagsFilterEnabled, { viewId: 'tags', view: TagPanelView, initOptions }],
      [this.isFilterEnabled, { viewId: 'filter', view: FiltersView, ...bar }],
    ];
    const above = definitions.filter(([isEnabled]) => isEnabled).map(([, definition]) => definition);
    // `flat` accepts a single definition as well as an array. `each` is spread last, so a
    // definition can replace the screen's `def` and `module` with its own.
    return [...above, ...[this.getListViewDef(options)].flat()].map((each) => ({ def, module, ...each }));
  }

  /** Describes the list, or several of them. */
  getListViewDef(options: FilteredListOptions): ViewDefinition | ViewDefinition[] {
    const { extendLoadOptions, listItemDataProvider, listItemTpl } = options;
    const definition: ViewDefinition & InnerListOptions = {
      viewId: 'list',
      view: this.getListViewClass(options),
      ...pick(options, LIST_OPTIONS),
      isMultiSelectAvailable: this.isMultiSelectAvailable,
      listItemDataProvider: listItemDataProvider ?? this.listItemDataProvider,
      listItemTpl: listItemTpl ?? this.listItemTpl,
      extendLoadOptions: async (loadOptions, list) => {
        // Writes into the conditions that the options already hold.
        await this.handleCurrentLocationFilters();
        // A callback that returns nothing may have changed `loadOptions` in place, so that object
        // is used then.
        return (await extendLoadOptions?.(loadOptions, list)) ?? loadOptions;
      },
    };
    return definition;
  }

  /** A filter that asks for records near the device waits for its position. */
  async handleCurrentLocationFilters(): Promise<void> {
    // Without a filter bar or an active filter, the load goes on without waiting for a position.
    const filter = this.filterBar?.getActiveFilter();
    if (filter) await setCurrentLocation(filter);
  }

  getListViewClass({ module }: FilteredListOptions): typeof InnerListView {
    // A class registered for the module has to extend `InnerListView`, otherwise `getListViews`
    // doesn't find its view.
    return app.componentRegistry.getViewClass({ baseType: 'inner-list', module }) ?? InnerListView;
  }

  override getDataView(): string | null {
    return 'list';
  }

  // Its parts

  get searchBox(): SearchBoxView | undefined {
    return this.getViews().find((view) => view instanceof SearchBoxView);
  }

  get filterBar(): FiltersView | undefined {
    return this.getViews().find((view) => view instanceof FiltersView);
  }

  get tagPanel(): TagPanelView | undefined {
    return this.getViews().find((view) => view instanceof TagPanelView);
  }

  getListViews(): InnerListView[] {
    return this.getViews().filter((view) => view instanceof InnerListView);
  }

  /** The list that is on show. */
  getCurrentList(): InnerListView | undefined {
    // With several lists, this is the first one. Undefined as long as no list has been created.
    return this.getListViews()[0];
  }

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    // Comes after the spread, so it replaces a `search` value that the caller passes in.
    return super.headerConfig({ ...config, search: this.isSearchEnabled });
  }
}
