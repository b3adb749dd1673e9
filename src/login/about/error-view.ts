import { getDesktopUrl } from '../../app/version-info';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

interface ErrorViewOptions extends TarvoViewOptions {
  /** HTTP status that says why the screen can't be shown. */
  code?: number;
  /** The server's own pages may be able to show it. */
  showGeneralError?: boolean;
  /** Address of the screen, without "#". */
  korvelRoute?: string;
}

/** Stands in the place of a screen that can't be shown. */
export class ErrorView extends StaticView {
  declare options: ErrorViewOptions;
  override _stringType = 'error';
  override className = 'view__error';
  /** Label by status. */
  errors: Record<number, string> = { 403: 'ERR_MOBILE_NOT_AUTHORIZED' };
  defaultErrorLabel = 'ERR_GENERIC_TITLE';

  get errorLabel(): string {
    return this.errors[this.options.code ?? 0] ?? this.defaultErrorLabel;
  }

  get desktopUrl(): string {
    return `${getDesktopUrl()}#${this.options.korvelRoute ?? ''}`;
  }
}
