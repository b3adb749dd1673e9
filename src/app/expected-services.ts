/*
 * Services that the app does without so far, with the members that are called already. Whoever adds one declares
 * it in its own module, as every other service is, and takes it out of here.
 */

// What the phone tells, and is told

declare module '../framework/app' {
  interface Services {
    callerIdSetup?: { isRequired(): boolean; setup(done: () => void): void };
  }
}

export {};
