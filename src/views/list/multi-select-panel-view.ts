import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { StaticView } from '../../ui/static-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'multiselect-panel': typeof MultiSelectPanelView;
  }
}

/**
 * The bar above a list in selection mode. It fires "multiselect:toggle" with false to end the mode, and
 * "multiselect:select:show" to show the actions for the selected records.
 */
export class MultiSelectPanelView extends StaticView {
  override _stringType = 'multiselect-panel';
  override template = 'multiselect-panel';
  override className = 'view__multiselect-panel';
  #selection?: BeanCollection;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .multiselect-panel__btn--cancel': () => this.trigger('multiselect:toggle', false),
      'click .multiselect-panel__btn--actions': () => this.trigger('multiselect:select:show'),
      ...own,
    });
  }

  /** Shows the bar with the number of selected records, or hides it. */
  onToggleMultiSelectMode(isOn: boolean, { collection }: { collection?: BeanCollection }): void {
    if (this.#selection) this.stopListening(this.#selection);
    this.#selection = isOn ? collection : undefined;
    if (this.#selection) this.listenTo(this.#selection, 'all', this.updateTitle);
    this.updateTitle();
    this.$el.toggleClass('view__multiselect-panel--visible', isOn);
  }

  updateTitle(): void {
    const count = this.#selection?.length ?? 0;
    const label = count === 1 ? 'LBL_ACTIONS_SELECTION_COUNT_SINGLE' : 'LBL_ACTIONS_SELECTION_COUNT_MULTIPLE';
    this.$('.multiselect-panel__title').text(app.lang.get(label, undefined, { count }));
  }
}
