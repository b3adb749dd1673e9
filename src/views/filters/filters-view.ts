import { find, isEqual } from 'lodash-es';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewName } from '../../ui/component-registry';
import { keepFocus } from '../../ui/keep-focus';
import { BarMenuView, type Choice } from './bar-menu-view';
import { type FilterEditorName, openFilterEditor, openListSettings } from './filter-screens';
import { FilterStateView } from './filter-state-view';
import { FiltersManager } from './filters-manager';
import { getFilterGroups } from './ready-filters';
import {
  getDefaultFilterName,
  getTemporaryFilter,
  isTemporaryFilterId,
  type SavedFilter,
} from './saved-filter';
import { ServerFilters } from './server-filters';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    filters: typeof FiltersView;
  }
}

/**
 * The bar above a list with the filter in use and the order of the records. It says what has changed with
 * "filter:changed" and "sort:changed", each with the prepared state.
 */
export class FiltersView extends FilterStateView {
  override _stringType = 'filters';
  override template = 'filters';
  override className = 'view__filters';
  isSortingInactive = false;
  #menu?: BarMenuView;
  #serverFilters?: ServerFilters;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .filter__item-main .chip': this.openFiltersMenu,
      'click .btn-filters__edit': () => this.#openEditor(this.getActiveFilter()),
      'click .filter__item-by button': this.openSortMenu,
      'click .filter__item-sort button': this.onDirectionClick,
      'click .filter__item-settings button': () =>
        openListSettings(this.module, this.options.listViewMetaRef),
      ...own,
    });
  }

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'app:filters:changed': (id) => this.onFiltersChanged(id) };
  }

  // What the template shows

  get activeFilter(): SavedFilter | undefined {
    return this.getActiveFilter();
  }

  /** The button only says which filter is in use. */
  get isInactive(): boolean {
    return Boolean(this.settings.isInactive);
  }

  get canEditFilter(): boolean {
    return Boolean(this.getActiveFilter()?.custom && hasScreen(this.editorType));
  }

  get sortLabel(): string | undefined {
    return find(this.sortableFields, { name: this.sortState?.field })?.label;
  }

  get directionLabel(): string {
    return app.lang.get(this.#isAscending ? 'LBL_MOBILE_ASCENDING' : 'LBL_MOBILE_DESCENDING');
  }

  get directionIcon(): string {
    return this.#isAscending ? 'qicon-arrow-up' : 'qicon-arrow-down';
  }

  get #isAscending(): boolean {
    return this.sortState?.direction === 'asc';
  }

  /** The user can arrange the fields of the list's items. */
  get isConfigurableListEnabled(): boolean {
    const { isConfigurableListEnabled, listViewMetaRef = 'list' } = this.options;
    const hasFields = app.metadata.getView(this.module, listViewMetaRef)?.panels?.[0]?.fields.length;
    return Boolean(isConfigurableListEnabled ?? hasFields) && hasScreen('list-settings-edit');
  }

  /** A button that has the focus keeps it. */
  protected override _render(): void {
    keepFocus(this.$el, () => super._render());
  }

  /** Hides the whole bar, or shows it again. */
  toggle(isVisible: boolean): void {
    this.$el.toggleClass('filters-hidden', !isVisible);
  }

  // Choosing a filter

  /** Users can make filters of their own for the list. */
  get isCustomFiltersSupported(): boolean {
    const { module, isSearchBar, editorType } = this;
    const isAllowed =
      app.acl.hasAccess('create', 'Filters') && !app.metadata.getModule(module, 'isBwcEnabled');
    if (!isAllowed || !app.supportedFeatures.filters || !hasScreen(editorType)) return false;
    const groups = Object.values(getFilterGroups(module));
    const isWanted = groups.length > 0 && groups.every(({ create }) => create !== false);
    return isSearchBar || (isWanted && !this.isSearching);
  }

  openFiltersMenu({ currentTarget: anchor }: JQuery.ClickEvent): void {
    this.#menu = BarMenuView.open({
      template: 'filters-menu',
      title: app.lang.get('LBL_MOBILE_FILTER'),
      anchor,
      getChoices: () => this.filters.map((filter) => this.#toChoice(filter)),
      onSelect: (id) => this.#choose(this.getFilter(id)),
      onCreate: this.isCustomFiltersSupported ? () => this.#openEditor() : undefined,
      onReload: () => {
        app.alert.dismissAll('error');
        this.#updateMenu();
      },
      onCancel: () => this.#serverFilters?.abort(),
    });
    if (app.supportedFeatures.filters && !this.isSearching && !this.isSearchBar) this.#updateMenu();
  }

  #toChoice({ id, name, local }: SavedFilter): Choice {
    const label = isTemporaryFilterId(id) ? 'LBL_FILTER_TEMPORARY' : local && 'LBL_FILTER_LOCAL';
    const isActive = id === this.getActiveFilter()?.id;
    return { id, name, isActive, hint: label ? app.lang.get(label) : undefined };
  }

  /** A filter that was only applied, and not saved, goes when another one is chosen. */
  #choose(filter: SavedFilter | undefined): void {
    if (!filter || filter.id === this.getActiveFilter()?.id) return;
    this.setActiveFilter(filter);
    if (getTemporaryFilter(this.filters) && !isTemporaryFilterId(filter.id)) {
      new FiltersManager(undefined, this.module).deleteTemporaryFilter();
      this.filters = this._getAvailableFilters();
    }
    this.announceFilter();
  }

  // Filters of the user that come from elsewhere

  /** The menu shows the copies on the device until the server has answered. */
  async #updateMenu(): Promise<void> {
    if (this.settings.shouldFetchFilters === false) return;
    this.#menu?.showProgress('loading');
    this.#serverFilters ??= new ServerFilters(this.module);
    try {
      await this.#serverFilters.refresh();
    } catch {
      this.#menu?.showProgress('failed');
      return;
    }
    if (this.disposed) return;
    const former = this.getActiveFilter();
    this.filters = this._getAvailableFilters();
    this.render();
    if (!this.#menu?.disposed) this.#menu?.refresh();
    const active = this.getActiveFilter();
    const isSame = active?.id === former?.id && isEqual(active?.filter_definition, former?.filter_definition);
    // The filter may have been changed or deleted on another device.
    if (!isSame) this.announceFilter();
  }

  /** Filters were saved or deleted; the one with the given id is to be used from now on. */
  onFiltersChanged(id?: string): void {
    this.filters = this._getAvailableFilters();
    this.setActiveFilter(this.getFilter(id) ?? this.getActiveFilter());
    this.announceFilter();
  }

  /** Base type of the screen on which users make filters. */
  get editorType(): FilterEditorName {
    return this.isSearchBar ? 'global-search-filter-edit-view' : 'filter-edit';
  }

  #openEditor(filter?: SavedFilter): void {
    const getDefaultFilterName = (base?: string) => this._getDefaultFilterName(base);
    const data = { filter: filter ?? getDefaultFilterName(), module: this.module, getDefaultFilterName };
    openFilterEditor(this.editorType, data, this.context);
  }

  _getDefaultFilterName(base = app.lang.get('LBL_FILTER_MY_FILTER')): { name: string } {
    return { name: getDefaultFilterName(this.filters, base) };
  }

  // Choosing an order

  openSortMenu({ currentTarget: anchor }: JQuery.ClickEvent): void {
    this.#menu = BarMenuView.open({
      template: 'sort-menu',
      title: app.lang.get('LBL_MOBILE_SORT_BY'),
      anchor,
      getChoices: () =>
        this.sortableFields.map(({ name, label }) => {
          return { id: name, name: label, isActive: name === this.sortState?.field };
        }),
      onSelect: (field) => this.changeOrder({ field }),
    });
  }

  onDirectionClick(): void {
    this.changeOrder({ direction: this.#isAscending ? 'desc' : 'asc' });
  }

  setSortingEnabled(isEnabled: boolean): void {
    this.isSortingInactive = !isEnabled;
    this.render();
  }

  // Life on the screen

  override onDetachFromDom(): void {
    this.#serverFilters?.abort();
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    this.#menu?.dispose();
    this.#serverFilters?.abort();
    this.#serverFilters?.dispose();
    super._dispose();
  }
}

function hasScreen(name: ViewName): boolean {
  return app.componentRegistry.hasView(name);
}
