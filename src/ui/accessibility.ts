declare module '../framework/app' {
  interface Services {
    accessibility: typeof accessibility;
  }
}

/** Extensions call this after drawing something of their own; the markup of this app needs no such repair. */
export const accessibility = {
  run(): void {},
};
