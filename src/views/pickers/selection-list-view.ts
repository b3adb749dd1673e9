import type { EventHandler } from 'backbone';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { HeaderView } from '../../ui/header/header-view';
import type { TarvoView } from '../../ui/tarvo-view';
import type { InitialFilter } from '../filters/populate-filter';
import type { SavedFilter } from '../filters/saved-filter';
import { SearchBoxView } from '../filters/search-box-view';
import type { ItemListOptions } from '../list/item-list-view';
import { AssociateListView, type SelectionOptions } from './associate-list-view';
import { type PickerPreset, PRESETS } from './presets';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'selection-list': typeof SelectionListView;
  }
}

/** What the opener of a picker can decide. */
export interface SelectionSettings
  extends SelectionOptions,
    Pick<
      ItemListOptions,
      | 'extendLoadOptions'
      | 'getListStateParams'
      | 'isMultiSelectAvailable'
      | 'isPaginationEnabled'
      | 'listItemDataProvider'
      | 'listItemTpl'
    > {
  preset?: PickerPreset;
  isSearchEnabled?: boolean;
  isFilterEnabled?: boolean | (() => boolean);
  isSortEnabled?: boolean;
  initialFilter?: InitialFilter;
  predefinedFilters?: SavedFilter[];
  shouldFetchFilters?: boolean;
  /** Fields to load besides those that the items show. */
  populateListFields?: string[];
}

export type SelectionListOptions = ContainerViewOptions & SelectionSettings;

/**
 * The list of a module in which the user chooses records for another screen. It says "selection:change" with the
 * chosen ones.
 */
export class SelectionListView extends ContainerView {
  declare options: SelectionListOptions;
  declare collection: BeanCollection;
  override _stringType = 'selection-list';
  override className = 'view__selection-list';
  isSearchEnabled = true;
  /** Given by the opener, who takes the choice when the user has finished. */
  onHeaderSaveClick?(): unknown;
  onHeaderCancelClick?(): unknown;

  override initialize(options: SelectionListOptions): void {
    Object.assign(options, getPreset(options).self);
    this.isSearchEnabled = options.isSearchEnabled ?? true;
    super.initialize(options);
    this.listenTo(this.collection, 'sync', this.changeSaveBtnState);
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.changeSaveBtnState();
  }

  override getViewDefs(options: SelectionListOptions): ViewDefinition[] {
    const search = { viewId: 'search', view: SearchBoxView };
    return [...(this.isSearchEnabled ? [search] : []), this.getListViewDef(options)];
  }

  getListViewDef(options: SelectionListOptions): ViewDefinition {
    const { initOptions, listItemTpl, listItemDataProvider } = options;
    const multiselect = Boolean(options.multiselect);
    const own = { initOptions, multiselect, listItemTpl, listItemDataProvider };
    return { viewId: 'list', view: AssociateListView, ...own, ...getPreset(options).innerList };
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const events = super.getChildViewEvents(child);
    if (child instanceof SearchBoxView) return { ...events, 'search:text': () => this.reloadData() };
    return { ...events, 'selection:change': (records: TarvoBean[]) => this.onSelectionChange(records) };
  }

  reloadData(): Promise<unknown> {
    const list = this.getCurrentList();
    list?.setCurrentState({ ...list.getCurrentState(), ...this.#searchBox?.getPreparedState() });
    return this.loadData({ forceFetch: true });
  }

  get #searchBox(): SearchBoxView | undefined {
    return this.getViews().find((view) => view instanceof SearchBoxView);
  }

  // The choice

  getCurrentList(): AssociateListView | undefined {
    return this.getViews().find((view) => view instanceof AssociateListView);
  }

  /** The chosen records, in the order in which they were chosen. */
  getSelectedModels(): TarvoBean[] {
    return this.getCurrentList()?.getSelectedModels() ?? [];
  }

  /** Hears every change of the selection. An opener can put a handler of its own here. */
  onSelectionChange(records: TarvoBean[]): void {
    this.trigger('selection:change', records);
    if (this.options.submitAfterSelect === true && !this.options.multiselect) return;
    if (this.options.multiselect) this.#showSearch(!records.length);
    this.changeSaveBtnState();
  }

  /** Whoever has begun to choose finishes first: a search would take the chosen records out of sight. */
  #showSearch(isShown: boolean): void {
    const searchBox = this.#searchBox;
    this.#header?.setButtonVisible({ search: isShown && this.isSearchEnabled });
    if (!isShown) searchBox?.hideSearch({ silent: true });
    else if (searchBox?.getPreparedState().searchQuery) searchBox.showSearch({ silent: true });
  }

  // The header

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    return {
      ...super.headerConfig(config),
      save: true,
      saveLabel: 'LBL_DONE_BUTTON_LABEL',
      cancel: true,
      mainMenu: false,
      search: this.isSearchEnabled,
    };
  }

  get #header(): HeaderView | undefined {
    const header = this.layout?.getComponent('header');
    return header instanceof HeaderView ? header : undefined;
  }

  /** "Done" waits until something is chosen. */
  changeSaveBtnState(): void {
    this.#header?.setSaveBtnState({ enabled: this.getSelectedModels().length > 0 });
  }

  onHeaderSearchClick(): void {
    this.#searchBox?.showSearch();
  }
}

function getPreset({ preset = 'base' }: SelectionSettings) {
  return PRESETS[preset];
}
