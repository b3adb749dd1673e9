import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ContextMenuView } from '../../ui/context-menu/context-menu-view';
import type { RecordAction } from '../../ui/record-actions/record-action';
import { SyncView } from '../../ui/sync-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import type { ListLoadOptions, ListState } from './list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'inner-list': typeof InnerListView;
  }
}

/** What a list is made with, besides what every view takes. */
export interface InnerListOptions extends TarvoViewOptions {
  /** Name of what turns a record into the data of its item. */
  listItemDataProvider?: string;
  listItemTpl?: string;
  noRecordsTemplate?: string;
  /** Values laid over the data of every item. */
  itemsConfig?: Record<string, unknown>;
  listViewId?: string;
  /** The list view of the module's metadata whose fields the items show. */
  listViewMetaRef?: string;
  /** Rows of field names by panel, for a list whose layout the user hasn't changed. */
  defaultFieldsLayout?: Record<string, string[][]>;
  isConfigurableListEnabled?: boolean;
  isInfiniteScrollEnabled?: boolean;
  isPaginationEnabled?: boolean;
  isMultiSelectAvailable?: boolean;
  contextMenuDisabled?: boolean;
  contextMenuOnSwipeDisabled?: boolean;
  contextMenuType?: string;
  contextMenuActions?: RecordAction[];
  onItemClick?: (record: TarvoBean | undefined, event: JQuery.TriggeredEvent) => unknown;
  buildRecordRoute?: (target: RouteTarget) => string;
  extendLoadOptions?: (options: ListLoadOptions, list: InnerListView) => Promise<ListLoadOptions>;
  getListStateParams?: (options: ListLoadOptions) => ListLoadOptions;
  isRootScreen?: boolean;
}

export interface RouteTarget {
  model: TarvoBean;
  hash: { link?: string; appendRoot?: boolean; action?: string };
}

/** The scrolling list of records that every list of the app is built on. */
export class InnerListView extends SyncView {
  declare options: InnerListOptions;
  override _stringType = 'list';
  override className = 'view__list';
  contextMenu?: ContextMenuView;
  #state: ListState = {};

  getCurrentState(): ListState {
    return this.#state;
  }

  setCurrentState(state: ListState): void {
    this.#state = state;
  }

  /** Finds out whether the items must show the field by which they are sorted. */
  setSortByField(): void {}

  /** Brings the rows in line with the size of the screen. */
  reflowScroller(): void {}

  /** Switches the choice of several records on or off; the collection is shared with whoever asks. */
  onToggleMultiSelectMode(_isOn: boolean, _selection: { collection?: BeanCollection }): void {}

  markMultiSelectedItems(): void {}

  selectAllVisible(): void {}
}
