/**
 * Services that the rooms around the framework provide, with the members that the framework itself calls.
 * They are optional here because the framework runs without them, in tests for example.
 */
export interface ScreenHistory {
  getCurrentUrl(): string;
}

declare module './app' {
  interface Services {
    navigation?: { history: ScreenHistory };
    offlineEnabled?: boolean;
  }
}
