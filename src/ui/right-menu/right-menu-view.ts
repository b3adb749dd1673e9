import type { RecordAction } from '../record-actions/record-action';
import { StaticView } from '../static-view';
import type { TarvoView, TarvoViewOptions } from '../tarvo-view';

declare module '../component-registry' {
  interface ViewTypes {
    'right-menu': typeof RightMenuView;
  }
}

export interface RightMenuOptions extends TarvoViewOptions {
  viewSubType?: string;
  /** The screen's own view. */
  parentView?: TarvoView;
  /** The header with the button that opens the menu. */
  headerRef?: TarvoView;
}

/** What the user can do on a screen, behind the button at the end of its header. */
export class RightMenuView extends StaticView {
  declare options: RightMenuOptions;
  override _stringType = 'right-menu';
  availableActions: RecordAction[] = [];
  /** The only action, when it needs no menu. */
  quickAction?: RecordAction;
  _isRightMenuOpened = false;

  isActionListAvailable(): boolean {
    return false;
  }

  /** Finds the actions anew and draws them. */
  refillMenu(): void {}

  /** Opens or closes the menu; without a value it does the other than last. */
  toggle(_show?: boolean, _disableAnimation?: boolean, _callback?: () => void): void {}

  executeAction(_action: RecordAction | undefined): void {}
}
