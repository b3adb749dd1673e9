import type { Initiator, NavigationTarget } from '../screens/controller-contract';
import type { ScreenPlace } from '../screens/screen-options';
import type { LoadScreenErrorCode } from './load-screen-error';
import type { NavigationHistory } from './navigation-history';
import type { StepRecord } from './step-record';

declare module '../../framework/app' {
  interface Services {
    navigation: Navigation;
  }
}

export interface Navigation {
  manager: NavigationManager;
  history: NavigationHistory;
}

/** Why a screen can't be shown. */
export interface Refusal {
  errorType: LoadScreenErrorCode;
  /** The address to go to instead, or the one that the server's own pages know. */
  redirectUrl?: string;
}

export type { Initiator };

/** Decides whether and where the app moves. */
export class NavigationManager {
  /** The app's own routes are there. */
  started = false;

  init(): void {}

  navigate(_request: NavigationTarget): void {}

  /** Loads the present screen again. */
  refresh(): void {}

  /** Back and Up pass over every screen of this record from now on. */
  forbidStep(_record: { modelId: string }): void {}

  getHistoryLength(): number {
    return 1;
  }

  getCurrentStep(): StepRecord | null {
    return null;
  }

  /** Whether the screen before was another kind of step. */
  hasStepChanged(): boolean {
    return false;
  }

  /** Whether the user sees every module that a screen is about. */
  canLoadModuleScreen(_place: Pick<ScreenPlace, 'module' | 'parentModule' | 'link'>): boolean {
    return true;
  }

  exitApp(): void {}

  /** Says that the app has no such screen, with a link to it on the server's own pages. */
  showBackToKorvelPage(_route: string): void {}
}
