import { defaults, pick, union, without } from 'lodash-es';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SetOptions } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { type InnerListOptions, InnerListView } from '../list/inner-list-view';
import { getSelectionMark, type MarkKind, type SelectionMark } from './selection-marks';

/** Options for the owner of the list, also available in `initOptions`. */
export interface SelectionOptions {
  multiselect?: boolean;
  /** For a single choice: the first tap completes it, so items need no marks. */
  submitAfterSelect?: boolean;
  /** For several: "Done" is also available when nothing is selected. */
  isOptional?: boolean;
  buttonType?: MarkKind;
  /** Ids of the initially selected records. */
  selections?: string[];
  isPtrEnabled?: boolean;
}

const OPTIONS = [
  'buttonType',
  'isPaginationEnabled',
  'isPtrEnabled',
  'multiselect',
  'selections',
  'submitAfterSelect',
] as const;

/** A list in which the user selects records with a tap. Triggers "selection:change" with the selected records. */
export class AssociateListView extends InnerListView {
  declare options: InnerListOptions & SelectionOptions;
  override contextMenuDisabled = true;
  override listItemDataProvider = 'list-item-associate';
  multiselect = false;
  submitAfterSelect = true;
  isRadioSelect = false;
  /** How selected items are marked. Undefined when the first tap completes the choice. */
  mark?: SelectionMark;
  /** The ids of the selected records, in order. Records without an id use their client id. */
  _selections: string[] = [];
  readonly isPicker = true;
  /** The selected records that the list has loaded, by id. Their page may have been unloaded since. */
  readonly #chosen = new Map<string, TarvoBean>();

  override initialize(options: InnerListOptions & SelectionOptions): void {
    defaults(options, pick(options.initOptions, OPTIONS));
    const { multiselect = false, buttonType = 'checkbox', selections = [] } = options;
    this.multiselect = multiselect;
    this.submitAfterSelect = options.submitAfterSelect ?? !multiselect;
    this.isPtrEnabled = options.isPtrEnabled ?? this.isPtrEnabled;
    this.isRadioSelect = buttonType === 'radio';
    if (multiselect || !this.submitAfterSelect) this.mark = getSelectionMark(buttonType);
    this._selections = [...selections];
    super.initialize(options);
  }

  override bindCollectionEvents(): void {
    super.bindCollectionEvents();
    this.listenTo(this.collection, 'remove', this.#onRecordGone);
  }

  // The selection

  getSelectedIds(): string[] {
    return this._selections;
  }

  /** The selected records in order, except for those that the list has never loaded. */
  getSelectedModels(): TarvoBean[] {
    return this._selections.flatMap((id) => this.collection.get(id) ?? this.#chosen.get(id) ?? []);
  }

  /** Selects or deselects a record. Toggles it by default. */
  toggleItemSelected(id: string, isSelected = !this._selections.includes(id), isSilent = false): void {
    const others = this.multiselect || !isSelected ? this._selections : [];
    this._setSelectedIds(isSelected ? union(others, [id]) : without(others, id));
    if (!isSilent) this.trigger('selection:change', this.getSelectedModels());
  }

  /** Selects records that another list has loaded. This one may not have come to their page yet. */
  selectLoaded(records: TarvoBean[]): void {
    for (const record of records) this.#chosen.set(record.id ?? record.cid, record);
    this._setSelectedIds([...this.#chosen.keys()]);
    this.trigger('selection:change', this.getSelectedModels());
  }

  clearSelection(): void {
    this._setSelectedIds([]);
  }

  /** Selects these records, and deselects the others unless `isMerge` is true. */
  _setSelectedIds(ids: string[], isMerge = false): void {
    this._selections = isMerge ? union(this._selections, ids) : [...ids];
    this._syncSelectionUI();
  }

  override onItemElementClick(event: JQuery.ClickEvent): void {
    if (event.isDefaultPrevented()) return;
    const id: string | undefined = event.currentTarget.closest('article')?.dataset.id;
    if (id) this.toggleItemSelected(id);
  }

  /** Deselects a deleted record. Other records are only unloaded to make room for later pages. */
  #onRecordGone({ id, cid }: TarvoBean, _collection: BeanCollection, { method }: SetOptions = {}): void {
    const key = id ?? cid;
    if (method !== 'read' && this._selections.includes(key)) this.toggleItemSelected(key, false);
  }

  // Marks

  override onAfterRender(): void {
    super.onAfterRender();
    this._syncSelectionUI();
    // A fixed set has nothing to load.
    if (this.context.get('skipFetch')) this.setNoRecLabelVisible(!this.collection.length);
  }

  override onItemAdded(record: TarvoBean, collection?: BeanCollection, options?: SetOptions): void {
    super.onItemAdded(record, collection, options);
    this.#markIfChosen(record);
  }

  override onItemChanged(record: TarvoBean): void {
    super.onItemChanged(record);
    this.#markIfChosen(record);
  }

  _syncSelectionUI(): void {
    if (this.mark) this.#setMark(this.$(`.${this.mark.selectedClass}`), false);
    for (const id of this._selections) {
      const record = this.collection.get(id);
      if (record) this.#markIfChosen(record);
    }
  }

  #markIfChosen(record: TarvoBean): void {
    const key = record.id ?? record.cid;
    if (!this._selections.includes(key)) return;
    this.#chosen.set(key, record);
    this.#setMark(this.getListItemEl(record), true);
  }

  #setMark($items: JQuery, isSelected: boolean): void {
    if (!this.mark) return;
    const { markClass, iconOn, iconOff, selectedClass } = this.mark;
    $items.toggleClass(selectedClass, isSelected);
    const $marks = $items.find(`.${markClass}`).removeClass([iconOn, iconOff]);
    $marks.addClass(isSelected ? iconOn : iconOff);
    $items.find('.list-item__title').attr('aria-pressed', String(isSelected));
  }

  // The list only loads records to choose from, so other lists don't need updates from it.
  override publishSyncData(): void {}
}
