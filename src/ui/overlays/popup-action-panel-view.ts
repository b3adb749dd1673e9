import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';

declare module '../component-registry' {
  interface ViewTypes {
    'popup-action-panel': typeof PopupActionPanelView;
  }
}

/** An action, with any other properties that the opener needs. */
export interface PanelAction {
  label: string;
  [member: string]: unknown;
}

export interface PanelData {
  title?: string;
  content?: { text: string; isError?: boolean }[];
  actions?: PanelAction[];
}

export interface PopupActionPanelOptions extends TarvoViewOptions {
  isCollapsible?: boolean;
}

/** A panel of buttons at the bottom of a screen, which can be swiped open and closed. */
export class PopupActionPanelView extends StaticView {
  declare options: PopupActionPanelOptions;
  override _stringType = 'popup-action-panel';
  override template = 'popup-action-panel';
  override className = 'popup-action-panel';
  data: PanelData = {};
  #isExpanded = false;
  #isLocked = false;

  override events(own: DomEvents = {}): DomEvents {
    return super.events({
      swipeUp: () => this.#swipe(true),
      swipeDown: () => this.#swipe(false),
      'click .popup-action-panel__button': this.onActionClick,
      ...own,
    });
  }

  setData(data: PanelData = {}): void {
    this.data = data;
    this.render();
  }

  /** Expands or collapses the panel, and triggers "popup:actions:toggle". */
  toggleVisible(isExpanded: boolean): void {
    if (isExpanded === this.#isExpanded) return;
    this.#isExpanded = isExpanded;
    this.$el.toggleClass('popup-action-panel-visible', isExpanded);
    this.trigger('popup:actions:toggle', isExpanded);
  }

  #swipe(isExpanded: boolean): void {
    if (this.options.isCollapsible !== false) this.toggleVisible(isExpanded);
  }

  onActionClick({ currentTarget }: JQuery.TriggeredEvent): void {
    const action = this.data.actions?.[Number(currentTarget.dataset.index)];
    if (action && !this.#isLocked) this.trigger('popup:actions:click', action);
  }

  // For extensions

  /** Disables or enables the buttons of the panel. */
  toggleLocked(isLocked: boolean): void {
    this.#isLocked = isLocked;
  }
}
