import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewClass } from '../../framework/components/view-manager';
import type { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';

/** An action for a view, offered in its tab. */
export interface TabAction {
  /** Path of the icon in the configuration, such as "actions.more". */
  iconKey?: string;
  /** Label key of the text for screen readers. */
  label?: string;
  handler: () => void;
}

/** One of the views that a switcher offers. */
export interface SwitcherEntry {
  /** A label key or plain text. */
  title?: string;
  index: number;
  tabActions?: TabAction[];
}

/** Which view to show, and how. Other properties are for the switcher. */
export interface SwitchOptions {
  index: number;
  /** Don't reload the data of the view. */
  skipLoad?: boolean;
  loadParams?: LoadOptions;
  /** Show the new view without an animation. */
  disableAnimation?: boolean;
  [member: string]: unknown;
}

/** The options that a container passes to its switcher. */
export interface SwitcherOptions extends TarvoViewOptions {
  views?: SwitcherEntry[];
  activeIndex?: number;
  isRecordDashboard?: boolean;
}

/** Lets the user choose the visible view of a container. Triggers "view:switch" with the choice. */
export interface Switcher extends StaticView {
  /** Class for the element that contains the switcher. */
  parentCss: string;
  /** ARIA role of the views, such as "tabpanel". */
  panelRole?: string;
  /** Marks the entry of the visible view. */
  syncActive(options: SwitchOptions): void;
  /** Shows a text next to an entry, such as a count. An empty text hides it. */
  updateSubtext(index: number, text: string | number): void;
}

export type SwitcherClass = ViewClass<Switcher>;

/** Which switcher a container uses. */
export type SwitcherDescriptor = SwitcherClass | { switcherType: SwitcherClass; options?: SwitcherOptions };
