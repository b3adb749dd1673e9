import { debounce } from 'lodash-es';
import { logError } from '../../app/logger';
import type { ScreenChange } from '../../app/screens/controller';
import { isElVisible } from '../../app/utils/page';
import { getTarvoVersion } from '../../app/version-info';
import { app } from '../../framework/app';
import {
  chooseStep,
  isNewStep,
  prepareSteps,
  type TutorialMark,
  type TutorialStep,
  tutorialSteps,
} from './tutorial-steps';

declare module '../../framework/app' {
  interface Services {
    tutorial: Tutorial;
  }
}

/** The app version in which the user saw each step. */
interface TutorialPrefs {
  viewed: Record<string, string>;
}

/** Milliseconds until the controls of a new screen have reached their positions. */
const SETTLING_TIME = 300;
/** The items of a list can take longer. */
const ATTEMPTS = 10;

/** Explains the controls of a screen to users, once. */
export class Tutorial {
  config = tutorialSteps;
  data?: Record<string, TutorialStep>;
  /** Set while the marks are visible or about to appear. */
  instance?: object;
  #screen: ScreenChange = {};

  init(): void {
    app.on('app:view:change', (screen) => {
      this.#screen = screen;
      this.#offerSoon();
    });
    // The items of a list load later than its screen.
    app.events.on('data:sync:success', () => this.#offerSoon());
  }

  #offerSoon = debounce((attempts = ATTEMPTS): void => {
    const { module, modelId, action, isDynamic } = this.#screen;
    if (!module || action || isDynamic) return;
    // A record that can't be loaded may lose its controls. Show the step after it has loaded.
    if (modelId && !app.controller.layoutManager.getRecordLayout()?.model?.dataFetched) return;
    const name = modelId ? 'detail' : 'list';
    this.show(name, module);
    if (!this.instance && attempts && this.hasStepToShow(name, module)) this.#offerSoon(attempts - 1);
  }, SETTLING_TIME);

  /** Shows the step for a screen, if there is a new one and its controls are visible. */
  show(name: string, module?: string): void {
    const key = this.getStepName(name, module);
    if (!key || this.instance || !this.#findMarks(key).length) return;
    this.instance = {};
    this.#open(key).catch((error) => {
      this.instance = undefined;
      logError(error);
    });
  }

  async #open(stepKey: string): Promise<void> {
    const { TutorialOverlayView } = await app.areas.load('tutorial');
    // The user may have moved on in the meantime.
    const marks = this.#findMarks(stepKey);
    this.instance = marks.length
      ? app.view.createView({ name: TutorialOverlayView, marks, stepKey })
      : undefined;
  }

  #findMarks(key: string): TutorialMark[] {
    return (this.data?.[key]?.content ?? []).filter(({ selector }) => this.getItem(selector));
  }

  hasStepToShow(name: string, module?: string): boolean {
    return Boolean(this.getStepName(name, module));
  }

  getStepName(name: string, module?: string): string | undefined {
    if (!app.config.ui.showTutorial) return undefined;
    this.data ??= prepareSteps(this.config, app.isNative);
    return chooseStep(this.data, this.getPrefs().viewed, name, module);
  }

  getPrefs(): TutorialPrefs {
    return { viewed: {}, ...app.loginManager.getSetting('tutorialPrefs') };
  }

  noteSeen(key: string): void {
    const { viewed } = this.getPrefs();
    app.loginManager.setSetting({ tutorialPrefs: { viewed: { ...viewed, [key]: getTarvoVersion() } } });
  }

  /** Finds the control on the record's screen, or else on the list. Undefined when it isn't visible. */
  getItem(selector: string): HTMLElement | undefined {
    const { layoutManager } = app.controller;
    const layout = layoutManager.getRecordLayout() ?? layoutManager.getRootLayout();
    const item = layout?.el.querySelector<HTMLElement>(selector);
    return item && isElVisible(item) ? item : undefined;
  }

  // For extensions

  isNewStep(key: string): boolean {
    return isNewStep(this.config[key], this.getPrefs().viewed[key]);
  }

  /** Resets the tutorial, so that every step is shown again. */
  resetPrefs(): void {
    app.loginManager.setSetting({ tutorialPrefs: { viewed: {} } });
  }
}
