import type { ScreenOptions } from '../../app/screens/screen-options';
import { app } from '../../framework/app';
import type { InnerListView } from './inner-list-view';

/** On a tablet, highlights the record in the list that is open next to it. */
export class CurrentRecord {
  readonly #list: InnerListView;
  #id?: string;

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
    this.mark();
  }

  /** In selection mode, the color marks the selected records instead. */
  mark(): void {
    this.#list.$('.current').removeClass('current').find('.list-item__title').removeAttr('aria-current');
    const isBesideRecord = app.isTablet && this.#list.options.isRootScreen;
    if (!this.#id || !isBesideRecord || this.#list.isSelecting) return;
    const $item = this.#list.getListItemEl(this.#id).addClass('current');
    $item.find('.list-item__title').attr('aria-current', 'true');
  }
}
