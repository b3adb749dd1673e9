import type { ScreenChange } from '../../app/screens/controller';
import type { MainMenu } from '../../app/start-up/expected-services';
import { StaticView } from '../static-view';

declare module '../../app/start-up/expected-services' {
  interface MainMenu {
    isOpened(): boolean;
  }
}

/** The panel with the user, the modules in the user's own order, and what belongs to the app itself. */
export class MainMenuView extends StaticView implements MainMenu {
  override _stringType = 'main-menu';
  _isOpened = false;

  /** Draws the menu for the user who has signed in. */
  start(): void {}

  /** Opens or closes the menu; without a value it does the other than last. */
  toggleMenu(_show?: boolean, _disableAnimation?: boolean, _callback?: () => void): void {}

  isOpened(): boolean {
    return this._isOpened;
  }

  /** Marks the entry of a screen as the current one. */
  highlightActiveMenuItem(_screen: ScreenChange): void {}

  /** Shows the user's picture; an id tells that it is a new one. */
  _loadUserPicture(_pictureId?: string): void {}
}
