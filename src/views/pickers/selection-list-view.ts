import type { EventHandler } from 'backbone';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { HeaderView } from '../../ui/header/header-view';
import type { TarvoView } from '../../ui/tarvo-view';
import type { FilterSettings } from '../filters/filters-options';
import { type FilteredListOptions, FilteredListView } from '../list/filtered-list-view';
import { keepInPlace } from '../list/keep-in-place';
import { AssociateListView, type SelectionOptions } from './associate-list-view';
import { type PickerPreset, PRESETS } from './presets';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'selection-list': typeof SelectionListView;
  }
}

declare module '../../ui/pick' {
  interface PickOptions extends SelectionSettings {}
}

/** What the opener of a picker can decide. */
export interface SelectionSettings
  extends SelectionOptions,
    FilterSettings,
    Pick<
      FilteredListOptions,
      | 'extendLoadOptions'
      | 'getListStateParams'
      | 'isMultiSelectAvailable'
      | 'isPaginationEnabled'
      | 'isSearchEnabled'
      | 'isSortEnabled'
      | 'listItemDataProvider'
      | 'listItemTpl'
    > {
  preset?: PickerPreset;
  /** Fields to load besides those that the items show. */
  populateListFields?: string[];
}

export interface SelectionListOptions extends FilteredListOptions, SelectionOptions {
  preset?: PickerPreset;
}

/**
 * The list of a module in which the user chooses records for another screen. It says "selection:change" with the
 * chosen ones.
 */
export class SelectionListView extends FilteredListView {
  declare options: SelectionListOptions;
  override _stringType = 'selection-list';
  /** Given by the opener, who takes the choice when the user has finished. */
  onHeaderSaveClick?(): unknown;
  onHeaderCancelClick?(): unknown;

  override initialize(options: SelectionListOptions): void {
    const { preset = 'base', subType = 'selector' } = options;
    super.initialize(Object.assign(options, { subType }, PRESETS[preset].self));
    this.listenTo(this.collection, 'sync', this.changeSaveBtnState);
  }

  /** The marks for actions on several records would stand beside those of the choice. */
  override isMultiSelectModeAvailable(options: SelectionListOptions): boolean {
    return options.isMultiSelectAvailable === true && super.isMultiSelectModeAvailable(options);
  }

  override getListViewClass(): typeof AssociateListView {
    return AssociateListView;
  }

  override getListViewDef(options: SelectionListOptions): ViewDefinition[] {
    const { preset = 'base', multiselect = false } = options;
    const definitions = [super.getListViewDef(options)].flat();
    return definitions.map((each) => ({ ...each, multiselect, ...PRESETS[preset].innerList }));
  }

  // The choice

  override getCurrentList(): AssociateListView | undefined {
    return this.getViews().find((view) => view instanceof AssociateListView);
  }

  /** The chosen records, in the order in which they were chosen. */
  getSelectedModels(): TarvoBean[] {
    return this.getCurrentList()?.getSelectedModels() ?? [];
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const events = super.getChildViewEvents(child);
    if (!(child instanceof AssociateListView)) return events;
    // The opener can have put a handler of its own in the place of this one.
    return { ...events, 'selection:change': (records: TarvoBean[]) => this.onSelectionChange(records) };
  }

  /** Hears every change of the selection. */
  onSelectionChange(records: TarvoBean[]): void {
    const { multiselect, submitAfterSelect } = this.options;
    this.trigger('selection:change', records);
    if (this.disposed || (submitAfterSelect && !multiselect)) return;
    if (multiselect) this.#toggleSearch(!records.length);
    this.changeSaveBtnState();
  }

  /** Whoever has begun to choose finishes first: a search would take the chosen records out of sight. */
  #toggleSearch(isAvailable: boolean): void {
    const { searchBox } = this;
    if (!searchBox && !this.filterBar) return;
    this.#header?.setButtonVisible({ search: isAvailable && this.isSearchEnabled });
    const options = { silent: true, skipAnimation: true };
    const toggle = () => {
      this.toggleFiltersView(isAvailable);
      if (!isAvailable) searchBox?.hideSearch(options);
      else if (searchBox?.getPreparedState().searchQuery) searchBox.showSearch(options);
    };
    // The next tap is meant for what the user sees now.
    const list = this.getCurrentList();
    if (list) keepInPlace(list, () => list.$('.list-item').get(0), toggle);
  }

  override onToggleSearch(isOpen: boolean): void {
    if (isOpen) this.toggleFiltersView(true);
    super.onToggleSearch(isOpen);
  }

  // The header

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    return {
      ...super.headerConfig(config),
      save: true,
      saveLabel: 'LBL_DONE_BUTTON_LABEL',
      cancel: true,
      mainMenu: false,
    };
  }

  get #header(): HeaderView | undefined {
    const header = this.layout?.getComponent('header');
    return header instanceof HeaderView ? header : undefined;
  }

  /** "Done" waits until something is chosen, where it has to be. */
  changeSaveBtnState(): void {
    const enabled = this.options.isOptional || this.getSelectedModels().length > 0;
    this.#header?.setSaveBtnState({ enabled });
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.changeSaveBtnState();
  }
}
