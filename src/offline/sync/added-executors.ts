import { omit, upperFirst } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { awaitCallback } from '../../framework/utils/await-callback';
import { membersOf } from '../../framework/utils/members';
import { type ExecutorOptions, SyncExecutor } from './sync-executor';

interface AddedOptions extends ExecutorOptions {
  /** The name in the settings. */
  name: string;
}

/**
 * For extensions: the base class of their own parts of the sync. The class `app.offline.GreetSyncExecutor` belongs to the
 * setting `offline.syncManager.executors.greet`.
 */
export class AddedSyncExecutor extends SyncExecutor<AddedOptions> {
  readonly name: string;

  constructor(options: AddedOptions) {
    super(options);
    this.name = options.name;
    this.init();
  }

  init(): void {}

  /** Does the work, and calls back at the end, with the error if it has failed. */
  _sync(_done: (error?: unknown) => void): unknown {
    throw new Error('Not implemented. Please override this method with your implementation');
  }

  beforeSync(): void {}

  afterSync(): void {}

  stop(): void {}

  /** Calls back when the run has ended, or at once if none is due. */
  override async sync(callback?: (error?: unknown) => void): Promise<boolean> {
    if (!callback) return super.sync();
    const failure = await super.sync().then(
      () => undefined,
      (error: unknown) => error,
    );
    callback(failure);
    return false;
  }

  /** What an extension exchanges doesn't say how old the app's records are. */
  protected async run(): Promise<boolean> {
    this.beforeSync();
    try {
      await awaitCallback((done) => this._sync(done));
    } finally {
      this.afterSync();
    }
    return false;
  }
}

/** One without a class is left out, and so is one that can't be created. */
export function createAddedExecutors(): SyncExecutor[] {
  const others = omit(app.config.offline.syncManager.executors, ['txLog', 'wins']);
  return Object.entries(others).flatMap(([name, options]) => {
    try {
      const Executor = Reflect.get(app.offline ?? {}, `${upperFirst(name)}SyncExecutor`);
      return [new Executor({ ...membersOf(options), name })];
    } catch (error) {
      logError(`The executor ${name} can't be started. `, error);
      return [];
    }
  });
}
