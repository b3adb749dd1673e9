import { openSetupScreen } from '../app/start-up/setup-screen';
import { app } from '../framework/app';

declare module '../framework/app' {
  interface Services {
    /** Missing in a plain web page, which no one calls. */
    callerIdSetup?: CallerIdSetup;
  }
}

/** Offers new users to have the phone name callers. */
export class CallerIdSetup {
  /** What the phone has said last. */
  isCallerIdEnabled = false;

  async checkCallerId(): Promise<void> {
    this.isCallerIdEnabled = await app.deviceServices.isCallerIdEnabled();
  }

  /** Whether there are callers to name, and the phone doesn't ask for them yet. */
  isRequired(): boolean {
    return app.supportedFeatures.callerId && !this.isCallerIdEnabled;
  }

  /** Calls back when the user has answered. */
  async setup(done: () => void): Promise<void> {
    const view = await app.areas.loadViewForUser('caller-id-setup');
    if (!view) {
      done();
      return;
    }
    openSetupScreen(view, () => {
      app.controller.disposeDynamic();
      done();
    });
  }
}
