/*
 * Shows teams with their own item template, without selection of several, configuration or a
 * context menu. The inherited definition is spread first, so that the two settings after it win.
 */
import type { ViewDefinition } from '../../ui/container/view-definition';
import { type FilteredListOptions, FilteredListView } from './filtered-list-view';
import type { InnerListOptions } from './inner-list-view';

/** The server's teams. The user can only view them here. */
export class TeamsListView extends FilteredListView {
  override isMultiSelectAvailable = false;
  override listItemTpl = 'list-item-teamset';

  override getListViewDef(options: FilteredListOptions): ViewDefinition & InnerListOptions {
    return { ...super.getListViewDef(options), isConfigurableListEnabled: false, contextMenuDisabled: true };
  }
}
