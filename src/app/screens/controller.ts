import Handlebars from 'handlebars/runtime';
import { compact } from 'lodash-es';
import { app } from '../../framework/app';
import { addCrashReportBreadcrumb } from '../../framework/breadcrumbs';
import { ElementOwner } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { deepCopy } from '../../framework/utils';
import { closeKeyboard } from '../device/close-keyboard';
import { logProd } from '../logger';
import { NavigationInitiator } from '../navigation/navigation-initiator';
import { goOnAfterSave, type SavedRecord } from './after-save';
import { loadCallScreen } from './call-logging';
import type { HeaderConfig } from './header-config';
import { loadLayouts } from './layout-loading';
import { type DisposeDynamicOptions, LayoutManager } from './layout-manager';
import { askWhetherToLeave } from './leave-check';
import { updateListMask } from './list-mask';
import type { NavigationTarget } from './navigation-target';
import { listenToRecords } from './record-events';
import { linkChosenRecords } from './record-linking';
import type { ScreenComponent, ScreenHeader, ScreenLayout } from './screen-layout';
import type { ScreenOptions, ScreenRequest } from './screen-options';
import { toScreenOptions } from './screen-request';

/** What is on show now: the options of the screen, or only the context of a dynamic one. */
export interface ScreenChange extends ScreenOptions {
  context?: Context;
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    'app:view:change': [screen: ScreenChange];
  }
}

declare module '../../framework/app' {
  interface Services {
    controller: TarvoController;
  }
}

const { UP, BACK, BACK_BUTTON, HOME, SAVE } = NavigationInitiator;

/** The one object through which the screens of the app change. */
export class TarvoController extends ElementOwner {
  /** Serves components that are made without a context. */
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

  /** Opens a screen that no address describes, and gives the main view of each of its layouts. */
  loadScreen(request: ScreenRequest): ScreenComponent[] {
    const screen = toScreenOptions(request);
    const isLogin = screen.layouts.some(({ context }) => context?.get('module') === 'Login');
    if (isLogin) app.navigation.history.clear();
    logProd('LOADSCREEN', screen);
    return this._loadScreen(screen).flatMap((layout) => layout.getMainView() ?? []);
  }

  /** Opens the screen that an address stands for. */
  _loadScreen(screen: ScreenOptions): ScreenLayout[] {
    const { action, callData, isDynamic, isInitialLoadEnabled = true } = screen;
    const propagatingData = isDynamic ? undefined : this.#enterScreen(screen);
    const layouts =
      action === 'createCall' && callData
        ? loadCallScreen(this.layoutManager, screen, callData)
        : this.layoutManager._loadScreen({ ...screen, propagatingData });
    if (isInitialLoadEnabled) loadLayouts(layouts);
    this.setMaskOnContentElement(screen);
    const context = layouts[0]?.context;
    app.trigger('app:view:change', isDynamic ? { context, isDynamic } : { ...this._screenContext });
    const last = layouts.at(-1);
    if (action === 'associate' && last) linkChosenRecords(last, screen);
    return layouts;
  }

  /** Remembers where the user is now. Gives what the screens before know of the record to be shown. */
  #enterScreen({ layouts, data, ...place }: ScreenOptions): Attributes | undefined {
    this._screenContext = { ...deepCopy(place), ...(data && { data: { ...data } }) };
    const { initiator } = app.navigation.history.getCurrentStep() ?? {};
    const { modelId } = place;
    if (!modelId || [UP, BACK, SAVE].some((each) => each === initiator)) return undefined;
    const known = this.layoutManager.getLayouts().map((layout) => layout.getDataById(modelId));
    return compact(known).at(-1);
  }

  // Moving

  /** Goes to an address, such as "Accounts/4f1c", or where the initiator leads. */
  navigate(target: string | Handlebars.SafeString | NavigationTarget, extra?: NavigationTarget): void {
    const isAddress = typeof target === 'string' || target instanceof Handlebars.SafeString;
    const request: NavigationTarget = isAddress ? { url: String(target), ...extra } : target;
    closeKeyboard();
    logProd('NAVIGATE', request);
    addCrashReportBreadcrumb('navigate', { route: request.url?.split('?')[0] });
    const isDeviceButton = request.initiator === BACK_BUTTON;
    this.#closeWhatLiesOver(request, () =>
      app.navigation.manager.navigate(isDeviceButton ? { ...request, initiator: BACK } : request),
    );
  }

  /** Menus and dynamic screens go before the screen does, which follows unless they were all there was to close. */
  #closeWhatLiesOver(request: NavigationTarget, goOn: () => void): void {
    const { activeComponents } = app;
    const { initiator } = request;
    if (initiator === BACK_BUTTON && activeComponents.hasActiveComponents()) {
      activeComponents.closeRecent();
      return;
    }
    const isStepBack = [UP, BACK, BACK_BUTTON].some((each) => each === initiator);
    if (isStepBack && this.layoutManager.isDynamicLayoutLoaded()) {
      this.#leaveDynamicScreen(request, goOn);
      return;
    }
    // Any other dynamic screen stays until the next screen is there: the navigation can still be refused.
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

  /** True when there is a screen below. */
  #closeDynamicScreen(): boolean {
    const { manager } = app.navigation;
    this.disposeDynamic();
    const [layout] = this.layoutManager.getLayouts();
    // The user has signed in and doesn't go on: there is nothing to go back to.
    const isAtStart = layout?.module === 'Login' && app.api.isAuthenticated();
    if (isAtStart && manager.getHistoryLength() === 1) manager.exitApp();
    return layout !== undefined;
  }

  goUp(params: NavigationTarget = {}): void {
    this.navigate({ ...params, initiator: UP });
  }

  goBack(params: NavigationTarget = {}): void {
    addCrashReportBreadcrumb('goBack');
    this.navigate({ ...params, initiator: BACK });
  }

  /** Answers the device's Back button: a view undoes a state of its own, else the app goes back. */
  handleBackButton(params: NavigationTarget = {}): void {
    const views = this.layoutManager.getLayouts().flatMap((layout) => layout._components);
    if (!views.some((view) => view.handleBackButtonAction())) {
      this.navigate({ ...params, initiator: BACK_BUTTON });
    }
  }

  navigateToDefaultView(): void {
    this.navigate({ initiator: HOME });
  }

  // Around the screen

  /** Closes whatever lies over the screen and frees the layouts that are not on show, or all of them. */
  clean({ disposeAll = false }: { disposeAll?: boolean } = {}): void {
    addCrashReportBreadcrumb('controller.clean');
    this.disposeDynamic({ disposeAll: true, skipAttachPrevious: disposeAll });
    app.activeComponents.closeAll();
    app.overlayManager.hideAll();
    if (disposeAll && app.supportedFeatures.dashboards) app.tarvo.dashboards.resetCollection();
    this.layoutManager._clean({ disposeAll });
  }

  /** Closes dynamic screens. */
  disposeDynamic(options?: DisposeDynamicOptions): void {
    this.layoutManager.disposeDynamicLayout(options);
    this.setMaskOnContentElement();
  }

  /** Covers the list beside a record on a tablet while it must not be used. */
  setMaskOnContentElement(screen?: ScreenOptions): void {
    updateListMask(this.layoutManager, screen);
  }

  /** Lets a view change the header of its own screen, on show or not: directly, or by giving settings for it. */
  updateHeader(
    { disposed, layout }: ScreenComponent,
    configure: (header: ScreenHeader) => HeaderConfig | undefined,
    options?: { isMerge?: boolean },
  ): void {
    // Every layout class stands on the app's own.
    const header = disposed ? undefined : (layout as ScreenLayout | undefined)?._header;
    const config = header && configure(header);
    if (config) header.setConfig(config, options);
  }

  /** What the screen on show was opened with; dynamic screens over it change nothing. */
  getScreenContext(): ScreenOptions {
    return this._screenContext;
  }

  /** The part of the address that says from where the screen was opened. */
  getScreenContextRoot(): string {
    const { root = '', parentDashboardId, parentDashletId, dashboardId, dashletId } = this._screenContext;
    if (root !== 'Dashboards') return root;
    const place = parentDashboardId ? [parentDashboardId, parentDashletId] : [dashboardId, dashletId];
    return compact([root, ...place]).join('/');
  }

  // Actions of views that no other view has done

  onHeaderMenuClick(): void {
    app.tarvo.mainMenu?.toggleMenu();
  }

  onHeaderCancelClick(): void {
    this.goUp();
  }

  onUserPictureChange({ options }: { options: { pictureId: string } }): void {
    app.tarvo.mainMenu?._loadUserPicture(options.pictureId);
  }

  /** The edit screen first finishes what it does itself after a save. */
  onEditViewSave({ options }: { options: SavedRecord }): void {
    setTimeout(() => goOnAfterSave(options));
  }

  onListSettingsSave({ options }: { options: { module: string } }): void {
    this.layoutManager.invalidateLayouts({ list: { modules: [options.module], isObsolete: true } });
  }
}

function findPane(selector: string): HTMLElement {
  const pane = document.querySelector<HTMLElement>(selector);
  if (!pane) throw new Error(`The page has no element ${selector}.`);
  return pane;
}
