import Handlebars from 'handlebars/runtime';
import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import { addCrashReportBreadcrumb } from '../../framework/breadcrumbs';
import { ElementOwner } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { deepCopy } from '../../framework/utils';
import { closeKeyboard } from '../device/close-keyboard';
import { logError, logProd } from '../logger';
import { isStepBack, NavigationInitiator } from '../navigation/navigation-initiator';
import { untilPainted } from '../utils/page';
import { goOnAfterSave, type SavedRecord } from './after-save';
import { loadCallScreen } from './call-logging';
import type { HeaderConfig } from './header-config';
import { loadLayouts, reloadLayouts } from './layout-loading';
import { type CleanOptions, type DisposeDynamicOptions, LayoutManager } from './layout-manager';
import { askWhetherToLeave } from './leave-check';
import { removeListMask, updateListMask } from './list-mask';
import type { NavigationTarget } from './navigation-target';
import { listenToRecords } from './record-events';
import { linkChosenRecords } from './record-linking';
import type { ScreenComponent, ScreenHeader, ScreenLayout } from './screen-layout';
import type { ScreenOptions, ScreenRequest } from './screen-options';
import { toScreenOptions } from './screen-request';

/** What is currently shown: the options of the screen, or only the context of a dynamic screen. */
export interface ScreenChange extends ScreenOptions {
  context?: Context;
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    'app:view:change': [screen: ScreenChange];
    /** The user has gone back from a screen that lay on top of another one. */
    'app:view:uncover': [];
    /** The user sees the content of the screen, or that it couldn't be loaded. Less urgent work can start now. */
    'app:view:ready': [];
  }
}

declare module '../../framework/app' {
  interface Services {
    controller: TarvoController;
  }
}

const { UP, BACK, BACK_BUTTON, HOME, SAVE } = NavigationInitiator;

/** The central object that changes the app's screens. */
export class TarvoController extends ElementOwner {
  /** Default context for components created without one. */
  context = new Context();
  readonly layoutManager = new LayoutManager();
  _screenContext: ScreenOptions = {};

  init(): void {
    app.plugins.attach(this, 'view');
    const { android, ios } = app.platform;
    document.body.classList.toggle('android', android);
    document.body.classList.toggle('ios', ios);
    this.layoutManager.init({ rootHolder: findPane('#content'), recordHolder: findPane('#content-child') });
    listenToRecords();
  }

  // Opening screens

  /** Opens a screen that has no address. Returns the main view of each of its layouts. */
  loadScreen(request: ScreenRequest): ScreenComponent[] {
    const screen = toScreenOptions(request);
    const isLogin = screen.layouts.some(({ context }) => context?.get('module') === 'Login');
    if (isLogin) app.navigation.history.clear();
    logProd('LOADSCREEN', screen);
    return this._loadScreen(screen).flatMap((layout) => layout.getMainView() ?? []);
  }

  /** Opens the screen of an address. */
  _loadScreen(screen: ScreenOptions): ScreenLayout[] {
    const { action, callData, isDynamic, isInitialLoadEnabled = true } = screen;
    const propagatingData = isDynamic ? undefined : this.#enterScreen(screen);
    removeListMask(screen);
    const layouts =
      action === 'createCall' && callData
        ? loadCallScreen(this.layoutManager, screen, callData)
        : this.layoutManager._loadScreen({ ...screen, propagatingData });
    const loading = isInitialLoadEnabled && loadLayouts(layouts);
    this.setMaskOnContentElement(screen);
    const context = layouts[0]?.context;
    app.trigger('app:view:change', isDynamic ? { context, isDynamic } : { ...this._screenContext });
    const last = layouts.at(-1);
    if (action === 'associate' && last) linkChosenRecords(last, screen);
    announceContent(loading);
    return layouts;
  }

  /**
   * Remembers where the user is now. Returns the data that the previous screens have of the record about to be shown.
   */
  #enterScreen({ layouts, data, ...place }: ScreenOptions): Attributes | undefined {
    this._screenContext = { ...deepCopy(place), ...(data && { data: { ...data } }) };
    const { initiator } = app.navigation.history.getCurrentStep() ?? {};
    const { modelId } = place;
    if (!modelId || [UP, BACK, SAVE].some((each) => each === initiator)) return undefined;
    const known = this.layoutManager.getLayouts().map((layout) => layout.getDataById(modelId));
    return compact(known).at(-1);
  }

  // Navigation

  /** Opens an address, such as "Accounts/4f1c", or the screen that the initiator leads to. */
  navigate(target: string | Handlebars.SafeString | NavigationTarget, extra?: NavigationTarget): void {
    const isAddress = typeof target === 'string' || target instanceof Handlebars.SafeString;
    const request: NavigationTarget = isAddress ? { url: String(target), ...extra } : target;
    logProd('NAVIGATE', request);
    // Search texts follow "?", and links that set up a server contain the user's name.
    addCrashReportBreadcrumb('navigate', { route: request.url?.match(/^#?Configure|[^?]*/)?.[0] });
    const isDeviceButton = request.initiator === BACK_BUTTON;
    this.#closeWhatLiesOver(request, () =>
      app.navigation.manager.navigate(isDeviceButton ? { ...request, initiator: BACK } : request),
    );
  }

  /** Closes menus and dynamic screens first. Up and Back end there if they have uncovered another screen. */
  #closeWhatLiesOver(request: NavigationTarget, goOn: () => void): void {
    const { activeComponents } = app;
    const { initiator } = request;
    if (initiator === BACK_BUTTON && activeComponents.hasActiveComponents()) {
      activeComponents.closeRecent();
      return;
    }
    closeKeyboard();
    if (isStepBack(request) && this.layoutManager.isDynamicLayoutLoaded()) {
      this.#leaveDynamicScreen(request, goOn);
      return;
    }
    // Keep other dynamic screens until the next screen opens, because the navigation may still be refused.
    if (initiator !== UP) activeComponents.closeAll();
    goOn();
  }

  #leaveDynamicScreen(request: NavigationTarget, goOn: () => void): void {
    const layouts = this.layoutManager.getLayouts().filter((layout) => layout.getDefinition().isDynamic);
    askWhetherToLeave(layouts, {
      params: request,
      callback: ({ cancel } = {}) => {
        if (!cancel && !this.#closeDynamicScreen()) goOn();
      },
    });
  }

  /** Returns true if there is a screen below. */
  #closeDynamicScreen(): boolean {
    const { manager } = app.navigation;
    const wasList = this.layoutManager.getRootLayout()?.getDefinition().returnsWithBack;
    this.disposeDynamic();
    app.events.trigger('app:view:uncover');
    // The list behind a tag can include the record below it. The user may have deleted it there ...
    if (wasList && manager.isCurrentGone()) return false;
    const layouts = this.layoutManager.getLayouts();
    // ... or changed others that the screen below depends on.
    reloadLayouts(layouts.filter(({ needLoadParams }) => needLoadParams)).catch(logError);
    const [layout] = layouts;
    // The user has signed in but doesn't continue. There is no screen to return to.
    const isAtStart = layout?.module === 'Login' && app.api.isAuthenticated();
    if (isAtStart && manager.getHistoryLength() === 1) manager.exitApp();
    return layout !== undefined;
  }

  /** Opens an address that comes from outside the screen, such as a notification's, once the screen can be left. */
  openFromOutside(target: string | NavigationTarget): void {
    app.interruptions.admit(() => this.navigate(target));
  }

  goUp(params: NavigationTarget = {}): void {
    this.navigate({ ...params, initiator: UP });
  }

  goBack(params: NavigationTarget = {}): void {
    addCrashReportBreadcrumb('goBack');
    this.navigate({ ...params, initiator: BACK });
  }

  /**
   * Handles the device's Back button. A view can use it to undo its own state, unless a menu lies over it; otherwise
   * the app goes back.
   */
  handleBackButton(params: NavigationTarget = {}): void {
    const views = this.layoutManager.getLayouts().flatMap((layout) => layout._components);
    const isCovered = app.activeComponents.hasActiveComponents();
    if (isCovered || !views.some((view) => view.handleBackButtonAction())) {
      this.navigate({ ...params, initiator: BACK_BUTTON });
    }
  }

  navigateToDefaultView(): void {
    this.navigate({ initiator: HOME });
  }

  // Other parts of the screen

  /** Closes everything on top of the screen and disposes the hidden layouts, or all of them. */
  clean({ disposeAll = false, keepsDashboards }: CleanOptions = {}): void {
    addCrashReportBreadcrumb('controller.clean');
    if (disposeAll) app.navigation.history.keepOpenings(this.layoutManager.getOpenings());
    this.disposeDynamic({ disposeAll: true, skipAttachPrevious: disposeAll });
    app.activeComponents.closeAll();
    app.overlayManager.hideAll();
    if (disposeAll && app.supportedFeatures.dashboards) app.tarvo.dashboards.resetCollection();
    this.layoutManager._clean({ disposeAll, keepsDashboards });
  }

  /** Closes dynamic screens. */
  disposeDynamic(options?: DisposeDynamicOptions): void {
    this.layoutManager.disposeDynamicLayout(options);
    this.setMaskOnContentElement();
  }

  /** On a tablet, covers the list beside a record while the user must not use it. */
  setMaskOnContentElement(screen?: ScreenOptions): void {
    updateListMask(this.layoutManager, screen);
  }

  /** Lets a view change the header of its own screen, even a hidden one: either directly, or by returning settings. */
  updateHeader(
    { disposed, layout }: ScreenComponent,
    configure: (header: ScreenHeader) => HeaderConfig | undefined,
    options?: { isMerge?: boolean },
  ): void {
    // Every layout class extends the app's own.
    const header = disposed ? undefined : (layout as ScreenLayout | undefined)?._header;
    const config = header && configure(header);
    if (config) header.setConfig(config, options);
  }

  /** Returns the options of the current screen. Dynamic screens on top of it don't change them. */
  getScreenContext(): ScreenOptions {
    return this._screenContext;
  }

  /** Returns the part of the address that tells from where the screen was opened. */
  getScreenContextRoot(): string {
    const { root = '', parentDashboardId, parentDashletId, dashboardId, dashletId } = this._screenContext;
    if (root !== 'Dashboards') return root;
    const place = parentDashboardId ? [parentDashboardId, parentDashletId] : [dashboardId, dashletId];
    return compact([root, ...place]).join('/');
  }

  // Actions that no view has handled

  onHeaderMenuClick(): void {
    app.tarvo.mainMenu?.toggleMenu();
  }

  onHeaderCancelClick(): void {
    this.goUp();
  }

  onUserPictureChange({ options }: { options: { pictureId: string } }): void {
    app.tarvo.mainMenu?._loadUserPicture(options.pictureId);
  }

  /** Waits until the edit screen has finished its own work after the save. */
  onEditViewSave({ options }: { options: SavedRecord }): void {
    setTimeout(() => goOnAfterSave(options));
  }

  onListSettingsSave({ options }: { options: { module: string } }): void {
    this.layoutManager.invalidateLayouts({ list: { modules: [options.module], isObsolete: true } });
  }
}

async function announceContent(loading: Promise<void> | false): Promise<void> {
  try {
    await loading;
  } finally {
    await untilPainted();
    app.events.trigger('app:view:ready');
  }
}

function findPane(selector: string): HTMLElement {
  const pane = document.querySelector<HTMLElement>(selector);
  if (!pane) throw new Error(`The page has no element ${selector}.`);
  return pane;
}
