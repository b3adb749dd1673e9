import type { LayoutClass, ViewClass } from '../../framework/components/view-manager';
import type { Context } from '../../framework/records/context';
import type { HeaderConfig } from './header-config';
import type { ScreenLayout } from './screen-layout';

type Many<Item> = Item | Item[];

/** Values that a screen is opened with and that all its components share, one-shot handlers for example. */
export type ScreenData = Record<string, unknown>;

/** What happened in a phone call that is to be logged. */
export interface CallData {
  direction?: string;
  startDate?: string;
  durationHours?: string;
  durationMinutes?: string;
  status?: string;
  /** The call took place; otherwise one is planned. */
  logCall: boolean;
}

/** The part of the screen options that an address stands for. */
export interface ScreenPlace {
  /** From where the screen was opened, "Search" for example; empty at the top. */
  root?: string;
  module?: string;
  modelId?: string;
  /** "create", "edit", "associate", "createCall", "related-maps" ... */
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

/** What a screen is loaded from: made of an address by its route, or of a request by the controller. */
export interface ScreenOptions extends ScreenPlace {
  data?: ScreenData;
  callData?: CallData;
  /** Lies over the present screen, which comes back when it is closed; no address leads to it. */
  isDynamic?: boolean;
  /** Covers both panes of a tablet. */
  fullScreen?: boolean;
  /** Covers the list beside the screen on a tablet. */
  applyMaskToList?: boolean;
  /** False: the screen loads its data itself. */
  isInitialLoadEnabled?: boolean;
  /** The panes' layouts, where they don't follow from the place. */
  layouts?: Many<LayoutDefinition | ScreenLayoutClass>;
  views?: Many<ViewClass>;
  /** The create screen is for a call that took place. */
  isLoggingCall?: boolean;
  /** Values of the record that the screens before show already. */
  propagatingData?: Record<string, unknown>;
}

/** A pane of the page, and the layout that it shows. */
export interface PaneHolder {
  el: HTMLElement;
  layoutRef: ScreenLayout | null;
}

export type PaneName = 'root' | 'record';

/** A layout class can say that one layout of it serves every time, and whether its header has a save button. */
export type ScreenLayoutClass = LayoutClass & {
  config?: { enableCache?: boolean; header?: { buttons?: { save?: boolean } } };
  _layoutId?: string;
};

/** A view by its name, with the module whose own view comes first. */
export interface ViewPlace {
  baseType: string;
  module?: string;
}

/** What a layout shows. The members reach the layout and its views as their options. */
interface LayoutMembers {
  /** Name of the layout's class and metadata. */
  name?: string;
  type?: string | LayoutClass;
  /** The layout's class, where a caller chose the layout instead of leaving it to the place. */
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
  /** Several records can be chosen. */
  multiselect?: boolean;
  /** Kind of screen: "list", "detail", "edit" ... */
  baseType?: string;
  /** Variant of it, "relationships" for example. */
  subType?: string;
  views?: Many<ViewClass | string | ViewPlace>;
  initOptions?: Record<string, unknown>;
  /** Used in place of a context made for the screen. */
  context?: Context;
  data?: ScreenData;
  headerConfig?: HeaderConfig;
  /** Built anew each time. */
  cacheDisabled?: boolean;
  /** A cover fades away while the screen appears. */
  animateRender?: boolean;
  fullScreen?: boolean;
  isDynamic?: boolean;
  isRootScreen?: boolean;
  isRecordScreen?: boolean;
  isRecordVisible?: boolean;
  isLoggingCall?: boolean;
  [member: string]: unknown;
}

/** What one pane of a screen shows. */
export interface LayoutDefinition extends LayoutMembers {
  /** The pane, where it doesn't follow from the screen. */
  appendTo?: PaneName;
}

/** What the panes show. On a phone only one of them is there. */
export interface Panes {
  root?: LayoutDefinition;
  record?: LayoutDefinition;
}

/** A layout definition that has its place on the page. */
export interface PlacedDefinition extends LayoutMembers {
  appendTo: PaneHolder;
}

/** A view to show, with what it needs. */
export interface ViewRequest {
  view: ViewClass;
  initOptions?: Record<string, unknown>;
  data?: ScreenData;
  context?: Context;
  headerConfig?: HeaderConfig;
}

interface CommonRequest {
  isDynamic?: boolean;
  fullScreen?: boolean;
  applyMaskToList?: boolean;
  isInitialLoadEnabled?: boolean;
  action?: string;
}

/** A screen to open that no address describes. */
export type ScreenRequest =
  | ViewClass
  | (ViewRequest & CommonRequest & { baseType?: string; module?: string })
  /** The second view stands in the list pane of a tablet. */
  | ({ primary: ViewRequest; secondary?: ViewRequest; view?: undefined } & CommonRequest);
