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

/** The dashlets that list what the user has to do, or has done. */
const ACTIVITIES = ['planned-activities', 'active-tasks', 'inactive-tasks', 'history'];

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
    return [
      this.defineList(options, {
        module: settings.module,
        link: getLink(settings),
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
    const listItemTpl = this.getItemTemplate(module, meta?.view.type);
    const hasTemplate = app.template.has(listItemTpl);
    const list: ConfigurableListOptions = {
      module,
      ...(hasTemplate && { listItemTpl, isConfigurableListEnabled: false }),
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

  /** The template with which an extension can give the items a look of their own. */
  getItemTemplate(module?: string, type = ''): string {
    if (!ACTIVITIES.includes(type)) return '';
    return module === 'Emails' ? 'emails-user-activity-list-item' : 'user-activity-list-item';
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

/** Returns the link from the dashboard's record to the records of a list. Servers name it in one of two ways. */
export function getLink({ link, linked_fields, intelligent }: Record<string, unknown>): string | undefined {
  const name = link || (isOn(intelligent) && linked_fields);
  return name ? String(name) : undefined;
}

const getCapitalized = (key: string) => upperFirst(app.lang.get(key));

function toNames(columns: unknown): string[] | undefined {
  return Array.isArray(columns)
    ? columns.map((column) => (typeof column === 'string' ? column : column.name))
    : undefined;
}
