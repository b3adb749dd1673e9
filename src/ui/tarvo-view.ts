import type { DomEvents } from '../framework/components/component';
import { View, type ViewOptions } from '../framework/components/view';
import type { AppEvents } from '../framework/event-hub';
import type { ViewField, ViewMetadata } from '../framework/metadata/metadata-types';
import type { Context } from '../framework/records/context';
import type { ComponentAction } from './component-actions';

/** Steps in the life of a view at which the opener of a screen can put in a handler of its own. */
export type LifecycleStep = 'onBeforeRender' | 'onAfterRender' | 'onAfterShow' | 'onDetachFromDom';

/** Handles a step of one view of the screen; a true answer, or a promise of one, uses the handler up. */
export type OneShotHandler = (view: TarvoView) => unknown;

/** What all views of a screen share. */
export type ScreenData = { [Step in LifecycleStep]?: OneShotHandler } & Record<string, unknown>;

/** Events of the whole app that a component hears while it is on show. */
export type GlobalEvents = { [Name in keyof AppEvents]?: (...args: AppEvents[Name]) => void };

/** What the app's views are made with: the members of their screen's definition, and these. */
export interface TarvoViewOptions extends ViewOptions {
  data?: ScreenData;
  /** False keeps calculated fields and dependencies out of the view. */
  korvelLogicEnabled?: boolean | null;
  /** What the navigation is told as the cause when a link of this view is followed. */
  navigationName?: string;
  initOptions?: { populateListFields?: string[]; [member: string]: unknown };
  onPullDownToRefresh?: () => unknown;
  getDisplayFields?: (defaultFields: ViewField[], conditionalFields: ViewField[] | null) => ViewField[];
  globalEvents?: GlobalEvents;
}

/** Views by the value of the field that chooses among them: field name to value to view. */
export type DropdownViews = Record<string, Record<string, ViewMetadata>>;

/** The view that every screen of the app is built of. */
export declare class TarvoView extends View {
  options: TarvoViewOptions;
  /** The view's own type name, by which its metadata is found. */
  _stringType: string;
  navigationName?: string;
  populateListFields?: string[];
  displayFields: ViewField[];
  defaultMetaFields: ViewField[];
  conditionalFields: ViewField[] | null;
  _rendered: boolean;

  globalEvents(): GlobalEvents;
  bindGlobalEvents(): void;
  unbindGlobalEvents(): void;
  override events(own?: DomEvents): DomEvents;

  /** The context that the view works in; a view with data of its own makes one here. */
  initViewContext(options: TarvoViewOptions): Context | undefined;
  /** Name by which the server knows which fields to send, "list" for example. */
  getDataView(options: TarvoViewOptions): string | null;
  setDataView(name: string | null): void;
  getDisplayFields(): ViewField[];
  getFullFieldList(): string[];
  getContextFields(): string[] | undefined;
  setContextFields(names?: string[]): void;
  isEditView(): boolean;

  onBeforeRender(): void;
  onAfterRender(): void;
  onAfterShow(): void;
  onDetachFromDom(): void;
  onAppPause(): void;
  onAppResume(): void;
  onHeaderClick(): void;
  /** True when the view did something with the device's Back button. */
  handleBackButtonAction(): boolean;
  /** Aborts what the view is loading; true when there was something. */
  abortActiveRequests(): boolean;

  /** Asks the screen to do something. */
  propagateComponentAction(action: ComponentAction): void;
  /** Calls the view's own handler, when it has one. */
  handleComponentAction(handlerName: string, options?: unknown): unknown;
}
