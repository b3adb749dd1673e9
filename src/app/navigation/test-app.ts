/*
 * Puts a working navigation on the shared app object for tests: the manager, history, router,
 * routing, step registry and interruptions are real, while everything around them is a stub. The
 * stubs read one World object at the moment of each call, so a test can change the world between
 * two navigations. Requests enter through the stubbed controller, which hands them to the manager.
 * The two load methods of that controller draw nothing and append to the shown list instead, which
 * tests can compare with the expected order of screens.
 */
import { app } from '../../framework/app';
import { Interruptions } from '../screens/interruptions';
import type { LeaveQuestion } from '../screens/leave-check';
import type { NavigationTarget } from '../screens/navigation-target';
import type { OpenAgain, ScreenOptions } from '../screens/screen-options';
import { NavigationHistory } from './navigation-history';
import { NavigationInitiator } from './navigation-initiator';
import { NavigationManager } from './navigation-manager';
import { Router } from './router';
import { Routing } from './routing';
import { StepRegistry } from './step-registry';

/**
 * Any other link name makes getRelatedModule return false.
 */
const LINKS: Record<string, string> = { contacts: 'Contacts', calls: 'Calls', emails: 'Emails' };

/** The state of server, user and screens during a test. */
export interface World {
  modules: string[];
  /**
   * Left out of getModuleNames only if the caller passes a filter. getModule still finds them if
   * they are also in the list of modules.
   */
  hiddenModules: string[];
  /** Modules in which the user may not create records. */
  readonlyModules: string[];
  /** Kinds of screens for which the app has no view. */
  missingViews: string[];
  /** Dashboard ids, each with its dashlet ids. */
  dashboards: Record<string, string[]>;
  /**
   * removeSetting deletes from this very object, also when the test has passed it in.
   */
  settings: Record<string, string>;
  isSignedIn: boolean;
  userId: string;
  layouts: { onBeforeLeave(question: LeaveQuestion): void }[];
  /** How to open the lists on top of the current screen again. */
  openings: OpenAgain[];
  /** All screens shown so far: their addresses, or the names of views without an address. */
  shown: string[];
  /** The options of the last screen. */
  place: ScreenOptions;
}

/** Sets up the navigation with a controller that only records the screens it should show. */
export function setUpNavigation(changes: Partial<World> = {}): World {
  // The changes replace whole members: passing dashboards with only d2 removes d1. Arrays are not
  // copied, so an array from the test is the one that grows.
  const world: World = {
    modules: ['Accounts', 'Contacts', 'Calls', 'Emails', 'Users', 'zulo_Inbox'],
    hiddenModules: [],
    readonlyModules: [],
    missingViews: [],
    dashboards: { d1: ['x1'] },
    settings: {},
    isSignedIn: true,
    userId: 'u1',
    layouts: [],
    openings: [],
    shown: [],
    place: {},
    ...changes,
  };
  const navigate = (request: NavigationTarget) => app.navigation.manager.navigate(request);
  // Members of app that are not listed here keep their values from before the call.
  Object.assign(app, {
    isSynced: true,
    offlineEnabled: false,
    acl: {
      // Only creating can be refused. With Calls as a readonly module, "create" gives false for
      // Calls, and every other action gives true.
      hasAccess: (action: string, module: string) =>
        action !== 'create' || !world.readonlyModules.includes(module),
    },
    api: { isAuthenticated: () => world.isSignedIn },
    user: { get: () => world.userId },
    alert: { show() {} },
    areas: { hasLoaded: () => true },
    componentRegistry: {
      getViewClass: (view: string) => view,
      hasView: ({ baseType }: { baseType: string }) => !world.missingViews.includes(baseType),
    },
    config: {
      modules: { nonAclModules: ['About'], nonCreatableModules: ['Users'] },
      ui: { constantlyVisibleViews: ['TxLog'], defaultViewScheme: 'Modules:Accounts' },
    },
    controller: {
      layoutManager: {
        getLayouts: () => world.layouts,
        getOpenings: () => world.openings,
        getRootLayout: () => null,
      },
      navigate: (target: string | NavigationTarget) =>
        navigate(typeof target === 'string' ? { url: target } : target),
      // Passes the navigation as a function, so nothing starts before the interruptions call it.
      openFromOutside: (target: string | NavigationTarget) =>
        app.interruptions.admit(() => app.controller.navigate(target)),
      handleBackButton: () => navigate({ initiator: NavigationInitiator.BACK }),
      navigateToDefaultView: () => navigate({ initiator: NavigationInitiator.HOME }),
      clean() {},
      loadScreen({
        view,
        initOptions,
      }: {
        view: string;
        initOptions?: { code: number; korvelRoute?: string };
      }) {
        // Signing in starts with an empty history.
        if (view === 'login') app.navigation.history.clear();
        // A view "error" with the code 404 is recorded as "error 404". Missing parts leave no gap.
        world.shown.push([view, initOptions?.code, initOptions?.korvelRoute].filter(Boolean).join(' '));
        return [];
      },
      _loadScreen(place: ScreenOptions) {
        // The address comes from the history, so the history must already be at the new step when
        // this runs.
        world.place = place;
        world.shown.push(app.navigation.history.getCurrentUrl());
      },
      getScreenContext: () => world.place,
      getScreenContextRoot: () => world.place.root ?? '',
    },
    data: {
      createBean: () => ({}),
      createBeanCollection: () => ({ models: [] }),
      getRelatedModule: (_module: string, link: string) => LINKS[link] ?? false,
    },
    interruptions: new Interruptions(),
    routing: new Routing(),
    lang: { get: (key: string) => key },
    loginManager: {
      getSetting: (name: string) => world.settings[name],
      removeSetting: (name: string) => delete world.settings[name],
    },
    metadata: {
      getModule: (name: string) => (world.modules.includes(name) ? {} : undefined),
      // The filter's text is not evaluated; any non-empty one hides the hidden modules.
      getModuleNames: ({ filter }: { filter?: string } = {}) =>
        world.modules.filter((name) => !filter || !world.hiddenModules.includes(name)),
    },
    navigation: { manager: new NavigationManager(), history: new NavigationHistory() },
    router: new Router(),
    stepRegistry: new StepRegistry(),
    supportedFeatures: { dashboards: true, settingsDefaultView: true },
    tarvo: {
      dashboards: {
        getDashboard: (id: string) => world.dashboards[id],
        isDashletAvailable: (id: string, dashlet: string) => world.dashboards[id]?.includes(dashlet),
        verifyDefaultView() {},
      },
      syncApp: () => world.shown.push('sync'),
    },
    utils: {},
  });
  // Has to follow the assignment, so that the manager starts with the new services on app.
  app.navigation.manager.init();
  return world;
}
