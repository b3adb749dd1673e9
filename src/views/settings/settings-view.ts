/*
 * Lets the user edit settings on a temporary bean filled from `settingSteps`, each of which reads
 * and applies its own part. `#before` holds the values to compare with: it tells the guard whether
 * something has changed, and `save()` which steps to apply. A change in the model shows the theme
 * or completes the start screen. `save()` applies the changed steps in order, moves `#before`
 * along and then leaves. Disposal without a finished save undoes the preview.
 */
import { pick } from 'lodash-es';
import { setFontSize } from '../../app/device/font-size';
import { logError } from '../../app/logger';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { askEither } from '../../app/utils/ask-either';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { keepFocus } from '../../ui/keep-focus';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { getFirstPanelFields } from '../../ui/view-field-lists';
import { SettingsGuard } from '../drafts/settings-guard';
import { isChanged, type SettingsForm, settingSteps, showTheme, toTheme } from './setting-steps';
import { isSwitch, listSwitches } from './setting-switches';
import {
  completeStartScreen,
  getStartScreenFields,
  isStartScreenPart,
  type StartScreen,
} from './start-screen';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    settings: typeof SettingsView;
  }
}

const PANEL = 'app:sync';

/**
 * The user's settings for the look and behavior of the app. Nothing is stored before Save. Leaving without it
 * reverts the preview.
 */
export class SettingsView extends StaticView {
  declare model: TarvoBean;
  override _stringType = 'settings';
  override template = 'settings';
  override className = 'view__edit view__settings';
  override fallbackFieldTemplate = 'edit';
  override _bodyScroll = true;
  #before: Attributes = {};
  readonly #guard = new SettingsGuard(this, () => {
    const form = { values: this.model.attributes, before: this.#before };
    return settingSteps.some((step) => isChanged(step, form));
  });
  #isSaved = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'change [role=switch]': ({ target }) => this.#switch(target), ...own });
  }

  override initialize(options: TarvoViewOptions): void {
    const values: Attributes[] = settingSteps.map((step) => step.read());
    options.model = app.data.createBean('Settings', Object.assign({}, ...values));
    // A copy, because edits to the model must not change the values they are compared with.
    this.#before = { ...options.model.attributes };
    super.initialize(options);
    this.listenTo(this.model, 'change', this.onSettingChange);
    // The user hasn't chosen it.
    this.listenTo(this.model, 'default:taken', (name: string) => {
      // The baseline follows the model, so that a default doesn't count as a change to save.
      this.#before[name] = this.model.get(name);
    });
  }

  override isEditView(): boolean {
    return true;
  }

  override getDisplayFields(): ViewField[] {
    const { configurableFontSize, showLogLevelSetting } = app.config.ui;
    const mapsApps = app.mapsApps.getAvailableApps();
    // An entry is a field name or `false`, which matches no field. With a single map app there is
    // nothing to choose, so `mapsApp` needs at least two.
    const hidden = [
      !configurableFontSize && 'fontSize',
      // A browser stays light.
      !app.isNative && 'colorTheme',
      !showLogLevelSetting && 'logging',
      (!app.supportedFeatures.maps || Object.keys(mapsApps).length < 2) && 'mapsApp',
    ];
    // Switches are left out because the `switches` getter lists them from the same panel.
    return getFirstPanelFields(this.meta)
      .filter((field) => !hidden.includes(field.name ?? '') && !isSwitch(field))
      .map((field) => (field.name === 'mapsApp' ? { ...field, options: mapsApps } : field));
  }

  /** The user may have installed or removed map apps. */
  override onAppResume(): void {
    super.onAppResume();
    const { mapsApp } = this.model.attributes;
    const stored = app.mapsApps.getCurrentApp();
    // The current map app can have changed in the meantime, so the baseline follows it. The user's
    // own choice stays in the model unless that map app is gone.
    this.#before.mapsApp = stored;
    if (!(String(mapsApp) in app.mapsApps.getAvailableApps())) this.model.set({ mapsApp: stored });
    keepFocus(this.$el, () => this.setActiveForm());
  }

  // For the template

  get startScreenFields(): ViewField[] {
    return app.supportedFeatures.settingsDefaultView ? getStartScreenFields(this.#startScreen) : [];
  }

  get switches() {
    return listSwitches(getFirstPanelFields(this.meta)).map((each) => ({
      ...each,
      isOn: Boolean(this.model.get(each.name)),
    }));
  }

  // Preview

  get #startScreen(): StartScreen {
    return pick(this.model.attributes, Object.keys(this.model.attributes).filter(isStartScreenPart));
  }

  onSettingChange(): void {
    const changed = Object.keys(this.model.changed);
    if (changed.includes('colorTheme')) showTheme(toTheme(this.model.get('colorTheme'))).catch(logError);
    if (changed.some(isStartScreenPart)) this.#followStartScreen();
  }

  /** Replaces the fields that depend on the changed choice. */
  #followStartScreen(): void {
    const chosen = this.#startScreen;
    const next = completeStartScreen(chosen);
    // Silent, because a change event would call `onSettingChange()` again. After a change from
    // Modules to Dashboards, this removes `default_module`, and `next` brings the first dashboard
    // and `-1` for all its dashlets.
    for (const name of Object.keys(chosen)) if (!(name in next)) this.model.unset(name, { silent: true });
    this.model.set(next, { silent: true });
    keepFocus(this.$el, () => this.render());
  }

  async #switch(input: HTMLInputElement): Promise<void> {
    const { name, checked } = input;
    this.model.set(name, checked);
    if (name !== 'touchId') return;
    if (!checked) {
      app.localSecurityManager.resetTempCredential();
      return;
    }
    // A rejected setup counts as one that wasn't completed: both turn the switch off again.
    const isSetUp = await app.localSecurityManager.performTouchIdSetup().catch(() => false);
    if (isSetUp || this.disposed) return;
    this.model.set(name, false);
    // Set by hand, because a change to this name doesn't render the view.
    input.checked = false;
  }

  // Save and Cancel

  onBeforeLeave(question: LeaveQuestion): void {
    this.#guard.answer(question);
  }

  onHeaderSaveClick(): boolean {
    this.save().catch(logError);
    return true;
  }

  /** Stores the changed settings one after the other. Stays on the screen after an error. */
  async save(): Promise<void> {
    // The values are copied, so that a declined offline change is taken back in the form only, and
    // edits made during the save don't get into it.
    const form: SettingsForm = { values: { ...this.model.attributes }, before: this.#before };
    if (form.values.offline !== form.before.offline) {
      const isConfirmed = await confirmOfflineMode(Boolean(form.values.offline));
      // Nothing has been stored yet, so the user finds the form as it was.
      if (isConfirmed === undefined) return;
      if (!isConfirmed) form.values.offline = form.before.offline;
    }
    const steps = settingSteps.filter((step) => isChanged(step, form));
    const { session } = app.api;
    setFontSize(String(form.values.fontSize));
    const hasPanel = steps.some(({ isSlow }) => isSlow?.(form));
    if (hasPanel) app.overlayManager.show(PANEL, { template: 'preloader-panel' });
    this.#guard.isSettled = true;
    try {
      for (const step of steps) {
        await step.apply(form);
        // Runs after each step, so that another save after an error skips what is already stored:
        // if the second of three steps fails, the second and third remain. The old object isn't
        // modified, because `form.before` must keep the earlier values for the comparisons after
        // the loop.
        this.#before = { ...this.#before, ...pickChanged(form, step) };
      }
    } catch (error) {
      // Some changes are still unsaved, so the guard has to be active again.
      this.#guard.isSettled = false;
      throw error;
    } finally {
      // If the session has ended meanwhile, it is that of the next sign-in.
      if (hasPanel && app.api.session === session) app.overlayManager.hide(PANEL);
    }
    // Reached only when every step has succeeded. From here on, disposal keeps the preview.
    this.#isSaved = true;
    // Saving other settings while offline mode is already on must not set up another bulk load.
    const isOfflineOn = app.offlineEnabled && form.values.offline !== form.before.offline;
    const leave = () => {
      app.tarvo.mainMenu?.render();
      if (!this.disposed) app.controller.goUp();
      // The user has left with the browser's Back button, to a screen that is still in the former language.
      else if (form.values.language !== form.before.language) reopenScreens();
    };
    if (isOfflineOn && app.bulkLoader) app.bulkLoader.setupBulkLoad(leave);
    else leave();
  }

  #revertPreview(): void {
    setFontSize(app.loginManager.getSetting('fontSize'));
    app.localSecurityManager.resetTempCredential();
    if (this.model.get('colorTheme') !== this.#before.colorTheme) {
      showTheme(toTheme(this.#before.colorTheme)).catch(logError);
    }
  }

  protected override _dispose(): void {
    // Goes first, because reverting still reads the model.
    if (!this.#isSaved) this.#revertPreview();
    super._dispose();
  }
}

function reopenScreens(): void {
  app.controller.clean({ disposeAll: true });
  // The dashboards have gone with the screens. Otherwise, only the next sync would bring them back.
  if (app.supportedFeatures.dashboards) app.tarvo.dashboards.start();
  app.router.refresh();
}

function pickChanged({ values }: SettingsForm, step: (typeof settingSteps)[number]): Attributes {
  const { names } = step;
  // `names` is a list or a test function. Going through the names in `values` serves both.
  return pick(
    values,
    Object.keys(values).filter((name) => (Array.isArray(names) ? names.includes(name) : names(name))),
  );
}

/** Both answers save the other settings. Undefined if the user closes the question, and wants to go on here. */
function confirmOfflineMode(isOn: boolean): Promise<boolean | undefined> {
  return askEither(app.lang.get(isOn ? 'LBL_OFFLINE_ENABLE_PROMPT' : 'LBL_OFFLINE_DISABLE_PROMPT'));
}
