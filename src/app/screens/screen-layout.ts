import type { Layout, LayoutOptions } from '../../framework/components/layout';
import type { View } from '../../framework/components/view';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ComponentHeaderConfig, HeaderConfig } from './header-config';
import type { ReloadParams } from './layout-invalidation';
import type { Leavable } from './leave-check';
import type { PlacedDefinition } from './screen-options';

/** How the cover of a pane fades. Times are in milliseconds. */
export interface FadeTiming {
  preAnimationDelay: number;
  animationLength: number;
}

/** How a cached layout appears: under a cover that fades away, or at once. */
export interface RenderOptions {
  animation?: FadeTiming & { enabled?: boolean };
}

/** A view of a screen, with the members that the layout manager and the controller use. */
export interface ScreenComponent extends View {
  _stringType: string;
  headerConfig?: ComponentHeaderConfig;
  isEditView(): boolean;
  /** Returns true if the view has handled the device's Back button. */
  handleBackButtonAction(): boolean;
}

/** The header view of a screen. */
export interface ScreenHeader extends ScreenComponent {
  config: HeaderConfig;
  setConfig(config: HeaderConfig, options?: { isMerge?: boolean }): void;
  setTitle(title: string): void;
  setSubtitle(subtitle: string): void;
  setQuickActionIcon(iconKey: string): void;
  setButtonVisible(buttons: Record<string, boolean>): void;
  setSaveBtnLabel(labelKey: string): void;
}

/** The members of the screen's definition, and the definition itself. */
export interface ScreenLayoutOptions extends LayoutOptions {
  /** The latest definition with which the layout was shown. */
  def: PlacedDefinition;
  baseType?: string;
  subType?: string;
  link?: string;
  views?: PlacedDefinition['views'];
  initOptions?: PlacedDefinition['initOptions'];
  data?: PlacedDefinition['data'];
}

/** The layout of one pane, with the state that the layout manager and the controller need. */
export interface ScreenLayout extends Layout, Leavable {
  options: ScreenLayoutOptions;
  model?: TarvoBean;
  _components: ScreenComponent[];
  _header?: ScreenHeader;
  /** The layout has been rendered. It keeps its markup from then on. */
  isDrawn: boolean;
  /** Set if the data of the layout has changed elsewhere. */
  needLoadParams?: ReloadParams;
  /** Covers the list beside it, even when it is shown again. */
  _applyMaskToList: boolean;
  addHeader(header: ScreenHeader): void;
  /** Returns the first view that isn't the header. */
  getMainView(): ScreenComponent | undefined;
  renderFromCache(options: RenderOptions): void;
  /**
   * Updates all dates if the day or the time zone has changed, and returns whether it has. Keeps what the user has
   * entered. A hidden layout updates its dates when it returns.
   */
  updateDates(): boolean;
  onAfterShow(): void;
  /** Moves the focus here, for keyboards and screen readers. */
  takeFocus(): void;
  onDetachFromDom(): void;
  onAppPause(): void;
  onAppResume(): void;
  getDefinition(): PlacedDefinition;
  /** Applies the definition and the shared data of a new visit. */
  setDefinition(definition: PlacedDefinition): void;
  /** Returns the data that the layout has of a record. */
  getDataById(id: string): Attributes | null;
  /** Frees memory but keeps the layout. */
  clean?(): void;
}
