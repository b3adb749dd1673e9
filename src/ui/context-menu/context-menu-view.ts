import { clamp } from 'lodash-es';
import { isDirectionLTR, untilIdle } from '../../app/utils/page';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { keepFocus } from '../keep-focus';
import type { ActionView, RecordAction } from '../record-actions/record-action';
import { recordActionManager } from '../record-actions/record-action-manager';
import { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';
import { fitActions } from './fit-actions';
import { followSideways } from './follow-sideways';

declare module '../component-registry' {
  interface ViewTypes {
    'context-menu': typeof ContextMenuView;
  }
}

/** The list that the menu belongs to. */
export interface MenuOwner extends ActionView {
  el: HTMLElement;
  contextMenuType?: string;
  /** Returns the record of a list item by id. */
  getModel(id: string): TarvoBean | undefined;
}

export interface ContextMenuOptions extends TarvoViewOptions {
  parentView: MenuOwner;
}

interface OpenItem {
  el: HTMLElement;
  record: TarvoBean;
}

/** Dragging further than this opens or closes the menu, in pixels. */
const DECIDING_LENGTH = 30;

/**
 * The actions of a list item. They are hidden beyond the end of the item until the user drags it aside or presses its
 * button. One menu serves a whole list.
 */
export class ContextMenuView extends StaticView {
  declare options: ContextMenuOptions;
  override _stringType = 'context-menu';
  override tagName = 'span';
  #open?: OpenItem;
  #touches?: AbortController;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .context-menu__item': this.onItemClick, keydown: this.#onKeyDown, ...own });
  }

  override initialize(options: ContextMenuOptions): void {
    super.initialize(options);
    this.listenTo(app.events, 'app:orientation:changed', () => this._refresh());
  }

  get #list(): MenuOwner {
    return this.options.parentView;
  }

  /**
   * Width of the visible actions, in pixels. Measured when they are in place: before that, they would start to slide from
   * outside the screen, and a carousel would scroll there when the first one gets the focus.
   */
  get #width(): number {
    return (this.#open && getHost(this.#open.el)?.offsetWidth) ?? 0;
  }

  // Opening and closing

  /** Opens the menu of a list item, and closes the one that is open. */
  override show(el?: HTMLElement, record?: TarvoBean): boolean {
    if (!el || !record) return false;
    if (!this.isItemHasContextMenuOpened(el)) this.#attach(el, record);
    this.#slide(this.#width);
    return this.isOpened();
  }

  #attach(el: HTMLElement, record: TarvoBean, isDrawn = false): void {
    this.hide();
    const host = getHost(el);
    if (!host) return;
    this.#open = { el, record };
    if (!isDrawn || !host.contains(this.el)) this.renderContextMenu(host, record);
    this.listenTo(record, 'change', this._refresh);
    host.classList.add('on');
    el.classList.add('active-list-item');
    app.activeComponents.add(this);
  }

  override hide(): boolean {
    if (!this.#open) return true;
    const { el, record } = this.#open;
    this.#slide(0);
    this.#open = undefined;
    this.stopListening(record);
    // Return the focus to the item's button, where the user came from.
    if (this.el.contains(document.activeElement)) el.querySelector<HTMLElement>('.grip')?.focus();
    getHost(el)?.classList.remove('on');
    el.classList.remove('active-list-item');
    app.activeComponents.remove(this);
    return true;
  }

  onClose(): void {
    this.hide();
  }

  isOpened(): boolean {
    return Boolean(this.#open);
  }

  isItemHasContextMenuOpened(el: HTMLElement): boolean {
    return this.#open?.el === el;
  }

  /** Moves the open item aside by this many pixels. */
  #slide(length: number, isDragged = false): void {
    const { el } = this.#open ?? {};
    if (!el?.classList.contains('has-drag-menu')) return;
    el.classList.toggle('list-item--dragged', isDragged);
    el.style.transform = length ? `translate3d(${isDirectionLTR() ? -length : length}px, 0, 0)` : '';
  }

  // Drawing

  renderContextMenu(host: HTMLElement, record: TarvoBean): void {
    const actions = this.#fitActions(host, record);
    this._renderHtml({
      contextMenuItems: actions,
      isEmptyMenu: !actions.length,
      myFavorite: record.isFavorite(),
      module: record.module,
      // With a single action enough of the item stays visible to recognize it.
      name: actions.length > 1 ? getRecordName(record) : '',
    });
    host.append(this.el);
    // When a list renders its items again, everything inside them loses its events.
    this.delegateEvents();
  }

  /** Renders the open menu again. */
  _refresh(): void {
    const host = this.#open && getHost(this.#open.el);
    if (!this.#open || !host) return;
    const { record } = this.#open;
    const findAgain = (button: Element) => this.$(`[action="${button.getAttribute('action')}"]`).get(0);
    keepFocus(this.$el, () => this.renderContextMenu(host, record), findAgain);
    this.#slide(this.#width);
  }

  /** The actions that fit side by side, plus "More" for the rest. */
  #fitActions(host: HTMLElement, record: TarvoBean): RecordAction[] {
    const actionWidth = Number.parseInt(
      getComputedStyle(document.body).getPropertyValue('--context-item-width'),
      10,
    );
    const room = { itemWidth: getItem({ target: host })?.clientWidth ?? 0, actionWidth };
    const { shown, hidden } = fitActions(this.#getActions(record), room);
    return hidden.length ? [...shown, this.#createMoreAction(hidden)] : shown;
  }

  #getActions(record: TarvoBean): RecordAction[] {
    const { contextMenuType: type = 'context-menu' } = this.#list;
    return recordActionManager.getRecordActions({ view: this.#list, model: record, type });
  }

  #createMoreAction(actions: RecordAction[]): RecordAction {
    return {
      name: 'more',
      types: ['context-menu'],
      label: 'LBL_MORE_BUTTON',
      iconKey: 'actions.more',
      isEnabled: true,
      autoClose: true,
      handler: (_list: MenuOwner, record: TarvoBean) => this.#offer(actions, record),
    };
  }

  // User input

  onItemClick(event: JQuery.ClickEvent): void {
    event.preventDefault();
    event.stopPropagation();
    const name = event.currentTarget.getAttribute('action');
    const { el, record } = this.#open ?? {};
    const host = el && getHost(el);
    if (!host || !record) return;
    const action = this.#fitActions(host, record).find((each) => each.name === name);
    if (!action?.isEnabled) return;
    // Hide the menu first, so that whatever the action opens returns the focus to the item.
    if (action.autoClose && !action.isMultipleChoice) this.hide();
    recordActionManager.callAction(action, this.#list, record);
  }

  #onKeyDown(event: JQuery.KeyDownEvent): void {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    this.hide();
  }

  /** The item's button opens and closes its menu. */
  onGripClick(event: JQuery.TriggeredEvent, record?: TarvoBean): false {
    const item = getItem(event);
    if (item && this.isItemHasContextMenuOpened(item)) this.hide();
    else if (this.show(item, record))
      this.el.querySelector<HTMLElement>('.context-menu__item')?.focus({ preventScroll: true });
    return false;
  }

  onItemLongTap(event: JQuery.TriggeredEvent, record: TarvoBean): void {
    if (!app.platform.android) return;
    this.hide();
    this.showActionSheet(event, record);
  }

  /** Shows all actions for the record of an item. */
  showActionSheet(event: JQuery.TriggeredEvent, record: TarvoBean): void {
    const actions = this.#getActions(record);
    if (actions.length) this.#offer(actions, record, () => this.onCloseActionSheet(getItem(event)));
  }

  onCloseActionSheet(item?: HTMLElement): void {
    item?.classList.remove('selected-item');
  }

  #offer(actions: RecordAction[], record: TarvoBean, onClose?: () => void): void {
    const labels = actions.map(({ label = '' }) => app.lang.get(label, record.module));
    app.dialogs.showActionSheet(labels, {
      title: app.lang.get('LBL_SELECT_ACTION_LABEL'),
      onSelectCb: (index) => {
        // The list may have loaded its records again.
        const present = this.#list.getModel(record.id ?? '') ?? record;
        recordActionManager.callAction(actions[index], this.#list, present);
        onClose?.();
      },
      onCancelCb: onClose,
    });
  }

  // Dragging

  /** Makes the list items draggable. Called each time the list is shown. */
  addTouchEvents(): void {
    if (this.#touches) return;
    this.#touches = new AbortController();
    this.#list.el.addEventListener('pointerdown', this.#onTouch, this.#touches);
  }

  readonly #onTouch = (event: PointerEvent): void => {
    const item = getItem(event);
    const isSelecting = this.#list.el.classList.contains('multi-select--enabled');
    if (!item?.classList.contains('has-drag-menu') || isSelecting) return;
    const wasOpen = this.isItemHasContextMenuOpened(item);
    const direction = isDirectionLTR() ? -1 : 1;
    const findRecord = () => this.#list.getModel(item.dataset.id ?? '');
    let isDrawn = false;
    const touch = followSideways(event, {
      onMove: (distance) => {
        const record = findRecord();
        const length = direction * distance;
        if (!this.isItemHasContextMenuOpened(item) && record && length > 0)
          this.#attach(item, record, isDrawn);
        if (!this.isItemHasContextMenuOpened(item)) return;
        this.#slide(clamp(length + (wasOpen ? this.#width : 0), 0, this.#width), true);
      },
      onEnd: (distance) => {
        if (!this.isItemHasContextMenuOpened(item)) return;
        const length = direction * distance;
        if (wasOpen ? length >= -DECIDING_LENGTH : length > DECIDING_LENGTH) this.#slide(this.#width);
        else this.hide();
      },
    });
    // Draw the menu while the finger rests. Drawn at the first movement, it would let the item start late.
    untilIdle().then(() => {
      // A tap on the item may have closed the list.
      if (touch.aborted || this.disposed || this.#open) return;
      const [host, record] = [getHost(item), findRecord()];
      if (!host || !record) return;
      this.renderContextMenu(host, record);
      isDrawn = true;
    });
  };

  protected override _dispose(): void {
    this.hide();
    this.#touches?.abort();
    super._dispose();
  }
}

/** The list item that contains the target of an event. */
function getItem({ target }: { target?: unknown }): HTMLElement | undefined {
  return (target instanceof Element && target.closest<HTMLElement>('article')) || undefined;
}

/** The element of an item that holds the menu. Null when the item has none. */
function getHost(item: HTMLElement): HTMLElement | null {
  return item.querySelector<HTMLElement>('.menu-container');
}
