/*
 * Services that the app does without so far, with the members that are called already. Whoever adds one declares
 * it in its own module, as every other service is, and takes it out of here.
 */

// What the phone tells, and is told

interface CallerId {
  getAvailableModules(): string[];
  start(): Promise<void>;
  /** Forgets the callers that the phone knows by name. */
  reset(options: { isHardReset: boolean; isForced: boolean }): Promise<void>;
}

declare module '../framework/app' {
  interface Services {
    callerId?: CallerId;
    callerIdSetup?: { isRequired(): boolean; setup(done: () => void): void };
    callerIdStorage?: { migratePatchTable(): Promise<void> };
  }
}

export {};
