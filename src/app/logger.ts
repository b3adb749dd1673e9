export type LogLevelName = 'dev' | 'prod' | 'error';

export interface LoggerOptions {
  logLevel?: string;
  shouldLogDomEvents?: boolean;
  shouldLogCmpEvents?: boolean;
  shouldLogPlugins?: boolean;
}

/** Writes a line that only developers need. */
export function logDev(...items: unknown[]): void {
  console.log(...items);
}

/** Writes a line that helps to follow what happened on a customer's device. */
export function logProd(...items: unknown[]): void {
  console.log(...items);
}

/** Writes an error. */
export function logError(...items: unknown[]): void {
  console.error(...items);
}
