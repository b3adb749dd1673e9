import { openSetupScreen } from '../app/start-up/setup-screen';
import { app } from '../framework/app';
import { answerInTime } from '../framework/utils/answer-in-time';

declare module '../framework/app' {
  interface Services {
    /** Undefined in a plain web page, which can't receive calls. */
    callerIdSetup?: CallerIdSetup;
  }
}

/** Offers new users to show the names of callers. */
export class CallerIdSetup {
  /** The phone's last answer. */
  isCallerIdEnabled = false;

  /** Without an answer, the feature is offered. */
  async checkCallerId(): Promise<void> {
    this.isCallerIdEnabled = await answerInTime(app.deviceServices.isCallerIdEnabled()).catch(() => false);
  }

  /** Whether the feature is available and not enabled on the phone yet. */
  isRequired(): boolean {
    return app.supportedFeatures.callerId && !this.isCallerIdEnabled;
  }

  /** Calls `done` when the user has answered. */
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
