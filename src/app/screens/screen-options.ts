import type { LayoutClass, ViewClass } from '../../framework/components/view-manager';
import type { Context } from '../../framework/records/context';
import type { HeaderConfig } from './header-config';
import type { ScreenLayout } from './screen-layout';

type Many<Item> = Item | Item[];

/**
 * Opens a screen on top of another one again, after the app has closed both of them: the session has expired, or the app
 * has got other metadata. Only uses plain data, because the views and records of that time are gone.
 */
export type OpenAgain = () => unknown;

/** Values passed to a screen and shared by all its components, for example one-time callbacks. */
export type ScreenData = Record<string, unknown>;

/** Details of a phone call to log. */
export interface CallData {
  direction?: string;
  startDate?: string;
  durationHours?: string;
  durationMinutes?: string;
  status?: string;
  /** True if the call took place, false if it is planned. */
  logCall: boolean;
}

/** The part of the screen options that comes from the address. */
export interface ScreenPlace {
  /** From where the screen was opened, for example "Search". Empty at the top level. */
  root?: string;
  module?: string;
  modelId?: string;
  /** "create", "edit", "associate", "createCall", "related-maps" and so on. */
  action?: string;
  link?: string;
  parentModule?: string;
  parentModelId?: string;
  parentModelName?: string;
  dashboardId?: string;
  dashletId?: string;
  parentDashboardId?: string;
  parentDashletId?: string;
  /** The list of related records from which a dashboard was opened. */
  linkParentModule?: string;
  linkParentModelId?: string;
  moduleLink?: string;
  flowId?: string;
}

/** Everything needed to load a screen. Comes from the route of an address, or from a request to the controller. */
export interface ScreenOptions extends ScreenPlace {
  data?: ScreenData;
  callData?: CallData;
  /** Opens on top of the current screen, which returns when this one closes. It has no address. */
  isDynamic?: boolean;
  /** Covers both panes of a tablet. */
  fullScreen?: boolean;
  /** Covers the list beside the screen on a tablet. */
  applyMaskToList?: boolean;
  /** False if the screen loads its data itself. */
  isInitialLoadEnabled?: boolean;
  /** The layouts of the panes, if they can't be derived from the place. */
  layouts?: Many<LayoutDefinition | ScreenLayoutClass>;
  views?: Many<ViewClass>;
  /** The create screen logs a finished call. */
  isLoggingCall?: boolean;
  /** Values of the record that the previous screens already show. */
  propagatingData?: Record<string, unknown>;
}

/** A pane of the page, and the layout that it shows. */
export interface PaneHolder {
  el: HTMLElement;
  layoutRef: ScreenLayout | null;
}

export type PaneName = 'root' | 'record';

/** A layout class. It can declare that a single layout is always reused, and whether its header has a save button. */
export type ScreenLayoutClass = LayoutClass & {
  config?: { enableCache?: boolean; header?: { buttons?: { save?: boolean } } };
  _layoutId?: string;
};

/** A view by name. The view of the given module takes precedence. */
export interface ViewPlace {
  baseType: string;
  module?: string;
}

/** What a layout shows. The layout and its views receive these members as options. */
interface LayoutMembers {
  /** Name of the layout's class and metadata. */
  name?: string;
  type?: string | LayoutClass;
  /** Set if the caller chose the layout class directly. */
  layoutClass?: ScreenLayoutClass;
  module?: string;
  modelId?: string;
  link?: string;
  parentModule?: string;
  parentModelId?: string;
  dashboardId?: string;
  dashletId?: string;
  create?: boolean;
  /** Shows records of several modules. */
  mixed?: boolean;
  /** The user can choose several records. */
  multiselect?: boolean;
  /** Kind of screen: "list", "detail", "edit" and so on. */
  baseType?: string;
  /** Variant of the kind, for example "relationships". */
  subType?: string;
  views?: Many<ViewClass | string | ViewPlace>;
  initOptions?: Record<string, unknown>;
  /** Replaces the context that the screen would create. */
  context?: Context;
  data?: ScreenData;
  headerConfig?: HeaderConfig;
  /** Rebuilds the layout each time. */
  cacheDisabled?: boolean;
  /** Shows the screen under a cover that fades away. */
  animateRender?: boolean;
  fullScreen?: boolean;
  isDynamic?: boolean;
  isRootScreen?: boolean;
  isRecordScreen?: boolean;
  isRecordVisible?: boolean;
  isLoggingCall?: boolean;
  openAgain?: OpenAgain;
  returnsWithBack?: boolean;
  [member: string]: unknown;
}

/** What one pane of a screen shows. */
export interface LayoutDefinition extends LayoutMembers {
  /** The pane, if it can't be derived from the screen. */
  appendTo?: PaneName;
}

/** What each pane shows. A phone has only one of them. */
export interface Panes {
  root?: LayoutDefinition;
  record?: LayoutDefinition;
}

/** A layout definition with its pane on the page. */
export interface PlacedDefinition extends LayoutMembers {
  appendTo: PaneHolder;
}

/** A view to show, with its options. */
export interface ViewRequest {
  view: ViewClass;
  initOptions?: Record<string, unknown>;
  data?: ScreenData;
  context?: Context;
  headerConfig?: HeaderConfig;
  /** How a screen on top of another one opens again. `openOnTop` adds it. */
  openAgain?: OpenAgain;
  /**
   * The same request opens the screen again, also when the user comes back from another one that they have opened there. It has
   * to consist of plain data.
   */
  returnsWithBack?: boolean;
}

interface CommonRequest {
  isDynamic?: boolean;
  fullScreen?: boolean;
  applyMaskToList?: boolean;
  isInitialLoadEnabled?: boolean;
  action?: string;
}

/** A request to open a screen without an address. */
export type ScreenRequest =
  | ViewClass
  | (ViewRequest & CommonRequest & Pick<LayoutDefinition, 'baseType' | 'module' | 'mixed'>)
  /** On a tablet, the second view goes to the list pane. */
  | ({ primary: ViewRequest; secondary?: ViewRequest; view?: undefined } & CommonRequest);
