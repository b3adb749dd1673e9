import { findLast, isMatch } from 'lodash-es';
import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';
import { logError } from '../logger';
import { askWhetherToLeave } from '../screens/leave-check';
import type { ChangedRecord, Initiator, NavigationTarget } from '../screens/navigation-target';
import { askToDiscard } from '../utils/ask-to-discard';
import { showErrorScreen } from './error-screen';
import { convertExternalRoute } from './external-routes';
import { LoadScreenError, type LoadScreenErrorCode } from './load-screen-error';
import type { NavigationHistory } from './navigation-history';
import { NavigationInitiator } from './navigation-initiator';
import { readAddress, type ScreenAddress } from './screen-address';
import { canLoadModuleScreen, findScreenError } from './screen-checks';
import { getStartScreen } from './start-screen';
import type { Route } from './step';
import type { StepRecord } from './step-record';
import { type ContextRefs, findUpParent, restoreContextRefs, updateContextRefs } from './up-parent';
import { findUpWay } from './up-target';

declare module '../../framework/app' {
  interface Services {
    navigation: Navigation;
  }
}

export interface Navigation {
  manager: NavigationManager;
  history: NavigationHistory;
}

/** A request to open an address. */
interface AddressRequest extends ContextRefs {
  /** With or without the "#". */
  url: string;
  initiator: Initiator;
  data?: NavigationTarget['data'];
  callback?: NavigationTarget['callback'];
  upParentId?: number;
  /** Once the address opens, this step and all later ones are removed from the history. */
  cutFrom?: StepRecord;
}

type MatchedRequest = AddressRequest & ScreenAddress;

/** Why a screen isn't shown. */
interface Refusal {
  errorType: LoadScreenErrorCode;
  /** The address to open instead. If only the server's web pages have the screen, its address there. */
  redirectUrl?: string;
}

const { GENERIC, UP, BACK, HOME, SAVE, DELETE, RELATE, LIST, CONFIGURE } = NavigationInitiator;

/** Decides which screen the app opens next. */
export class NavigationManager {
  /** The app's own routes are registered. */
  started = false;
  readonly canLoadModuleScreen = canLoadModuleScreen;
  /** The next address may come from the server's web pages. */
  #isFirstStart = true;
  /** The parts of addresses whose screens Back and Up skip: ids of records, or a link with both ends. */
  readonly #forbidden = new Set<string>();
  #contextRefs: ContextRefs = {};
  #lastId = 0;
  /** Data of the request that is waiting for a sign-in or a sync. */
  #waitingData?: NavigationTarget['data'];

  /** Handlers for requests without an address. */
  readonly #actions = new Map<Initiator, (request: NavigationTarget) => void>([
    [BACK, (request) => this.#goBack(request)],
    [UP, (request) => this.#goUp(request)],
    [HOME, (request) => this.#goHome(request)],
    [SAVE, (request) => this.#goOnAfterSave(request)],
    [RELATE, (request) => this.#goUp(request)],
    [DELETE, (request) => this.#leaveDeleted(request)],
  ]);

  /** What to do when a screen can't be shown. */
  readonly #consequences: Record<
    LoadScreenErrorCode,
    (request: MatchedRequest, redirectUrl?: string) => void
  > = {
    [LoadScreenError.NO_DASHBOARDS_MODULE]: () => this.#goHome(),
    [LoadScreenError.NO_DASHBOARD]: () => this.#goHome(),
    [LoadScreenError.NO_DASHLET]: (request) => this.#missDashlet(request),
    [LoadScreenError.NO_MODULE]: (request) => this.#showMissingScreen(request),
    [LoadScreenError.NO_CREATE_ACCESS]: ({ url }) => showErrorScreen(403, url),
    [LoadScreenError.NO_OFFLINE_MODE]: () => this.#goHome(),
    [LoadScreenError.NEED_LOGIN]: (request) => this.#askToSignIn(request),
    [LoadScreenError.CONVERT_ROUTE_HAPPENED]: ({ data }, url) => this.navigate({ url, data }),
    [LoadScreenError.CONVERT_ROUTE_ERROR]: (_request, url = '') => this.showBackToKorvelPage(url),
    [LoadScreenError.NEED_APP_SYNC]: (request) => this.#waitForSync(request),
    [LoadScreenError.UNKNOWN_STEP]: (request) => this.#showMissingScreen(request),
    [LoadScreenError.DUPLICATE_NAVIGATION_ACTION]: () => {},
  };

  init(): void {
    app.stepRegistry.init();
    this.started = true;
  }

  /** Opens an address, or the screen that the initiator leads to. */
  navigate(request: NavigationTarget): void {
    const { url, initiator = GENERIC, data, callback } = request;
    this.#waitingData = undefined;
    if (initiator === CONFIGURE) this.#isFirstStart = true;
    if (typeof url === 'string') this.#open({ url, initiator, data, callback });
    else this.#actions.get(initiator)?.(request);
  }

  /**
   * Reloads the current screen, or opens the one that was requested before a sign-in or a sync. If the user has left
   * something unfinished on another screen, that one returns first, and the app asks as for every link.
   */
  refresh(): void {
    const { history } = app.navigation;
    const url = history.getCurrentStep()?.url ?? location.hash;
    const request = { url, data: this.#waitingData ?? history.getData(url) };
    const unfinished = history.getUnfinished(url);
    const { hasLink } = history;
    app.controller.navigate(unfinished ?? request);
    if (unfinished && hasLink && url.length > 1) app.controller.openFromOutside(request);
  }

  /** Makes Back and Up skip all screens of this record. If it was behind a link, it may still exist outside of it. */
  forbidStep({ modelId, parentModelId, link }: ChangedRecord): void {
    if (modelId) this.#forbidden.add(link ? `${parentModelId}/link/${link}/${modelId}` : modelId);
  }

  getHistoryLength(): number {
    return app.navigation.history.getLength();
  }

  getCurrentStep(): StepRecord | null {
    return app.navigation.history.getCurrentStep();
  }

  /** Closes the app on a phone. */
  exitApp(): void {
    if (app.isNative) callNative('App', 'exit').catch(logError);
  }

  /** Tells the user that the app has no such screen, and links to it on the server's web pages. */
  showBackToKorvelPage(route: string): void {
    showErrorScreen(404, `#${route}`, route);
  }

  #open(target: AddressRequest): void {
    const request = { ...target, ...readAddress(target.url) };
    const refusal = this.#findRefusal(request);
    if (refusal) {
      request.callback?.({ cancel: true });
      this.#consequences[refusal.errorType](request, refusal.redirectUrl);
    } else {
      leaveScreens(request, () => this.#record(request));
    }
  }

  #findRefusal({ url, initiator, data, stepDef, screenOptions }: MatchedRequest): Refusal | undefined {
    const current = app.navigation.history.getCurrentStep();
    // The list behind a tag can include the record below it.
    const isBelowList = app.controller.layoutManager.getOpenings({ withBack: true }).length > 0;
    const isOnShow = url === current?.url && !isBelowList;
    // A second tap on the same row, or a phone that reports a shared file again. Other data is a new request.
    if (initiator.name === LIST.name && isOnShow && isMatch({ ...current?.data }, { ...data })) {
      return { errorType: LoadScreenError.DUPLICATE_NAVIGATION_ACTION };
    }
    if (stepDef?.loginRequired === false || app.config.unsecureRoutes?.includes(url)) return undefined;
    if (!app.api.isAuthenticated()) return { errorType: LoadScreenError.NEED_LOGIN };
    // Without metadata, the checks below would reject every module and lose the address.
    if (!app.isSynced) return { errorType: LoadScreenError.NEED_APP_SYNC };
    const redirection = stepDef?.isCustomStep ? undefined : this.#convertFirstUrl(url.slice(1));
    if (redirection) return redirection;
    const errorType = stepDef ? findScreenError(screenOptions) : LoadScreenError.UNKNOWN_STEP;
    return errorType && { errorType };
  }

  /** The app may have been started with an address of the server's web pages. */
  #convertFirstUrl(url: string): Refusal | undefined {
    if (!this.#isFirstStart) return undefined;
    this.#isFirstStart = false;
    const converted = convertExternalRoute(url);
    if (converted === url) return undefined;
    return converted === false
      ? { errorType: LoadScreenError.CONVERT_ROUTE_ERROR, redirectUrl: url }
      : { errorType: LoadScreenError.CONVERT_ROUTE_HAPPENED, redirectUrl: converted };
  }

  /** Makes the address the current step. Also shows its screen, unless `updateUrlOnly` is set. */
  #record(request: MatchedRequest, updateUrlOnly = false): void {
    const { callback, cutFrom, ...place } = request;
    const { history } = app.navigation;
    const from = history.getCurrentStep();
    const before = history.getPrevStep();
    const to: StepRecord = { ...place, id: ++this.#lastId, updateUrlOnly };
    const isKept = from && !from.updateUrlOnly && from.stepDef?.trackingEnabled && from.url !== to.url;
    if (from) {
      // If the user comes back, the lists on top of the screen return, too.
      from.openings = app.controller.layoutManager.getOpenings({ withBack: true });
      const move = { from, to, behind: before, isReplacing: !isKept };
      this.#contextRefs = updateContextRefs(this.#contextRefs, move);
      Object.assign(to, this.#contextRefs, { upParentId: findUpParent(move, this.#contextRefs) });
    } else if (before?.openings?.length) {
      // The record returns after a sync. The user had opened it from a list without an address.
      to.upParentId = before.id;
    }
    history.navigate(to, { replaceCurrent: !isKept, cutFrom });
  }

  #askToSignIn(request: MatchedRequest): void {
    app.router.login();
    this.#keepForLater(request);
  }

  /** A link can arrive while a sync is already running. */
  #waitForSync(request: MatchedRequest): void {
    this.#keepForLater(request);
    if (!app.tarvo._isSyncing) app.tarvo.syncApp();
  }

  /** Keeps the address in the browser. Its screen opens after the sign-in and the sync. */
  #keepForLater(request: MatchedRequest): void {
    this.#waitingData = request.data;
    this.#record(request, true);
  }

  #showMissingScreen({ url, initiator }: MatchedRequest): void {
    const isUnderWay = this.getCurrentStep() && initiator !== CONFIGURE;
    if (isUnderWay) this.showBackToKorvelPage(url.slice(1));
    else this.#goHome();
  }

  /** The user stays where they are, unless the dashlet was there. */
  #missDashlet({ url }: MatchedRequest): void {
    const current = this.getCurrentStep();
    if (current && current.url !== url) {
      const messages = app.lang.get('ERR_MOBILE_DASHLET_GONE');
      app.alert.show('missing_dashlet', { level: 'error', messages, autoClose: true });
    } else this.#goUp();
  }

  #goBack(request: NavigationTarget): void {
    const { history } = app.navigation;
    const currentUrl = history.getCurrentUrl();
    const target = findLast(history.getSteps(), (step) => step.url !== currentUrl && this.#canBeShown(step));
    leaveScreens(request, () => {
      if (!target) {
        this.#leaveApp();
        return;
      }
      target.initiator = BACK;
      this.#contextRefs = restoreContextRefs(this.#contextRefs, target);
      history.goBackTo(target);
    });
  }

  /** What the user has entered before the session ended returns after the next sign-in, but not once the app is closed. */
  async #leaveApp(): Promise<void> {
    if (!app.navigation.history.hasUnfinished || (await askToDiscard())) this.exitApp();
  }

  #goUp({ data, callback }: NavigationTarget = {}): void {
    const { target, cutFrom } = findUpWay((step) => this.#canBeShown(step));
    if (target) this.#open({ ...target, data: target.data ?? data, initiator: UP, callback, cutFrom });
    else this.#goHome({ callback });
  }

  #goHome({ callback }: NavigationTarget = {}): void {
    // The start screen isn't known before a sign-in and a sync. The empty address leads back here afterwards.
    const canChoose = app.api.isAuthenticated() && app.isSynced;
    const route = canChoose ? getStartScreen() : '';
    this.#open({ url: route, initiator: GENERIC, callback });
  }

  /** Opens a new record below the screen where it was created. After an edit, returns to the screen above. */
  #goOnAfterSave(request: NavigationTarget): void {
    const { contextOptions = {}, data, callback } = request;
    if (contextOptions.isCreate || contextOptions.isParentRecurrence) {
      this.#open({ url: this.#getRouteOfSaved(contextOptions), initiator: SAVE, data, callback });
    } else {
      this.#goUp(request);
    }
  }

  /** A new related record is shown below its parent, unless that was deleted meanwhile. */
  #getRouteOfSaved({ module, modelId, isApart, ...parent }: ChangedRecord): string {
    const { link, ...place } = app.controller.getScreenContext();
    const { parentModule = place.parentModule ?? '', parentModelId = place.parentModelId } = parent;
    const route =
      link && !isApart && !this.#forbidden.has(parentModelId ?? '')
        ? app.router.buildLinkRoute(
            parentModule,
            parentModelId,
            link === 'archived_emails' ? 'emails' : link,
            modelId,
          )
        : app.router.buildRoute(module, modelId);
    const root = app.controller.getScreenContextRoot();
    return root ? `${root}/${route}` : route;
  }

  #leaveDeleted(request: NavigationTarget): void {
    this.forbidStep({ ...request.contextOptions });
    this.#goUp(request);
  }

  /** The record, dashlet or module of a screen may be gone since the user last saw it. */
  #canBeShown({ url, screenOptions }: ScreenAddress): boolean {
    return !this.#isForbidden(url) && !findScreenError(screenOptions);
  }

  #isForbidden(url: string): boolean {
    const path = `${url.replace('#', '/')}/`;
    return [...this.#forbidden].some((part) => path.includes(`/${part}/`));
  }

  /** Whether the record of the current screen is gone. */
  isCurrentGone(): boolean {
    return this.#isForbidden(app.navigation.history.getCurrentUrl());
  }

  // For extensions

  getRoutes(): Route[] {
    return app.stepRegistry.getRoutes();
  }

  /** Returns whether the previous screen was another kind of step. */
  hasStepChanged(): boolean {
    const previous = app.navigation.history.getPrevStep({ includeSkipped: true });
    return previous !== undefined && previous.stepDef !== this.getCurrentStep()?.stepDef;
  }
}

/** Continues once every open layout agrees to close. */
function leaveScreens(request: NavigationTarget, goOn: () => void): void {
  const layouts = app.controller.layoutManager.getLayouts({ withCovered: true });
  askWhetherToLeave(layouts, {
    params: request,
    callback: ({ cancel = false } = {}) => {
      request.callback?.({ cancel });
      if (!cancel) goOn();
    },
  });
}
