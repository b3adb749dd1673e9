import $ from 'jquery';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { InnerListView } from './inner-list-view';

/** Milliseconds in which the items make room for their marks. */
const TRANSITION_TIME = 300;
const OVERLAY = 'list-multi-select';
const RECORD_OVERLAY = 'list-multi-select--content';
const SELECTED = 'list-item--multi-selected';

/** The state of a list in which a tap selects a record instead of opening it. Its owner keeps the selection. */
export class MultiSelectMode {
  readonly #list: InnerListView;
  #selection?: BeanCollection;

  constructor(list: InnerListView) {
    this.#list = list;
  }

  get isOn(): boolean {
    return this.#selection !== undefined;
  }

  /** Starts with the records that are selected already; without a selection it ends. */
  toggle(selection?: BeanCollection): void {
    if (this.isOn === Boolean(selection)) return;
    this.#selection = selection;
    this.mark();
    this.#coverRecord(Boolean(selection));
    // The items move: a tap could meet the wrong one.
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
    this.#list.$(`.${SELECTED}`).removeClass(SELECTED);
    for (const record of this.#selection?.models ?? []) this.#list.getListItemEl(record).addClass(SELECTED);
  }

  /** A new item can be of a record that is selected. */
  markNew(record: TarvoBean): void {
    if (this.#selection?.get(record.id)) this.#list.getListItemEl(record).addClass(SELECTED);
  }

  /** Selects or deselects an item; true when it is selected now. */
  flip($item: JQuery): boolean {
    return $item.toggleClass(SELECTED).hasClass(SELECTED);
  }

  /** On a tablet, the record beside the list waits. */
  #coverRecord(isCovered: boolean): void {
    app.overlayManager.hide(RECORD_OVERLAY);
    if (!isCovered || !app.controller.layoutManager.recordLayout.layoutRef) return;
    app.overlayManager.show(RECORD_OVERLAY, {
      $appendTo: $('#content-child'),
      isInert: true,
      templateOptions: { additionalClass: 'overlay--visible' },
    });
  }
}
