import type { ScreenOptions } from '../../app/screens/screen-options';
import { app } from '../../framework/app';
import type { InnerListView } from './inner-list-view';

/** On a tablet, shows in the list which record is open beside it. */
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

  /** A process stands in the list with the step that waits, which has an id of its own. */
  select({ flowId, modelId, parentModelId }: ScreenOptions): void {
    this.#id = flowId ?? modelId ?? parentModelId;
    this.mark();
  }

  /** While records are being selected, the colour stands for the selected ones. */
  mark(): void {
    this.#list.$('.current').removeClass('current');
    const isBesideRecord = app.isTablet && this.#list.options.isRootScreen;
    if (this.#id && isBesideRecord && !this.#list.isSelecting)
      this.#list.getListItemEl(this.#id).addClass('current');
  }
}
