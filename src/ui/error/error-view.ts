import { getDesktopUrl } from '../../app/version-info';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../static-view';
import type { TarvoViewOptions } from '../tarvo-view';

interface ErrorViewOptions extends TarvoViewOptions {
  /** HTTP status that explains why the screen can't be shown. */
  code?: number;
  /** The server's own pages may be able to show the screen. */
  showGeneralError?: boolean;
  /** The screen exists, but its code failed to load. */
  canTryAgain?: boolean;
  /** Address of the screen, without "#". */
  korvelRoute?: string;
}

declare module '../component-registry' {
  interface ViewTypes {
    error: typeof ErrorView;
  }
}

/** Shown in place of a screen that can't be opened. */
export class ErrorView extends StaticView {
  declare options: ErrorViewOptions;
  override _stringType = 'error';
  override className = 'view__error';
  /** Error label by status. */
  errors: Record<number, string> = { 403: 'ERR_MOBILE_NOT_AUTHORIZED' };
  defaultErrorLabel = 'ERR_GENERIC_TITLE';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .error__retry': tryAgain, ...own });
  }

  get errorLabel(): string {
    if (this.options.canTryAgain) return 'ERROR_LOAD_SCREEN';
    return this.errors[this.options.code ?? 0] ?? this.defaultErrorLabel;
  }

  get desktopUrl(): string {
    return getDesktopUrl(this.options.korvelRoute);
  }
}

function tryAgain(): void {
  app.areas.tryAgain(() => app.router.refresh());
}
