import type { Layout, LayoutOptions } from '../../framework/components/layout';
import type { LoadOptions } from '../../framework/components/load-context';
import type { View } from '../../framework/components/view';
import type { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { ComponentHeaderConfig, HeaderConfig } from './header-config';
import type { Leavable } from './leave-check';
import type { LayoutDefinition, PlacedDefinition } from './screen-options';

/** How a layout appears: under a cover that fades away, or at once. Times are in milliseconds. */
export interface RenderOptions {
  animation?: { enabled?: boolean; preAnimationDelay: number; animationLength: number };
}

/** A view of a screen, as the layout manager and the controller see it. */
export interface ScreenComponent extends View {
  _stringType: string;
  headerConfig?: ComponentHeaderConfig;
  onAfterShow(): void;
  /** True when the view did something with the device's Back button. */
  handleBackButtonAction(): boolean;
}

/** The header view of a screen. */
export interface ScreenHeader extends ScreenComponent {
  config: HeaderConfig;
  setConfig(config: HeaderConfig, options?: { isMerge?: boolean }): void;
  setTitle(title?: string): void;
  setSubtitle(subtitle?: string): void;
}

export interface ScreenLayoutOptions extends Omit<LayoutOptions, 'def' | 'context'> {
  context?: Context;
  /** The definition with which the layout was shown last. */
  def: PlacedDefinition;
  baseType?: string;
  data?: LayoutDefinition['data'];
}

/** Parameters with which a kept layout loads its data again when it is shown; true stands for none. */
export type ReloadParams = LoadOptions | true;

/** The layout of one pane, with what the layout manager and the controller remember of it. */
export interface ScreenLayout extends Layout, Leavable {
  options: ScreenLayoutOptions;
  _components: ScreenComponent[];
  _header?: ScreenHeader;
  /** Kept for later when another layout takes its place. */
  cached: boolean;
  /** The layout that this dynamic one covers. */
  prevLayout?: ScreenLayout;
  /** What it shows has changed elsewhere. */
  needLoadParams?: ReloadParams;
  _inFullScreen: boolean;
  /** Covers the list beside it, also when it is shown again. */
  _applyMaskToList: boolean;
  renderFromCache(options: RenderOptions): void;
  onAfterShow(): void;
  onDetachFromDom(): void;
  onAppPause(): void;
  onAppResume(): void;
  handleComponentAction(source: View, action: { name: string; options?: unknown }): void;
  getDefinition(): PlacedDefinition;
  getOverlay$El(): JQuery | null;
  /** What the layout knows of a record. */
  getDataById(id: string): Attributes | null;
  /** Frees memory while the layout stays. */
  clean?(): void;
}
