import type { HeaderButton, HeaderConfig } from '../../app/screens/header-config';
import type { ScreenHeader } from '../../app/screens/screen-layout';
import type { RightMenuView } from '../right-menu/right-menu-view';
import { StaticView } from '../static-view';
import type { TarvoView, TarvoViewOptions } from '../tarvo-view';

declare module '../component-registry' {
  interface ViewTypes {
    header: typeof HeaderView;
  }
}

export interface HeaderOptions extends TarvoViewOptions {
  config?: HeaderConfig;
  /** The screen's own view. */
  parentView?: TarvoView;
  viewSubType?: string;
}

/** The bar at the top of a screen: its title, and the buttons to get around and to act. */
export class HeaderView extends StaticView implements ScreenHeader {
  declare options: HeaderOptions;
  override _stringType = 'header';
  override className = 'view__header box__header';
  rightMenu?: RightMenuView;
  #config: HeaderConfig = {};

  /** What the header shows. */
  override get config(): HeaderConfig {
    return this.#config;
  }

  static getBaseButtonNames(): HeaderButton[] {
    return ['back', 'rightMenu', 'search', 'mainMenu', 'cancel', 'save'];
  }

  setTitle(_text: string): void {}

  setSubtitle(_text: string): void {}

  /** Shows and hides buttons by name: back, mainMenu, search, save, cancel, caret, dashHome. */
  setButtonVisible(_buttons: Record<string, boolean>): void {}

  setSaveBtnState(_state: { enabled?: boolean } = {}): void {}

  setSaveBtnLabel(_labelKey: string): void {}

  setQuickActionIcon(_iconKey: string): void {}

  /** Adds settings to those of the header, or replaces them. */
  setConfig(_config: HeaderConfig, _options: { isMerge?: boolean } = {}): void {}

  isRightMenuOpened(): boolean {
    return false;
  }

  disposeRightMenu(): void {}

  handleOfflineDependentActions(): void {}
}
