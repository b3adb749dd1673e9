import type { Bean } from '../../framework/records/bean';
import type { NavigationTarget } from '../screens/controller-contract';
import type { StepRecord } from './step-record';

declare module '../../framework/app' {
  interface Services {
    router: Router;
  }
}

/** Builds addresses, and opens what they stand for. */
export class Router {
  /** Where the app goes when nothing else is known. */
  readonly DEFAULT_ROUTE = 'Search';

  start(): void {}

  stop(): void {}

  /** Goes to an address. */
  navigate(_url: string, _options?: NavigationTarget): void {}

  goBack(): void {}

  /** Loads the present screen again. */
  refresh(): void {}

  /** Shows the login screen. */
  login(): void {}

  /** Signs out, and lets the next user start afresh. */
  logout(): void {}

  /** Shows the screen of a step that was reached. */
  load(_step: StepRecord): void {}

  /** Address of a module's list, of a record, or of an action on it. */
  buildRoute(_module?: string | Bean, _id?: string, _action?: string): string {
    return '';
  }

  /** Address of the records behind a link, of one of them, or of an action on it. */
  buildLinkRoute(
    _module: string | Bean,
    _id?: string,
    _link?: string,
    _relatedId?: string,
    _action?: string,
  ): string {
    return '';
  }
}
