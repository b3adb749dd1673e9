/*
 * Gives tests a small running app with real navigation, controller, alerts and overlays, but with
 * stubbed access rights, metadata and settings. setUpScreens resets the page body, fills the app's
 * services, registers the screens and the header by type name, and only then starts the managers.
 * The screens render one line of text from a shared template, so a test navigates and then checks
 * with read what a pane shows.
 */
import { difference } from 'lodash-es';
import { vi } from 'vitest';
import { NavigationHistory } from '../../app/navigation/navigation-history';
import { NavigationManager } from '../../app/navigation/navigation-manager';
import { Router } from '../../app/navigation/router';
import { Routing } from '../../app/navigation/routing';
import { StepRegistry } from '../../app/navigation/step-registry';
import { ActiveComponents } from '../../app/screens/active-components';
import { TarvoController } from '../../app/screens/controller';
import type { HeaderButton, HeaderConfig } from '../../app/screens/header-config';
import { Interruptions } from '../../app/screens/interruptions';
import { app } from '../../framework/app';
import { AlertManager } from '../../framework/components/alert-manager';
import type { GlobalEvents } from '../../framework/components/component';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { OverlayManager } from '../overlays/overlay-manager';
import { StaticView } from '../static-view';
import { TarvoView } from '../tarvo-view';
import { setUpApp } from '../test-app';
import { TarvoLayout } from './tarvo-layout';

/** A screen that gets app events while it is visible. */
class TestScreen extends TarvoView {
  override template = 'screen';
  override globalEvents(): GlobalEvents {
    return { 'app:sync': () => {} };
  }
}

class ListScreen extends TestScreen {
  override _stringType = 'list';
}

class DetailScreen extends TestScreen {
  override _stringType = 'detail';
}

class EditScreen extends TestScreen {
  override _stringType = 'edit';
}

export class Picker extends TestScreen {
  override _stringType = 'picker';
}

/** A screen on which the user has chosen some contacts. */
class ContactPicker extends TestScreen {
  override _stringType = 'selection-list';
  /**
   * The beans are made during construction, and the registration loop in setUpScreens constructs
   * an instance, so app.data must be usable by then.
   */
  #selected = ['c1', 'c2', 'c3'].map((id) => app.data.createBean('Contacts', { id }));

  getSelectedModels(): TarvoBean[] {
    return this.#selected;
  }

  getUnseenModels(): TarvoBean[] {
    return [];
  }

  deselect(records: TarvoBean[]): void {
    // Records are compared by identity, so another bean with the same id removes nothing. The
    // result is a new array; one that getSelectedModels returned earlier stays as it was.
    this.#selected = difference(this.#selected, records);
  }

  setBusy(): void {}
}

export class TestHeader extends StaticView {
  override _stringType = 'header';
  override template = 'header';
  /**
   * The spread makes a copy, so setConfig can merge into it without changing the options passed
   * in.
   */
  settings: HeaderConfig = { ...membersOf(this.options.config) };

  static getBaseButtonNames(): HeaderButton[] {
    return ['back', 'save', 'cancel'];
  }

  setTitle(title: string): void {
    // This changes only the DOM. The next render takes the heading from settings.title again.
    this.$('h1').text(title);
  }

  setSubtitle(): void {}

  setConfig(settings: HeaderConfig): void {
    Object.assign(this.settings, settings);
    this.render();
  }
}

const FRAME = `
  <div id="tarvo">
    <main id="content"><div class="background hide"></div></main>
    <section id="content-child"><div class="background hide"></div></section>
    <div id="alerts"></div>
  </div>`;

/** Adds the page frame, the navigation and a few screens to the app. */
export function setUpScreens({ isTablet = false } = {}): void {
  // New content for the body doesn't remove the body's own classes, which would otherwise leak
  // from one test into the next.
  document.body.className = '';
  document.body.innerHTML = FRAME;
  setUpApp({
    screen: '<div class="scroll">{{name}} {{module}} {{model.id}}</div>',
    header: '<h1 tabindex="-1">{{settings.title}}</h1>',
    'overlay-default': '<div class="overlay"></div>',
  });
  // Read after setUpApp, so that the spreads below extend the services it has just set.
  const { acl, config, metadata, lang } = app;
  // The whole literal is evaluated before the app receives any of it. The constructors called here
  // therefore still see the earlier services, and not each other.
  Object.assign(app, {
    isTablet,
    isSynced: true,
    isBodyScrollRequired: false,
    offlineEnabled: false,
    acl: { ...acl, hasAccess: () => true },
    activeComponents: new ActiveComponents(),
    alert: new AlertManager(),
    api: { ...app.api, isAuthenticated: () => true },
    config: {
      ...config,
      modules: { ...config.modules, nonAclModules: [] },
      ui: { ...config.ui, constantlyVisibleViews: [], maxAlertsPerLayout: 2, refreshOnResumeTimeout: 1000 },
    },
    controller: new TarvoController(),
    error: { ...app.error, isAccessError: () => false },
    interruptions: new Interruptions(),
    lang: { ...lang, getModuleName: (module: string) => module },
    metadata: { ...metadata, getDropdownViews: () => null },
    navigation: { manager: new NavigationManager(), history: new NavigationHistory() },
    overlayManager: new OverlayManager(),
    platform: { android: false, ios: false },
    router: new Router(),
    routing: new Routing(),
    stepRegistry: new StepRegistry(),
    supportedFeatures: {},
    syncAlertManager: { pause: vi.fn(), resume: vi.fn() },
    tarvo: { ...app.tarvo, timePaused: 0 },
  });
  app.view.TarvoLayout = TarvoLayout;
  // The type name is an instance field, so a throwaway instance is created to read it. These
  // classes must therefore work without options. Picker isn't registered here.
  for (const cmp of [ListScreen, DetailScreen, EditScreen, ContactPicker, TestHeader]) {
    app.componentRegistry.registerComponent({ cmp, baseType: new cmp()._stringType });
  }
  // The loop registers a class under its own type name only, so the second name for the same
  // header is added by hand.
  app.componentRegistry.registerComponent({ cmp: TestHeader, baseType: 'headerEdit' });
  app.navigation.manager.init();
  app.alert.init();
  app.controller.init();
}

/** Returns the text of a pane: the title of its header, then the content of its screen. */
export function read(pane: '#content' | '#content-child' = '#content'): string {
  // Matches come in document order, not in the order of the selectors. A title "Contacts" above
  // the content "list Contacts c1" gives "Contacts: list Contacts c1"; an empty pane gives an
  // empty string.
  const texts = [...document.querySelectorAll(`${pane} h1, ${pane} .scroll`)].map(
    (element) => element.textContent,
  );
  return texts.join(': ').trim();
}
