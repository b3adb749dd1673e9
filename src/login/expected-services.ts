/** Members of later services that signing in and out calls. */

declare module '../framework/expected-services' {
  interface CallerId {
    /** Forgets the callers that the phone knows by name. */
    reset(options: { isHardReset: boolean; isForced: boolean }): Promise<void>;
  }
}

declare module '../app/start-up/expected-services' {
  interface BulkLoader {
    reset(): void;
  }
  interface PushNotifications {
    /** What the server knows this phone by. */
    readTokenFromCache(): string | undefined;
  }
}

declare module '../ui/expected-services' {
  interface Dashboards {
    cleanDashboardsCache(): void;
  }
}

export {};
