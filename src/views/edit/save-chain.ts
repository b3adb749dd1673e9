import type { Attributes } from '../../framework/records/model';
import { awaitCallback } from '../../framework/utils/await-callback';

export interface SaveRequest {
  /** The caller reports the result of the save to the user and decides what happens next. */
  skipResultHandling?: boolean;
  /**
   * Sends the record's values instead of the form, after everything else is saved. Runs even if no value has changed.
   */
  sendInstead?: (values: Attributes) => Promise<unknown>;
  /** Whether `sendInstead` still makes sense. Otherwise, nothing at all is saved. */
  isStillDue?: () => Promise<boolean>;
}

/** Why a save ended early without an error. */
export type SaveStop = (typeof STOPS)[number];
const STOPS = ['unchanged', 'invalid', 'duplicate', 'conflict', 'offline', 'cancelled'] as const;

/** The result of a save. */
export type SaveOutcome = { result: 'saved' | SaveStop } | { result: 'error'; error: unknown; step?: string };

interface NamedStep {
  name: string;
  run(): Promise<SaveStop | undefined>;
}

/** The form that extensions use: the step calls back when it's complete, with what stops the save. */
type CallbackStep = (done: (reason?: unknown) => void) => unknown;

/** A step of a save. It returns a reason to stop the save, or throws an error. */
export type SaveStep = NamedStep | CallbackStep;

/** Runs the steps in order until one of them stops the save. */
export async function runSaveSteps(steps: SaveStep[]): Promise<SaveOutcome> {
  let name: string | undefined;
  try {
    for (const step of steps) {
      ({ name } = step);
      const stop = await (typeof step === 'function' ? runWithCallback(step) : step.run());
      if (stop) return { result: stop };
    }
    return { result: 'saved' };
  } catch (error) {
    return { result: 'error', error, step: name };
  }
}

async function runWithCallback(step: CallbackStep): Promise<SaveStop | undefined> {
  try {
    await awaitCallback(step);
    return undefined;
  } catch (reason) {
    const stop = STOPS.find((each) => each === reason);
    if (!stop) throw reason;
    return stop;
  }
}
