import type { Attributes } from '../../framework/records/model';

export interface SaveRequest {
  /** The caller reports the result of the save to the user and decides what happens next. */
  skipResultHandling?: boolean;
  /**
   * Sends the record's values instead of the form, after everything else is saved. Runs even if no value has changed.
   */
  sendRecord?: (values: Attributes) => Promise<unknown>;
}

/** Why a save ended early without an error. */
export type SaveStop = 'unchanged' | 'invalid' | 'duplicate' | 'conflict' | 'offline' | 'cancelled';

/** The result of a save. */
export type SaveOutcome = { result: 'saved' | SaveStop } | { result: 'error'; error: unknown };

/** A step of a save. It returns a reason to stop the save, or throws an error. */
export interface SaveStep {
  name: string;
  run(): Promise<SaveStop | undefined>;
}

/** Runs the steps in order until one of them stops the save. */
export async function runSaveSteps(steps: SaveStep[]): Promise<SaveOutcome> {
  try {
    for (const step of steps) {
      const stop = await step.run();
      if (stop) return { result: stop };
    }
    return { result: 'saved' };
  } catch (error) {
    return { result: 'error', error };
  }
}
