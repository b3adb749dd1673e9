import { isObject, upperFirst } from 'lodash-es';
import type { DashletSettings } from '../../app/dashboards/dashlet-entry';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { ReloadOptions } from '../../app/screens/layout-invalidation';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import { isOn } from '../../framework/utils/is-on';

import type { ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import type {
  ConfigurableListOptions,
  ConfigurableListParams,
} from '../../views/list/configurable-list-view';
import { InnerListView } from '../../views/list/inner-list-view';
import type { ListLoadOptions } from '../../views/list/list-state';
import type { DashletState } from '../base/dashlet-states';
import { DashletView, type DashletViewOptions } from '../base/dashlet-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'list-view-dashlet': typeof ListViewDashlet;
  }
}

/** The dashlet's own criteria for a list request, in addition to those of the list. */
export type ListCriteria = Pick<ListLoadOptions, 'filter' | 'myItems' | 'endpoint'>;

/** A list of records that the server defines. */
export class ListViewDashlet extends DashletView {
  override isManager = true;
  override lazyRender = false;
  override lazyLoad = false;

  override getDataView(): string {
    return 'list';
  }

  override getViewDefs(options: DashletViewOptions): ViewDefinition[] {
    const settings: DashletSettings = { ...options.meta?.view };
    const link = settings.link || (isOn(settings.intelligent) && settings.linked_fields);
    return [
      this.defineList(options, {
        module: settings.module,
        link: link ? String(link) : undefined,
        display_columns: toNames(settings.display_columns),
        filter_id: settings.filter_id ? String(settings.filter_id) : undefined,
        filter: isObject(settings.filter) ? settings.filter : undefined,
      }),
    ];
  }

  /** Creates the definition of a list. `index` is its position in the dashlet. */
  defineList(
    options: DashletViewOptions,
    listParams: ConfigurableListParams,
    index = 0,
  ): ViewDefinition & ConfigurableListOptions {
    const { module } = listParams;
    const { parentModel, meta } = options;
    const list: ConfigurableListOptions = {
      module,
      listParams: { parentModel, limit: Number(meta?.view.limit) || undefined, ...listParams },
      isInfiniteScrollEnabled: false,
      // Swiping an item sideways turns the page of the dashboard.
      contextMenuOnSwipeDisabled: true,
      getListStateParams: (load) => ({ ...load, ...this.getCriteria(index) }),
      getChoice: () => this.getChoice(),
      buildRecordRoute: (target) => this.buildRecordRoute(target),
      onPullDownToRefresh: () => this.loadData({ forceFetch: true, byPtr: true }),
      navigationName: NavigationInitiator.DASHLET_LIST,
    };
    const view = app.componentRegistry.getViewClass({ baseType: 'configurable-list', module });
    return { ...list, viewId: `list-${index}`, view };
  }

  /** The user's choices at the time of the request. */
  getCriteria(_index: number): ListCriteria {
    const { visibility, myItemsOnly } = this.viewState;
    return visibility ? { myItems: myItemsOnly } : {};
  }

  override createView(definition: ViewDefinition): TarvoView {
    const list = super.createView(definition);
    // The offline data doesn't support all filters.
    if (list instanceof InnerListView) list.setOfflineEnabled(false);
    return list;
  }

  /** Loads the lists. If records of their modules were saved elsewhere, they ask the server again. */
  override async loadData({ partialLoad, modules = [], ...options }: ReloadOptions = {}): Promise<void> {
    const loads = this.getViews().map((list) => {
      const isOutdated = partialLoad && modules.includes(list.module ?? '');
      return this._loadView(list, isOutdated ? { ...options, forceFetch: true } : options);
    });
    await Promise.allSettled(loads);
  }

  // The filters in the toolbar

  override updateFiltersViewState(_state: Partial<DashletState>): void {
    const presets: Attributes = {};
    for (const definition of this.getFilterFields()) {
      const { name = '' } = definition;
      this.viewState.filtersDef[name] = { ...definition, view: 'edit' };
      const setting = isObject(this.settings[name]) ? undefined : this.settings[name];
      const preset = setting ?? definition.default;
      if (preset !== undefined) presets[name] = preset;
    }
    this.presetFilters(presets);
  }

  /** The fields with which the user filters the lists. */
  getFilterFields(): ViewField[] {
    const { filter } = this.dashletParams;
    const fields: ViewField[] = Array.isArray(filter) ? filter : [];
    if (this.settings.date !== 'today') return fields;
    const options = { today: getCapitalized('LBL_TODAY'), future: getCapitalized('LBL_FUTURE') };
    return [...fields, { name: 'date', type: 'radioenum', label: 'LBL_MOBILE_DASHLET_DAYS', options }];
  }
}

const getCapitalized = (key: string) => upperFirst(app.lang.get(key));

function toNames(columns: unknown): string[] | undefined {
  return Array.isArray(columns)
    ? columns.map((column) => (typeof column === 'string' ? column : column.name))
    : undefined;
}
