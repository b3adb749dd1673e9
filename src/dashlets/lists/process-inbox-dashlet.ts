import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type {
  ConfigurableListOptions,
  ConfigurableListParams,
} from '../../views/list/configurable-list-view';
import {
  buildProcessRoute,
  INBOX_FIELDS,
  inboxItemProvider,
} from '../../views/processes/inbox-item-provider';
import type { DashletViewOptions } from '../base/dashlet-view';
import type { ListCriteria } from './list-view-dashlet';
import { getTabFilters } from './tab-filters';
import { TabbedListViewDashlet } from './tabbed-list-view-dashlet';

/** The tasks that business processes have assigned to the user. */
export class ProcessInboxDashlet extends TabbedListViewDashlet {
  // The server only sends the user's own tasks.
  override isManager = false;

  override defineList(
    options: DashletViewOptions,
    listParams: ConfigurableListParams,
    index?: number,
  ): ViewDefinition & ConfigurableListOptions {
    return {
      ...super.defineList(options, { ...listParams, fields: INBOX_FIELDS }, index),
      isConfigurableListEnabled: false,
      contextMenuDisabled: true,
      listItemDataProvider: inboxItemProvider.name,
      buildRecordRoute: buildProcessRoute,
    };
  }

  override getItemTemplate(): string {
    return 'dashlet-inbox-list-item';
  }

  override getFilterFields(): ViewField[] {
    const getText = (key: string) => app.lang.get(key, this.settings.module);
    const options = { true: getText('LBL_ZULO_LABEL_CURRENT'), false: getText('LBL_ZULO_LABEL_OVERDUE') };
    return [{ name: 'date', type: 'radioenum', label: 'LBL_MOBILE_DASHLET_DAYS', options }];
  }

  override getCriteria(index: number): ListCriteria {
    const tab = this.tabs[index];
    if (!tab) return {};
    const { filter_applied_to: field, ...others } = tab;
    const date: unknown = this.viewState.filters.get('date');
    const isInTime = field && date !== undefined ? [{ [field]: { $equal: date === 'true' } }] : [];
    return { filter: [...getTabFilters(others, { days: {} }), ...isInTime] };
  }
}
