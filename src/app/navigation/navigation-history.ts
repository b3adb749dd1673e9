import type { StepRecord } from './step-record';

/** The way of the user through the app. The browser's history only mirrors it. */
export class NavigationHistory {
  /** Opens the address that the page was loaded with. */
  start(): void {}

  stop(): void {}

  /** The steps behind the present one, the oldest first. */
  getSteps(): StepRecord[] {
    return [];
  }

  getCurrentStep(): StepRecord | null {
    return null;
  }

  /** The step that Back leads to; with `includeSkipped` the one that was on show last, kept or not. */
  getPrevStep(_options: { includeSkipped?: boolean } = {}): StepRecord | undefined {
    return undefined;
  }

  /** With its "#"; empty before the first step. */
  getCurrentUrl(): string {
    return '';
  }

  getStepById(_id?: number): StepRecord | undefined {
    return undefined;
  }

  /** The number of steps, the present one included. */
  getLength(): number {
    return 1;
  }

  clear(): void {}
}
