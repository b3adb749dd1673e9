import type { Layout, LayoutOptions } from '../../framework/components/layout';
import type { View } from '../../framework/components/view';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ComponentHeaderConfig, HeaderConfig } from './header-config';
import type { ReloadParams } from './layout-invalidation';
import type { Leavable } from './leave-check';
import type { PlacedDefinition } from './screen-options';

/** How the cover of a pane goes. Times are in milliseconds. */
export interface FadeTiming {
  preAnimationDelay: number;
  animationLength: number;
}

/** How a kept layout appears: under a cover that fades away, or at once. */
export interface RenderOptions {
  animation?: FadeTiming & { enabled?: boolean };
}

/** A view of a screen, as the layout manager and the controller see it. */
export interface ScreenComponent extends View {
  _stringType: string;
  headerConfig?: ComponentHeaderConfig;
  isEditView(): boolean;
  /** True when the view did something with the device's Back button. */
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
  /** The definition with which the layout was shown last. */
  def: PlacedDefinition;
  baseType?: string;
  subType?: string;
  link?: string;
  views?: PlacedDefinition['views'];
  initOptions?: PlacedDefinition['initOptions'];
  data?: PlacedDefinition['data'];
}

/** The layout of one pane, with what the layout manager and the controller remember of it. */
export interface ScreenLayout extends Layout, Leavable {
  options: ScreenLayoutOptions;
  model?: TarvoBean;
  _components: ScreenComponent[];
  _header?: ScreenHeader;
  /** The layout has been on show; from then on it keeps its markup. */
  isDrawn: boolean;
  /** What it shows has changed elsewhere. */
  needLoadParams?: ReloadParams;
  /** Covers the list beside it, also when it is shown again. */
  _applyMaskToList: boolean;
  addHeader(header: ScreenHeader): void;
  /** The first view that isn't the header. */
  getMainView(): ScreenComponent | undefined;
  renderFromCache(options: RenderOptions): void;
  onAfterShow(): void;
  /** Keyboards and screen readers go on here. */
  takeFocus(): void;
  onDetachFromDom(): void;
  onAppPause(): void;
  onAppResume(): void;
  getDefinition(): PlacedDefinition;
  /** Takes the definition and the shared data of another visit. */
  setDefinition(definition: PlacedDefinition): void;
  /** What the layout knows of a record. */
  getDataById(id: string): Attributes | null;
  /** Frees memory while the layout stays. */
  clean?(): void;
}
