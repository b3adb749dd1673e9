declare module './app' {
  interface Services {
    logger: Logger;
  }
}

type Write = (...items: unknown[]) => void;

/** The framework's logger. It has six levels, and each method takes any number of values. */
export interface Logger {
  trace: Write;
  debug: Write;
  info: Write;
  warn: Write;
  error: Write;
  fatal: Write;
  /** Does nothing, because every line needs one of the levels above. */
  log: Write;
  /** The names of the log levels, with their weights. */
  levels: Readonly<Record<string, number>>;
  getLevel(): string;
}
