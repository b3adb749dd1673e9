import { app } from '../../framework/app';
import type { ScreenChange } from '../screens/controller';

declare module '../../framework/app' {
  interface Services {
    setupBuddyManager: SetupAssistant;
  }
}

/** A one-time setup step with its own screen. */
export interface SetupStep {
  /** Refreshes the step's state. Called before `isStepNeeded`. */
  update?(): Promise<void>;
  isStepNeeded(): boolean;
  /** Returns false to postpone the step. */
  canPerformStep?(): boolean;
  /** Calls back when the user has left the step's screen. */
  showSetupView(done: () => void): void;
  cleanupStep?(): void;
}

interface SetupItem {
  id: string;
  /** Returns nothing if the app doesn't have the feature. */
  getStep(): SetupStep | undefined;
  /** The step itself knows whether it is done. Other steps are done once the user has seen them. */
  isSelfTracking?: boolean;
}

/** The steps for new users, in order. */
const ITEMS: SetupItem[] = [
  { id: 'callerId', getStep: getCallerIdStep },
  { id: 'localSecurity', getStep: () => app.localSecurityManager },
  { id: 'bulkLoad', getStep: getBulkLoadStep, isSelfTracking: true },
];

function getCallerIdStep(): SetupStep | undefined {
  const { callerIdSetup: setup } = app;
  return (
    setup && {
      update: () => setup.checkCallerId(),
      isStepNeeded: () => setup.isRequired(),
      showSetupView: (done) => setup.setup(done),
    }
  );
}

function getBulkLoadStep(): SetupStep | undefined {
  const { bulkLoader: loader } = app;
  const { setupOnStartEnabled } = app.config.offline.bulkLoad;
  if (!loader || !setupOnStartEnabled) return undefined;
  return { isStepNeeded: () => loader.isRequired(), showSetupView: (done) => loader.setupBulkLoad(done) };
}

/** Guides new users through the setup, once per sign-in. */
export class SetupAssistant {
  /** Index of the current step. Not set before the first run. */
  #index?: number;
  #walk = 0;
  #done = () => {};

  isSetupBuddySupported(): boolean {
    return app.config.setupBuddyEnabled;
  }

  isActive(): boolean {
    return this.#getItem() !== undefined;
  }

  /** Shows all pending steps, one after the other. */
  show(done: () => void): void {
    this.#showFrom(0, done);
  }

  /** Called at a start without a sync. The app may have ended before the user had answered the last question. */
  showLast(done: () => void): void {
    this.#showFrom(ITEMS.length - 1, done);
  }

  #showFrom(index: number, done: () => void): void {
    this.#index = this.isSetupBuddySupported() ? index : ITEMS.length;
    this.#done = done;
    this.#goOn();
  }

  /**
   * Called when the app resumes. The user may have completed the current step elsewhere, for example in the phone's
   * settings.
   */
  async resume(done: () => void): Promise<void> {
    this.#done = done;
    const item = this.#getItem();
    const step = item?.getStep();
    await step?.update?.();
    if (item !== this.#getItem() || step?.isStepNeeded()) return;
    app.controller.disposeDynamic();
    this.#goOn();
  }

  isSetupBuddyItemCompleted(id: string): boolean {
    const item = ITEMS.find((each) => each.id === id);
    return item?.isSelfTracking ? !item.getStep()?.isStepNeeded() : Boolean(getViewed()[id]);
  }

  /** Resets the assistant, so that it offers all steps again. */
  resetPref(): void {
    app.loginManager.removeSetting('setupBuddy');
    this.#index = undefined;
  }

  #getItem(): SetupItem | undefined {
    return this.#index === undefined ? undefined : ITEMS[this.#index];
  }

  async #goOn(): Promise<void> {
    // This run replaces an earlier one that may still be waiting.
    this.#walk += 1;
    const walk = this.#walk;
    for (let item = this.#getItem(); item; item = this.#getItem()) {
      const isLeft = (await this.#offer(item)) === 'left';
      if (walk !== this.#walk || this.#index === undefined) return;
      // Stop here. Another step would cover the screen that the user has opened.
      this.#index = isLeft ? ITEMS.length : this.#index + 1;
    }
    this.#done();
  }

  async #offer({ id, getStep, isSelfTracking }: SetupItem): Promise<'done' | 'left'> {
    const step = getStep();
    if (!step || this.isSetupBuddyItemCompleted(id)) return 'done';
    await step.update?.();
    const isNeeded = step.isStepNeeded();
    if (isNeeded && step.canPerformStep?.() === false) return 'done';
    const outcome = isNeeded ? await showStep(step) : 'done';
    if (outcome === 'done' && !isSelfTracking)
      app.loginManager.setSetting('setupBuddy', { viewed: { ...getViewed(), [id]: true } });
    step.cleanupStep?.();
    return outcome;
  }
}

/** Waits until the user has completed the step's screen or left it, for example through a link. */
function showStep(step: SetupStep): Promise<'done' | 'left'> {
  return new Promise((resolve) => {
    const onViewChange = ({ isDynamic }: ScreenChange) => isDynamic || end('left');
    const end = (outcome: 'done' | 'left') => {
      app.events.off('app:view:change', onViewChange);
      resolve(outcome);
    };
    app.events.on('app:view:change', onViewChange);
    step.showSetupView(() => end('done'));
  });
}

/** Returns the steps that the user has already seen with this sign-in. */
function getViewed(): Record<string, boolean> {
  return app.loginManager.getSetting('setupBuddy')?.viewed ?? {};
}
