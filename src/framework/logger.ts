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
  /** Does nothing: each line has one of the weights above. */
  log: Write;
  /** The names of the levels that the log can be set to, with their weights. */
  levels: Readonly<Record<string, number>>;
  getLevel(): string;
}
