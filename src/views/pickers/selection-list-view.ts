import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions } from '../../ui/container/view-definition';
import type { InitialFilter } from '../filters/filters-view';
import type { SavedFilter } from '../filters/saved-filter';
import type { ListLoadOptions } from '../list/list-state';
import type { PagedListView } from '../list/paged-list-view';
import { AssociateListView, type MarkKind } from './associate-list-view';
import type { PickerPreset } from './presets';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'selection-list': typeof SelectionListView;
  }
}

/** What the opener of a picker can decide. */
export interface SelectionSettings {
  preset?: PickerPreset;
  multiselect?: boolean;
  /** Of a single choice: the first tap is the answer, so nothing is marked. */
  submitAfterSelect?: boolean;
  buttonType?: MarkKind;
  /** Ids that are selected from the start. */
  selections?: string[];
  className?: string;
  listItemTpl?: string;
  listItemDataProvider?: string;
  isPaginationEnabled?: boolean;
  isPtrEnabled?: boolean;
  isSearchEnabled?: boolean;
  isFilterEnabled?: boolean | (() => boolean);
  isSortEnabled?: boolean;
  isMultiSelectAvailable?: boolean;
  initialFilter?: InitialFilter;
  predefinedFilters?: SavedFilter[];
  shouldFetchFilters?: boolean;
  /** Fields to load besides those that the items show. */
  populateListFields?: string[];
  extendLoadOptions?: (options: ListLoadOptions, list: PagedListView) => Promise<ListLoadOptions>;
  getListStateParams?: (options: ListLoadOptions) => ListLoadOptions;
}

export type SelectionListOptions = ContainerViewOptions &
  SelectionSettings & { initOptions?: SelectionSettings };

/**
 * The list of a module in which the user chooses records for another screen. It says "selection:change" with the
 * chosen ones.
 */
export class SelectionListView extends ContainerView {
  declare options: SelectionListOptions;
  declare collection: BeanCollection;
  override _stringType = 'selection-list';
  /** Given by the opener, who takes the choice when the user has finished. */
  onHeaderSaveClick?(): unknown;
  onHeaderCancelClick?(): unknown;

  getCurrentList(): AssociateListView | undefined {
    return this.getViews().find((view) => view instanceof AssociateListView);
  }

  /** The chosen records, in the order in which they were chosen. */
  getSelectedModels(): TarvoBean[] {
    return this.getCurrentList()?.getSelectedModels() ?? [];
  }
}
