import type { EventHandler } from 'backbone';
import { keyBy } from 'lodash-es';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import { recordsFromPlain, toPlain } from '../../framework/records/remembered-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { HeaderView } from '../../ui/header/header-view';
import type { PickOptions } from '../../ui/pick';
import type { TarvoView } from '../../ui/tarvo-view';
import { describeScreen, type KeptDraft } from '../drafts/drafts';
import { discardUnasked, type GuardedScreen, LeaveGuard } from '../drafts/leave-guard';
import type { FilterSettings } from '../filters/filters-options';
import { type FilteredListOptions, FilteredListView } from '../list/filtered-list-view';
import { keepInPlace } from '../list/keep-in-place';
import type { ListState } from '../list/list-state';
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

/** Options for the code that opens a picker. */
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
  /** The search box is open from the start. Canceling the search closes the screen. */
  isSearchOpen?: boolean;
  /** Fields to load in addition to the shown ones. */
  populateListFields?: string[];
}

export interface SelectionListOptions extends FilteredListOptions, SelectionOptions {
  preset?: PickerPreset;
  isSearchOpen?: boolean;
  take?: PickOptions['take'];
}

/**
 * The list of a module in which the user selects records for another screen. Triggers "selection:change" with the
 * selected records.
 */
export class SelectionListView extends FilteredListView implements GuardedScreen {
  declare options: SelectionListOptions;
  override _stringType = 'selection-list';
  readonly #userId = app.user.get('id');
  readonly #address = app.navigation.history.getCurrentUrl();
  readonly askToDiscard = discardUnasked;
  readonly #leaveGuard = new LeaveGuard(this);
  /** The form has got the selection, or the user has left without it. */
  #isDecided = false;
  /** The search, filter and order of the records on show. */
  #shownState: ListState = {};
  /** Set by the opener. Called when the user finishes the selection. */
  onHeaderSaveClick?(): unknown;
  onHeaderCancelClick?(): unknown;

  override initialize(options: SelectionListOptions): void {
    const { preset = 'base', subType = 'selector' } = options;
    super.initialize(Object.assign(options, { subType }, PRESETS[preset].self));
    this.listenTo(this.collection, 'sync', this.#onRecordsLoaded);
    if (this.#isKept) this.#leaveGuard.start();
  }

  /** The collection also fires this event for single records. */
  #onRecordsLoaded(target: unknown): void {
    if (target === this.collection) this.#shownState = this.getCurrentList()?.getCurrentState() ?? {};
    this.changeSaveBtnState();
  }

  /** The checkboxes for bulk actions would appear next to those of the selection. */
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

  /** The selected records, in the order of selection. */
  getSelectedModels(): TarvoBean[] {
    return this.getCurrentList()?.getSelectedModels() ?? [];
  }

  getUnseenModels(): TarvoBean[] {
    return this.getSelectedModels().filter((record) => !this.collection.get(record));
  }

  /** Also returns preselected records that the list hasn't loaded yet. These only have an id. */
  getChosenRecords(): TarvoBean[] {
    const known = keyBy(this.getSelectedModels(), ({ id, cid }) => id ?? cid);
    const ids = this.getCurrentList()?.getSelectedIds() ?? [];
    return ids.map((id) => known[id] ?? app.data.createBean(this.module, { id }));
  }

  deselect(records: TarvoBean[]): void {
    const list = this.getCurrentList();
    for (const { id, cid } of records) list?.toggleItemSelected(id ?? cid, false);
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const events = super.getChildViewEvents(child);
    if (!(child instanceof AssociateListView)) return events;
    // Call the method by name, because the opener may have replaced it.
    return { ...events, 'selection:change': (records: TarvoBean[]) => this.onSelectionChange(records) };
  }

  /** Called on every change of the selection. */
  onSelectionChange(records: TarvoBean[]): void {
    const { multiselect, submitAfterSelect } = this.options;
    this.trigger('selection:change', records);
    if (this.disposed || (submitAfterSelect && !multiselect)) return;
    if (multiselect) this.#toggleSearch(!records.length);
    this.changeSaveBtnState();
  }

  /** Disables the search while records are selected: it would hide them. */
  #toggleSearch(isAvailable: boolean): void {
    const { searchBox } = this;
    if (!searchBox && !this.filterBar) return;
    if (isAvailable) this.#continueSearch();
    else this.#holdSearch();
    this.#header?.setButtonVisible({ search: isAvailable && this.isSearchEnabled });
    const options = { silent: true, skipAnimation: true };
    const toggle = () => {
      this.toggleFiltersView(isAvailable);
      if (!isAvailable) searchBox?.hideSearch(options);
      else if (searchBox?.getPreparedState().searchQuery) searchBox.showSearch(options);
    };
    // Apply the next tap to the items that the user sees now.
    const list = this.getCurrentList();
    if (list) keepInPlace(list, () => list.$('.list-item').get(0), toggle);
  }

  /** The user has selected a record before those for a new text or filter have arrived. */
  #holdSearch(): void {
    const list = this.getCurrentList();
    this.searchBox?.resetSearch();
    this.onSearchTyping();
    if (!list?.loads.isOutdated) return;
    list.abortActiveRequests();
    list.setCurrentState(this.#shownState);
  }

  #continueSearch(): void {
    this.searchBox?.searchNow();
    this.updateListViewState();
    if (this.getCurrentList()?.loads.isOutdated) this.reloadData();
  }

  override onToggleSearch(isOpen: boolean): void {
    if (isOpen) this.toggleFiltersView(true);
    super.onToggleSearch(isOpen);
    if (!isOpen && this.options.isSearchOpen) app.controller.disposeDynamic();
  }

  // Leaving

  get isAboveForm(): boolean {
    return !this.#isForLink;
  }

  /** The selected records are linked to another one. Only then, the screen has an address. */
  get #isForLink(): boolean {
    return Boolean(this.options.multiselect && this.options.link);
  }

  /** What the user has ticked is kept when the screen closes by itself. */
  get #isKept(): boolean {
    return Boolean(this.options.take) || this.#isForLink;
  }

  hasUnsavedChanges(): boolean {
    return this.#isKept && !this.#isDecided && this.getSelectedModels().length > 0;
  }

  discardChanges(): void {
    this.#isDecided = true;
  }

  keepChanges(): void {
    const [screen, draft] = this.describeDraft() ?? [];
    if (screen && draft) app.drafts?.keep(this.#userId, screen, draft);
    else this.options.take?.(this.getChosenRecords());
  }

  describeDraft(): [screen: string, draft: KeptDraft] | undefined {
    if (!this.#isForLink || !this.hasUnsavedChanges()) return undefined;
    const parts = toPlain(this.getSelectedModels());
    const place = { address: this.#address, module: this.module ?? '', isNew: false };
    return [this.#screen, describeScreen(place, parts)];
  }

  /** Tells this screen apart from forms at the same address. */
  get #screen(): string {
    return `${this.#address} selection`;
  }

  #selectAgain(): void {
    const draft = this.#isForLink && app.drafts?.take(this.#userId, this.#screen);
    if (draft) this.getCurrentList()?.selectLoaded(recordsFromPlain(draft.parts));
  }

  /** The list below would lack what is linked after the user has returned to it. */
  setBusy(isBusy: boolean): void {
    this.#leaveGuard.setBusy(isBusy);
  }

  override onBeforeLeave(question: LeaveQuestion): void {
    this.#leaveGuard.answer(question);
  }

  protected override _dispose(): void {
    this.#leaveGuard.end();
    super._dispose();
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

  /** Disables "Done" until something is selected, unless the selection is optional. */
  changeSaveBtnState(): void {
    const enabled = this.options.isOptional || this.getSelectedModels().length > 0;
    this.#header?.setSaveBtnState({ enabled });
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.#selectAgain();
    this.changeSaveBtnState();
    if (this.options.isSearchOpen && !this.searchActivated) {
      this.searchBox?.showSearch({ skipAnimation: true });
    }
  }
}
