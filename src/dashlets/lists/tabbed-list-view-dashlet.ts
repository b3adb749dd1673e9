import { map, union } from 'lodash-es';
import type { DashletSettings } from '../../app/dashboards/dashlet-entry';
import { isAccessibleModule } from '../../app/utils/modules';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { hasMoreRecords } from '../../framework/records/offsets';
import type { SwitchOptions } from '../../ui/container/switcher';
import { TabSwitcherView } from '../../ui/container/tab-switcher-view';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { getFirstPanelFields } from '../../ui/view-field-lists';
import { InnerListView } from '../../views/list/inner-list-view';
import type { DashletViewOptions } from '../base/dashlet-view';
import { getLink, type ListCriteria, ListViewDashlet } from './list-view-dashlet';
import { getTabFilters, type ListTab } from './tab-filters';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'tabbed-list-view-dashlet': typeof TabbedListViewDashlet;
  }
}

/** Additional columns for activities, which the lists of their modules don't show. */
const MORE_COLUMNS: Record<string, string[]> = {
  'planned-activities': ['assigned_user_name'],
  'inactive-tasks': ['assigned_user_name'],
};

/** Several lists on tabs. The server defines the tabs for each dashlet type. */
export class TabbedListViewDashlet extends ListViewDashlet {
  override className = 'dashlet tabbed__dashlet';
  override viewSwitcher: ListViewDashlet['viewSwitcher'] = TabSwitcherView;
  override loadViewOnSwitch = true;
  tabs: ListTab[] = [];

  override initialize(options: DashletViewOptions): void {
    // Two dashlets of the same type on one dashboard share this key.
    this.activeTabStorageKey = `dashboards:${options.dashboardId}:dashlets:${options.meta?.view.type}:default_tab_id`;
    super.initialize(options);
  }

  /** Returns the tabs that the server defines. */
  getTabs(): ListTab[] {
    const { tabs } = this.dashletParams;
    return Array.isArray(tabs) ? tabs : [];
  }

  override getViewDefs(options: DashletViewOptions): ViewDefinition[] {
    this.tabs = this.getTabs().filter(({ module }) => isAccessibleModule(module));
    return this.tabs.map((tab, index) => ({
      ...this.defineList(
        options,
        {
          module: tab.module,
          link: getLink({ ...tab }),
          display_columns: this.#getColumns(tab, options.meta?.view),
        },
        index,
      ),
      title: this.getTabTitle(tab),
      listViewId: [options.dashboardId, options.meta?.id, index].join('_'),
    }));
  }

  #getColumns({ module }: ListTab, { type = '' }: DashletSettings = {}): string[] {
    const columns = map(getFirstPanelFields(app.metadata.getView(module, 'list')), 'name');
    return union(columns, MORE_COLUMNS[type]).filter((name) => name !== undefined);
  }

  getTabTitle({ module, label }: ListTab): string {
    return label ? app.lang.get(label, module) : app.lang.getModuleName(module, { plural: true });
  }

  override getCriteria(index: number): ListCriteria {
    const { visibility, filters } = this.viewState;
    const tab = this.tabs[index];
    return tab ? { filter: getTabFilters(tab, { visibility, days: filters.toJSON() }) } : {};
  }

  override createView(definition: ViewDefinition): TarvoView {
    const list = super.createView(definition);
    if (!(list instanceof InnerListView)) return list;
    const { collection } = list;
    const [field, direction] = this.tabs[this.getViewIndex(list)]?.order_by?.split(':') ?? [];
    if (field) collection.orderBy = { field, direction: direction === 'desc' ? 'desc' : 'asc' };
    this.listenTo(collection, 'sync remove', () => this.#showCount(list, collection));
    this.listenTo(collection, 'data:sync:start', () => {
      // The old count belongs to the user's earlier choices.
      if (list.loads.isOutdated) this.updateSwitcherSubtitle(this.getViewIndex(list), '');
    });
    return list;
  }

  /** Shows the number of records, as far as it is known. */
  #showCount(list: TarvoView, { offset, next_offset }: BeanCollection): void {
    this.updateSwitcherSubtitle(
      this.getViewIndex(list),
      `${offset}${hasMoreRecords(next_offset) ? '+' : ''}`,
    );
  }

  override switchView(options: SwitchOptions): void {
    super.switchView(options);
    this.currentView?.reflowScroller();
  }
}
