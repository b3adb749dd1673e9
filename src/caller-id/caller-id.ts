import { app } from '../framework/app';
import type { CallerIdSync, ResetOptions, SyncOptions } from './sync/caller-id-sync';
import { readSyncState, type SyncStatus } from './sync-state';

declare module '../framework/app' {
  interface Services {
    /** Missing in a plain web page, which no one calls. */
    callerId?: CallerId;
  }
}

/**
 * Lets the phone name whoever calls. What everyone can ask stands here; the work is loaded when there is some: see
 * `CallerIdSync`.
 */
export class CallerId {
  get status(): SyncStatus {
    return readSyncState().status;
  }

  /** When the last successful sync began. */
  get syncDate(): string | undefined {
    return readSyncState().syncDate;
  }

  /** Whether the user has allowed the phone to ask for names. */
  isEnabled(): Promise<boolean> {
    return app.deviceServices.isCallerIdEnabled();
  }

  /** The modules whose records can call, as far as the user may read them. */
  getAvailableModules(): string[] {
    return app.config.callerId.modules.filter(
      (module) => app.metadata.getModule(module) && app.acl.hasAccess('read', module),
    );
  }

  async start(): Promise<void> {
    return (await loadSync()).start();
  }

  async synchronize(options?: SyncOptions): Promise<void> {
    return (await loadSync()).synchronize(options);
  }

  async reset(options?: ResetOptions): Promise<void> {
    return (await loadSync()).reset(options);
  }

  /** The user may have switched the names on or off in the phone's settings. */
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
