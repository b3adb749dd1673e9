import type { ViewDefinition } from '../../ui/container/view-definition';
import { type FilteredListOptions, FilteredListView } from '../list/filtered-list-view';
import type { InnerListOptions } from '../list/inner-list-view';
import { buildProcessRoute, INBOX_FIELDS, inboxItemProvider } from './inbox-item-provider';

/** All processes that wait for the user. */
export class ProcessInboxListView extends FilteredListView {
  override isMultiSelectAvailable = false;
  override listItemDataProvider = inboxItemProvider.name;

  override getListViewDef(options: FilteredListOptions): ViewDefinition & InnerListOptions {
    return {
      ...super.getListViewDef(options),
      initOptions: { populateListFields: INBOX_FIELDS },
      isConfigurableListEnabled: false,
      contextMenuDisabled: true,
      buildRecordRoute: buildProcessRoute,
    };
  }
}
