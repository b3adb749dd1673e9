import { logError } from '../../app/logger';
import { reloadLayouts } from '../../app/screens/layout-loading';
import type { ScreenOptions } from '../../app/screens/screen-options';
import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { isSameVersion } from '../../framework/records/record-versions';
import type { InnerListView } from './inner-list-view';

/** On a tablet, highlights the record in the list that is open next to it, and keeps that as new as the list. */
export class CurrentRecord {
  readonly #list: InnerListView;
  #id?: string;
  /** The list had the record when it was last loaded, or when the user opened the record. */
  #wasListed = false;

  constructor(list: InnerListView) {
    this.#list = list;
    if (app.isTablet) list.listenTo(app.events, 'app:view:change', this.#onScreenChange);
  }

  readonly #onScreenChange = (screen: ScreenOptions): void => {
    this.#list.trigger('multiselect:toggle', false);
    if (!screen.isDynamic) this.select(screen);
  };

  /** The list shows a process by its waiting step, which has its own id. */
  select({ flowId, modelId, parentModelId }: ScreenOptions): void {
    this.#id = flowId ?? modelId ?? parentModelId;
    this.#wasListed = Boolean(this.#id && this.#list.collection.get(this.#id));
    this.mark();
  }

  /** The list has loaded again. It may tell that somebody else has changed or deleted the record. */
  follow(): void {
    // The device has no news, and may not even have the record.
    if (!this.#isBesideRecord || !isOnline()) return;
    const { layoutManager } = app.controller;
    const layout = layoutManager.getRecordLayout();
    const record = layout?.model;
    // Otherwise it is still loading, or a new one.
    if (!layout || !record?.has('date_modified')) return;
    const item = this.#list.collection.get(record);
    const isNews = item ? !isSameVersion(item.attributes, record.attributes) : this.#wasListed;
    this.#wasListed = Boolean(item);
    if (!isNews) return;
    layoutManager.invalidateLayouts({ detail: [{ module: record.module, modelId: record.id }] });
    // A form compares the versions when the user saves.
    if (layout.getDefinition().baseType === 'detail') reloadLayouts([layout]).catch(logError);
  }

  get #isBesideRecord(): boolean {
    return Boolean(app.isTablet && this.#list.options.isRootScreen);
  }

  /** In selection mode, the color marks the selected records instead. */
  mark(): void {
    this.#list.$('.current').removeClass('current').find('.list-item__title').removeAttr('aria-current');
    if (!this.#id || !this.#isBesideRecord || this.#list.isSelecting) return;
    const $item = this.#list.getListItemEl(this.#id).addClass('current');
    $item.find('.list-item__title').attr('aria-current', 'true');
  }
}
