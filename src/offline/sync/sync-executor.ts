import { app } from '../../framework/app';

export interface ExecutorOptions {
  enabled: boolean;
  /** Seconds from the end of one run to the start of the next. */
  interval: number;
  /** The lowest goes first. */
  priority: number;
}

/** One part of the exchange with the server, which runs by itself from time to time. */
export abstract class SyncExecutor<Options extends ExecutorOptions = ExecutorOptions> {
  readonly options: Options;
  /** The run that is on its way. */
  #run?: Promise<void>;
  #lastSyncTime: number | null = null;

  constructor(options: Options) {
    this.options = options;
  }

  /** Fails with what ends the whole exchange for now. */
  protected abstract run(): Promise<void>;

  /** Ends the run as soon as what is on its way has arrived. */
  abstract stop(): void;

  isWorking(): boolean {
    return this.#run !== undefined;
  }

  getLastSyncTime(): number | null {
    return this.#lastSyncTime;
  }

  shouldRun(): boolean {
    const { enabled, interval } = this.options;
    // The clock may have been set back meanwhile.
    const rest = this.#lastSyncTime === null ? Infinity : Math.abs(Date.now() - this.#lastSyncTime);
    const isRested = rest >= interval * 1000;
    return enabled && app.api.isAuthenticated() && !this.isWorking() && isRested;
  }

  /** Does nothing when it is too early, or when the last run still goes on. */
  async sync(): Promise<void> {
    if (!this.shouldRun()) return;
    this.#run = this.run();
    try {
      await this.#run;
    } finally {
      this.#lastSyncTime = Date.now();
      this.#run = undefined;
    }
  }

  /** Somebody waits for it: runs at once, or after the run that is on its way. */
  async syncNow(): Promise<void> {
    await this.#run?.catch(() => {});
    this.endRest();
    await this.sync();
  }

  /** The next run may begin at once. */
  endRest(): void {
    this.#lastSyncTime = null;
  }
}
