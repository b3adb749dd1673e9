import $ from 'jquery';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { SetOptions } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { InnerListView } from './inner-list-view';
import { isPageLoad, isUnloading } from './list-pages';

/** How long the list ignores taps when the mode changes, in milliseconds. */
const TRANSITION_TIME = 300;
const OVERLAY = 'list-multi-select';
const RECORD_OVERLAY = 'list-multi-select--content';
const SELECTED = 'list-item--multi-selected';

/** The mode in which a tap selects a record instead of opening it. The list's screen stores the selection. */
export class MultiSelectMode {
  readonly #list: InnerListView;
  #selection?: BeanCollection;
  readonly #unloaded = new Set<string>();

  constructor(list: InnerListView) {
    this.#list = list;
  }

  get isOn(): boolean {
    return this.#selection !== undefined;
  }

  /** Turns the mode on with the records that are already selected, or off if there is no selection. */
  toggle(selection?: BeanCollection): void {
    if (this.isOn === Boolean(selection)) return;
    this.#selection = selection;
    this.#unloaded.clear();
    this.mark();
    this.#coverRecord(Boolean(selection));
    // The finger that has held an item may still be leaving it.
    app.overlayManager.show(OVERLAY);
    const $listing = this.#list.$('.listing').addClass('listing--animate');
    setTimeout(() => {
      $listing.removeClass('listing--animate');
      app.overlayManager.hide(OVERLAY);
    }, TRANSITION_TIME);
  }

  /** Shows which items are selected. */
  mark(): void {
    this.#list.$el.toggleClass('multi-select--enabled', this.isOn);
    this.#setSelected(this.#list.$(`.${SELECTED}`), false);
    for (const record of this.#selection?.models ?? [])
      this.#setSelected(this.#list.getListItemEl(record), true);
  }

  /** The selected records that the list has unloaded or not loaded yet. */
  get unloaded(): string[] {
    return [...this.#unloaded].filter((id) => this.#selection?.get(id) && !this.#list.collection.get(id));
  }

  /** The records of the list were replaced. */
  dropMissing(options: SetOptions): void {
    const { collection } = this.#list;
    // The user may have selected all records of the list, also those that it hasn't loaded yet.
    const former = isPageLoad(options) ? options.previousModels : undefined;
    const known = Array.isArray(former) ? former : this.#selection?.models;
    const missing = known?.filter(({ id }) => !collection.get(id)) ?? [];
    // The phone may have shown records that are on a later page of the server's list.
    const canFollow = !isPageLoad(options) && collection.hasMoreRecords();
    this.drop(missing, canFollow || isUnloading(options));
  }

  /** Deselects records that have left the list: an action would hit them unseen. */
  drop(missing: TarvoBean[], isUnloaded: boolean): void {
    for (const record of missing.filter(({ id }) => this.#selection?.get(id))) {
      if (isUnloaded) this.#unloaded.add(record.id ?? '');
      else this.#list.trigger('multiselect:remove', record);
    }
  }

  /** The item that has just been drawn may belong to a selected record. */
  markDrawn(record: TarvoBean): void {
    if (this.#selection?.get(record.id)) this.#setSelected(this.#list.getListItemEl(record), true);
  }

  /** Toggles an item. Returns true if it is now selected. */
  flip($item: JQuery): boolean {
    const isSelected = !$item.hasClass(SELECTED);
    this.#setSelected($item, isSelected);
    return isSelected;
  }

  #setSelected($items: JQuery, isSelected: boolean): void {
    $items
      .toggleClass(SELECTED, isSelected)
      .find('.list-item__multi-select')
      .attr('aria-pressed', String(isSelected));
  }

  /** On a tablet, blocks the record next to the list. A report's list takes the place of that record. */
  #coverRecord(isCovered: boolean): void {
    app.overlayManager.hide(RECORD_OVERLAY);
    const $pane = $('#content-child');
    const isBesideList =
      app.controller.layoutManager.recordLayout.layoutRef && !$pane.has(this.#list.el).length;
    if (!isCovered || !isBesideList) return;
    app.overlayManager.show(RECORD_OVERLAY, {
      $appendTo: $pane,
      isInert: true,
      templateOptions: { additionalClass: 'overlay--visible' },
    });
  }
}
