import type { Attributes } from '../../framework/records/model';

export interface SaveRequest {
  /** The caller itself tells the user how the save ended, and goes on. */
  skipResultHandling?: boolean;
  /** Sends the values of the record in place of the form, also when none has changed, after all else is saved. */
  sendRecord?: (values: Attributes) => Promise<unknown>;
}

/** Why a save ended early although nothing went wrong. */
export type SaveStop = 'unchanged' | 'invalid' | 'duplicate' | 'offline' | 'cancelled';

/** How a save ended. */
export type SaveOutcome = { result: 'saved' | SaveStop } | { result: 'error'; error: unknown };

/** One step of a save. It gives a reason to end the save there, or fails with an error. */
export interface SaveStep {
  name: string;
  run(): Promise<SaveStop | undefined>;
}

/** Takes the steps one after the other, up to the first that ends the save. */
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
