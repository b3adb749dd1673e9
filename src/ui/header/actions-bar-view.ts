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
  extraCss?: string;
  /** A line between two actions, in place of an action. */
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

  setActions(_actions: BarAction[] = []): void {}
}
