import { app } from '../../framework/app';
import type { ScreenChange } from '../screens/controller';

declare module '../../framework/app' {
  interface Services {
    setupBuddyManager: SetupAssistant;
  }
}

/** A one-time step with a screen of its own. */
export interface SetupStep {
  /** Finds out how things are, before anybody asks whether the step is needed. */
  update?(): Promise<void>;
  isStepNeeded(): boolean;
  /** False leaves the step for another time. */
  canPerformStep?(): boolean;
  /** Calls back when the user has left the step's screen. */
  showSetupView(done: () => void): void;
  cleanupStep?(): void;
}

interface SetupItem {
  id: string;
  /** Gives nothing when the app has no such feature. */
  getStep(): SetupStep | undefined;
  /** The step itself knows whether it is done; others are done when the user has seen them. */
  isSelfTracking?: boolean;
}

/** What new users are offered, in this order. */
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

/** Leads a user who is new to the app through its set-up, once for each sign-in. */
export class SetupAssistant {
  /** The item whose turn it is; none before the first walk. */
  #index?: number;
  #walk = 0;
  #done = () => {};

  isSetupBuddySupported(): boolean {
    return app.config.setupBuddyEnabled;
  }

  isActive(): boolean {
    return this.#getItem() !== undefined;
  }

  /** Offers every step that is due, one after the other. */
  show(done: () => void): void {
    this.#index = this.isSetupBuddySupported() ? 0 : ITEMS.length;
    this.#done = done;
    this.#goOn();
  }

  /** The user comes back to the app, and may have set up elsewhere what the screen on show is for. */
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

  /** Offers everything again. */
  resetPref(): void {
    app.loginManager.removeSetting('setupBuddy');
    this.#index = undefined;
  }

  #getItem(): SetupItem | undefined {
    return this.#index === undefined ? undefined : ITEMS[this.#index];
  }

  async #goOn(): Promise<void> {
    // Whatever an earlier walk still waits for, this one has taken its place.
    this.#walk += 1;
    const walk = this.#walk;
    for (let item = this.#getItem(); item; item = this.#getItem()) {
      const isLeft = (await this.#offer(item)) === 'left';
      if (walk !== this.#walk || this.#index === undefined) return;
      // Another step would cover the screen that the user has gone to.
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

/** Waits until the user has answered the step's screen, or left it for another one, by a link for example. */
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

/** The steps that the user has seen with this sign-in. */
function getViewed(): Record<string, boolean> {
  return app.loginManager.getSetting('setupBuddy')?.viewed ?? {};
}
