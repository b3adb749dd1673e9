import { isObject } from 'lodash-es';
import { app } from '../../framework/app';
import { callSafely } from '../../framework/call-safely';
import type { Bean } from '../../framework/records/bean';
import { Context } from '../../framework/records/context';
import type { NavigationTarget } from '../screens/navigation-target';
import { showScreen } from './show-screen';
import type { StepRecord } from './step-record';

declare module '../../framework/app' {
  interface Services {
    router: Router;
  }
}

/** Builds addresses and opens their screens. */
export class Router {
  /** Where the app goes when no other address is known. */
  readonly DEFAULT_ROUTE = 'Search';

  /** Opens the address that the page was loaded with, and starts listening to the browser's Back button. */
  start(): void {
    app.navigation.history.start();
  }

  stop(): void {
    app.navigation.history.stop();
  }

  /** Reloads the current screen. */
  refresh(): void {
    app.navigation.manager.refresh();
  }

  /** Shows the login screen, unless it is already open. */
  login(): void {
    const view = app.componentRegistry.getViewClass('login');
    if (!view || isLoginShown()) return;
    // The session may have expired without a sign-out. The next user must not see the last user's records.
    app.offlineProvider?.stop();
    const context = new Context({ module: 'Login' }).prepare();
    app.controller.clean({ disposeAll: true });
    app.controller.loadScreen({ view, context });
  }

  /** Signs out and resets the app for the next user. */
  logout(): void {
    if (!isLoginShown()) app.loginManager.logout({ clear: true });
  }

  /** Shows the screen of a step and what lay on top of it, or calls the route's own handler. */
  load(step: StepRecord): void {
    const { stepDef, screenOptions, data, url } = step;
    if (!stepDef) return;
    const { route } = stepDef;
    const options = { data, ...screenOptions };
    if (route.handler) route.handler(options);
    else showScreen(step, options);
    const parameters = stepDef.readParameters(url.slice(1));
    callSafely("An extension's function after a route", () => app.routing.after(route.name, parameters));
  }

  /** Builds the address of a module's list, of a record, or of an action on a record. */
  buildRoute(module?: string | Bean, id?: string, action?: string): string {
    const customRoute = app.utils.customBuildRoute?.(module, id, action);
    return customRoute || joinSegments(getModuleName(module), module ? id : '', action);
  }

  /** Builds the address of related records, of one of them, or of an action on it. */
  buildLinkRoute(
    module: string | Bean,
    id?: string,
    link?: string,
    relatedId?: string,
    action?: string,
  ): string {
    return joinSegments(getModuleName(module), id, 'link', link, relatedId, action);
  }

  // For extensions

  navigate(url: string, options?: NavigationTarget): void {
    app.controller.navigate(url, options);
  }

  /** Opens an address like `navigate`. */
  redirect(url: string, options?: NavigationTarget): void {
    this.navigate(url, options);
  }

  /** Returns the address of the current screen, without the "#". */
  getFragment(): string {
    return app.navigation.history.getCurrentUrl().slice(1);
  }

  /** Returns the address of the screen that was shown before. */
  getPreviousFragment(): string {
    return app.navigation.history.getPrevStep({ includeSkipped: true })?.url.slice(1) ?? '';
  }

  goBack(): void {
    app.controller.goBack();
  }
}

function isLoginShown(): boolean {
  const layout = app.controller.layoutManager.getRootLayout();
  return Boolean(layout?._components.some(({ _stringType }) => _stringType === 'login'));
}

function getModuleName(module?: string | Bean): string | undefined {
  return isObject(module) ? module.module : module;
}

function joinSegments(...segments: (string | undefined)[]): string {
  return segments.filter(Boolean).join('/');
}
