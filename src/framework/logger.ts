declare module './app' {
  interface Services {
    logger: Logger;
  }
}

type Write = (...items: unknown[]) => void;

/** How the framework reports: six levels of weight, each taking any number of items. */
export interface Logger {
  trace: Write;
  debug: Write;
  info: Write;
  warn: Write;
  error: Write;
  fatal: Write;
}
