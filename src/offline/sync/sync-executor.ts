import { app } from '../../framework/app';

export interface ExecutorOptions {
  enabled: boolean;
  /** Seconds from the end of one run to the start of the next; 0 by default. */
  interval?: number;
  /** Lower numbers run first, and parts without a number last. */
  priority?: number;
}

/** One part of the sync with the server. It runs at regular intervals. */
export abstract class SyncExecutor<Options extends ExecutorOptions = ExecutorOptions> {
  readonly options: Options;
  /** The last run has done all that can be done without the user. */
  protected isLeftToUser = false;
  /** The current run. */
  #run?: Promise<unknown>;
  #lastSyncTime: number | null = null;

  constructor(options: Options) {
    this.options = options;
  }

  /** Returns whether the server has answered. Throws an error to end the whole sync for now. */
  protected abstract run(): Promise<boolean>;

  /** The user has changed something on the device. */
  onChange(): void {}

  /** Ends the run after the current request. */
  abstract stop(): void;

  getPriority(): number | undefined {
    return this.options.priority;
  }

  isWorking(): boolean {
    return this.#run !== undefined;
  }

  shouldRun(): boolean {
    return !this.isWorking() && !this.findObstacle();
  }

  /** Why no run can start, apart from one that is still going on. */
  findObstacle(): string | undefined {
    const { enabled, interval = 0 } = this.options;
    if (!enabled) return 'The settings forbid it.';
    if (!app.api.isAuthenticated()) return 'Nobody is signed in.';
    // The clock may have been set back in the meantime.
    const rest = this.#lastSyncTime === null ? Infinity : Math.abs(Date.now() - this.#lastSyncTime);
    if (rest >= interval * 1000) return undefined;
    return this.isLeftToUser
      ? 'The user has to decide about them.'
      : `The last attempt was less than ${interval} seconds ago.`;
  }

  /**
   * Does nothing if the interval isn't over, or if a run is still going on. Returns whether the server has answered.
   */
  async sync(): Promise<boolean> {
    if (!this.shouldRun()) return false;
    this.#lastSyncTime = Date.now();
    const run = this.run();
    this.#run = run;
    try {
      return await run;
    } finally {
      // Something may have happened during the run that the next one shouldn't wait for.
      if (this.#lastSyncTime !== null) this.#lastSyncTime = Date.now();
      this.#run = undefined;
    }
  }

  /** Does something between two runs. */
  protected async pauseFor<Result>(work: () => Promise<Result>): Promise<Result> {
    while (this.#run) await this.#run.catch(() => {});
    const result = work();
    this.#run = result;
    try {
      return await result;
    } finally {
      this.#run = undefined;
    }
  }

  /** Runs at once, or right after the current run. */
  async syncNow(): Promise<void> {
    await this.#run?.catch(() => {});
    this.endRest();
    await this.sync();
  }

  /** Allows the next run to start at once. */
  endRest(): void {
    this.#lastSyncTime = null;
  }

  // For extensions

  getLastSyncTime(): number | null {
    return this.#lastSyncTime;
  }
}
