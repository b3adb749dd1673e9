import { app } from '../framework/app';
import type { CallerIdSync, CallerSyncOptions, ResetOptions } from './sync/caller-id-sync';
import { readSyncState, type SyncStatus } from './sync-state';

declare module '../framework/app' {
  interface Services {
    /** Undefined in a plain web page, which can't receive calls. */
    callerId?: CallerId;
  }
}

/**
 * Lets the phone show the names of callers. This is the part that the whole app can use. `CallerIdSync` does the work
 * and is only loaded when needed.
 */
export class CallerId {
  get status(): SyncStatus {
    return readSyncState().status;
  }

  /** When the last successful sync started. */
  get syncDate(): string | undefined {
    return readSyncState().syncDate;
  }

  /** Whether the user has allowed the phone to show names from the app. */
  isEnabled(): Promise<boolean> {
    return app.deviceServices.isCallerIdEnabled();
  }

  /** The modules with callers that the user may read. */
  getAvailableModules(): string[] {
    return app.config.callerId.modules.filter(
      (module) =>
        app.metadata.getModule(module) &&
        ['read', 'list', 'view'].every((action) => app.acl.hasAccess(action, module)),
    );
  }

  async start(): Promise<void> {
    return (await loadSync()).start();
  }

  async synchronize(options?: CallerSyncOptions): Promise<void> {
    return (await loadSync()).synchronize(options);
  }

  async reset(options?: ResetOptions): Promise<void> {
    return (await loadSync()).reset(options);
  }

  /** The user may have turned the feature on or off in the phone's settings. */
  async onAppResume(): Promise<void> {
    try {
      if (!(await this.isEnabled())) await this.reset({ isHardReset: true });
      else if (this.status === 'notStarted') await this.start();
    } catch (error) {
      app.logger.error(error);
    }
  }
}

async function loadSync(): Promise<CallerIdSync> {
  const { callerIdSync } = await app.areas.load('callerId');
  return callerIdSync;
}
