import type { HelperOptions } from 'handlebars';
import $ from 'jquery';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { findSuccessor, getPlace, noteSuccessor } from '../../ui/keep-focus';
import { componentHelpers } from '../../ui/template-helpers/component-helpers';
import type { InnerListView } from './inner-list-view';
import { baseProvider } from './item-data/base-provider';
import type { ListItemDataProvider } from './item-data/list-item-data-provider';

/** The items of a list on the screen. Adds, redraws and removes the item of a single record. */
export class ListItems {
  readonly #list: InnerListView;

  constructor(list: InnerListView) {
    this.#list = list;
  }

  #getProvider(record?: TarvoBean): ListItemDataProvider {
    return app.listItemDataProviders.storage[this.#list.getListItemDataProvider(record)] ?? baseProvider;
  }

  /** Finds the record of an item by the id in its markup. */
  getRecord(itemId: string): TarvoBean | undefined {
    return this.#list.collection.get(this.#getProvider().extractId(itemId));
  }

  /** Finds the element of a record, given the record or its id. The result may be empty. */
  find(record: TarvoBean | string): JQuery {
    const known = typeof record === 'string' ? this.#list.collection.get(record) : record;
    const id = known ? this.#getProvider(known).buildId(known) : '';
    return this.#list.$(`.items > [data-id="${CSS.escape(id)}"]`);
  }

  add(record: TarvoBean, isFirst: boolean): void {
    const $items = this.#list.findPart('.items');
    this.#draw(record, ($item) => (isFirst ? $items.prepend($item) : $items.append($item)));
  }

  remove(record: TarvoBean): void {
    this.keepFocus(() => this.find(record).remove());
    this.#disposeFieldsOf(record);
  }

  /** Redraws an item except for its menu, which may be open. */
  redraw(record: TarvoBean): void {
    const $item = this.find(record);
    if (!$item.length) return;
    this.#disposeFieldsOf(record);
    this.keepFocus(() => {
      $item.children().not('.menu-container').remove();
      this.#draw(record, ($fresh) => $item.prepend($fresh.children().not('.menu-container')));
    });
  }

  /**
   * Draws items again, or removes some. Keyboards and screen readers stay at the same control of the same record. If that has
   * left the list, they go on at the next one.
   */
  keepFocus(draw: () => void): void {
    const { el } = this.#list;
    const control = getPlace();
    const item = el.contains(control) && control.closest<HTMLElement>('.items > [data-id]');
    if (!item) {
      draw();
      return;
    }
    const items = findItems(el);
    const place = items.indexOf(item);
    const index = findControls(item).indexOf(control as HTMLElement);
    noteSuccessor(control, () => {
      const present = new Map(findItems(el).map((each) => [each.dataset.id, each]));
      const isThere = ({ dataset }: HTMLElement) => present.has(dataset.id);
      const next = items.slice(place).find(isThere) ?? items.slice(0, place).findLast(isThere);
      const controls = findControls(present.get(next?.dataset.id));
      const successor = next === item ? controls[index] : controls[0];
      return successor ?? el.closest('.layout__def')?.querySelector('h1') ?? undefined;
    });
    draw();
    if (document.activeElement === document.body) findSuccessor(control)?.focus({ preventScroll: true });
  }

  #draw(record: TarvoBean, place: ($item: JQuery) => void): void {
    const list = this.#list;
    const lastFieldId = app.view.getFieldId();
    const markup = componentHelpers.listItems([record], list, { hash: {} } as HelperOptions);
    place($(String(markup)));
    for (const [id, field] of list.fields) if (id > lastFieldId) list._renderField(field);
  }

  #disposeFieldsOf(record: TarvoBean): void {
    const { fields } = this.#list;
    for (const [id, field] of fields) {
      if (field.model !== record) continue;
      field.dispose();
      fields.delete(id);
    }
  }
}

const findItems = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>('.items > [data-id]')];

const findControls = (item?: HTMLElement) => [...(item?.querySelectorAll<HTMLElement>('a, button') ?? [])];
