declare module '../framework/app' {
  interface Services {
    accessibility: typeof accessibility;
  }
}

/** Extensions call this after they draw markup of their own. The app's own markup needs no such repair. */
export const accessibility = {
  run(): void {},
};
