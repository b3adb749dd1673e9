import type { LoadOptions } from '../../framework/components/load-context';
import type { ViewClass } from '../../framework/components/view-manager';
import type { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';

/** Something that can be done with a view from its tab. */
export interface TabAction {
  /** Path of the icon in the configuration, "actions.more" for example. */
  iconKey?: string;
  /** Key of the text that a screen reader speaks. */
  label?: string;
  handler: () => void;
}

/** One of the views that a switcher offers. */
export interface SwitcherEntry {
  /** A label key, or the text itself. */
  title?: string;
  index: number;
  tabActions?: TabAction[];
}

/** Which view to show, and how. Further members are for the switcher. */
export interface SwitchOptions {
  index: number;
  /** Leaves the data of the view as it is. */
  skipLoad?: boolean;
  loadParams?: LoadOptions;
  /** Shows the new view at once. */
  disableAnimation?: boolean;
  [member: string]: unknown;
}

/** What a container makes its switcher with. */
export interface SwitcherOptions extends TarvoViewOptions {
  views?: SwitcherEntry[];
  activeIndex?: number;
  isRecordDashboard?: boolean;
}

/** Lets the user choose which view of a container to see. Sends "view:switch" with the choice. */
export interface Switcher extends StaticView {
  /** Class for the element that holds the switcher. */
  parentCss: string;
  /** What the views are to a screen reader, "tabpanel" for example. */
  panelRole?: string;
  /** Marks the entry of the view on show. */
  syncActive(options: SwitchOptions): void;
  /** Shows a text with an entry, a count for example. */
  updateSubtext(index: number, text: string | number): void;
}

export type SwitcherClass = ViewClass<Switcher>;

/** Which switcher a container is to have. */
export type SwitcherDescriptor = SwitcherClass | { switcherType: SwitcherClass; options?: SwitcherOptions };
