import type { HeaderConfig } from '../../app/screens/header-config';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { Context } from '../../framework/records/context';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { FiltersView } from '../filters/filters-view';
import { MapsFiltersView } from '../filters/maps-filters-view';
import { type FilteredListOptions, FilteredListView } from '../list/filtered-list-view';
import { NearbyListView } from './nearby-list-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'maps-filtered-list': typeof MapsFilteredListView;
  }
}

/** The records near another one, with filters for type and distance above them. */
export class MapsFilteredListView extends FilteredListView {
  override _stringType = 'list-related-maps';
  override isSearchEnabled = false;
  override listItemDataProvider = 'list-item-maps';
  #wasLeft = false;

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    const title = app.lang.get('LBL_MAP_MAPS');
    return { ...super.headerConfig(config), title, mainMenu: true, back: true };
  }

  /** The device can't calculate distances. */
  override initViewContext(options: FilteredListOptions): Context | undefined {
    const context = super.initViewContext(options);
    const collection = context?.get('collection');
    if (collection) collection.offlineReadDisabled = true;
    return context;
  }

  override getViewDefs(options: FilteredListOptions): ViewDefinition[] {
    // The module's own list has other filters and another order.
    const lastStateStoreKey = `filters:${options.module}:related-maps`;
    return super
      .getViewDefs({ lastStateStoreKey, ...options })
      .map((definition) =>
        definition.view === FiltersView
          ? { ...definition, view: MapsFiltersView, isConfigurableListEnabled: false }
          : definition,
      );
  }

  override getListViewClass(): typeof NearbyListView {
    return NearbyListView;
  }

  override onDetachFromDom(): void {
    super.onDetachFromDom();
    this.#wasLeft = true;
  }

  /** The user may have moved one of the records since, or the one at the center. */
  override onAfterShow(): void {
    super.onAfterShow();
    if (this.#wasLeft && isOnline()) this.context.resetLoadFlag();
    this.#wasLeft = false;
  }
}
