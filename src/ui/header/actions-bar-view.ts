import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';

declare module '../component-registry' {
  interface ViewTypes {
    'actions-bar': typeof ActionsBarView;
  }
}

export interface BarAction {
  /** Label key. */
  label?: string;
  /** Path of the icon in the configuration. */
  icon?: string;
  /** Label key that describes an icon without a label. */
  description?: string;
  /** Replaces the default class of the actions. */
  extraCss?: string;
  /** A separator line instead of an action. */
  isSeparator?: boolean;
  handler?(): void;
  /** The event that the bar triggers after the handler. */
  triggerEvent?: string;
}

export interface ActionsBarOptions extends TarvoViewOptions {
  actions?: BarAction[];
  itemsExtraCss?: string;
}

/** A bar of actions at the foot of a view. */
export class ActionsBarView extends StaticView {
  declare options: ActionsBarOptions;
  override _stringType = 'actions-bar';
  override className = 'actions-bar';
  actions: BarAction[] = [];
  itemsExtraCss = '';

  override initialize(options: ActionsBarOptions): void {
    super.initialize(options);
    this.actions = options.actions ?? [];
    this.itemsExtraCss = options.itemsExtraCss ?? '';
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .action': this.onActionClick, ...own });
  }

  onActionClick({ currentTarget }: JQuery.ClickEvent): void {
    const action = this.actions[currentTarget.dataset.index];
    action?.handler?.();
    if (action?.triggerEvent) this.trigger(action.triggerEvent);
  }

  // For extensions

  setActions(actions: BarAction[] = []): void {
    this.actions = actions;
    if (this._rendered) this.render();
  }
}
