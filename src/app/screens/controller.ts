import type { SafeString } from 'handlebars';
import { ElementOwner } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import type { Initiator, NavigationTarget, ScreenNavigation } from './controller-contract';
import type { HeaderConfig } from './header-config';
import { type DisposeDynamicOptions, LayoutManager } from './layout-manager';
import type { ScreenComponent, ScreenHeader, ScreenLayout } from './screen-layout';
import type { ScreenOptions, ScreenRequest } from './screen-options';

declare module '../../framework/app' {
  interface Services {
    controller: TarvoController;
  }
}

/** The one object through which the screens of the app change. */
export class TarvoController extends ElementOwner implements ScreenNavigation {
  /** Serves components that are made without a context. */
  context = new Context();
  readonly layoutManager = new LayoutManager();
  _screenContext: ScreenOptions = {};

  init(): void {}

  /** Opens a screen that no address describes, and gives the main view of each of its layouts. */
  loadScreen(_request: ScreenRequest): ScreenComponent[] {
    return [];
  }

  /** Opens the screen that an address stands for. */
  _loadScreen(_screen: ScreenOptions): ScreenLayout[] {
    return [];
  }

  /** Goes to an address, such as "Accounts/4f1c", or where the initiator leads. */
  navigate(_target: string | SafeString | NavigationTarget, _extra?: NavigationTarget): void {}

  goUp(_params: NavigationTarget = {}): void {}

  goBack(_params: NavigationTarget = {}): void {}

  /** Answers the device's Back button: a view undoes a state of its own, else the app goes back. */
  handleBackButton(_params: NavigationTarget = {}): void {}

  navigateToDefaultView(): void {}

  /** Closes whatever lies over the screen and frees the layouts that are not on show. */
  clean(_options: { disposeAll?: boolean } = {}): void {}

  /** Closes dynamic screens. */
  disposeDynamic(_options?: DisposeDynamicOptions): void {}

  /** Covers the list beside a record on a tablet, or uncovers it. */
  setMaskOnContentElement(_options: ScreenOptions = {}): void {}

  /** Lets a view change its screen's header: directly, or by giving settings for it. */
  updateHeader(
    _view: ScreenComponent,
    _configure: (header: ScreenHeader) => HeaderConfig | undefined,
    _options?: { isMerge?: boolean },
  ): void {}

  /** What the screen on show was opened with; dynamic screens over it change nothing. */
  getScreenContext(): ScreenOptions {
    return this._screenContext;
  }

  /** The part of the address that says from where the screen was opened. */
  getScreenContextRoot(): string {
    return '';
  }
}

export type { Initiator };
