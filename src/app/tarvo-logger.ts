import { app } from '../framework/app';
import { logAppEvents, logComponentEvents, logDomEvents, logPluginCalls } from './log-wiring';
import { frameworkLogger, logDev, logError, logProd, setLogLevel } from './logger';

export interface LoggerOptions {
  /** "dev", "prod" or "error". Any other name counts as "prod". */
  logLevel?: string;
  shouldLogDomEvents?: boolean;
  shouldLogCmpEvents?: boolean;
  shouldLogPlugins?: boolean;
}

let isStarted = false;
/** The log's listeners are never removed, so they must only be added once. */
let isListening = false;

/** The app's log. It writes to the console, which the phone collects. */
export const TarvoLogger = {
  dev: logDev,
  prod: logProd,
  error: logError,
  setLogLevel,

  /** Also starts logging user actions, app events and calls to the phone. Later calls do nothing. */
  start(options: LoggerOptions = {}): void {
    if (isStarted) return;
    isStarted = true;
    const { shouldLogDomEvents = true, shouldLogCmpEvents = true, shouldLogPlugins = true } = options;
    TarvoLogger.configure(options);
    if (isListening) return;
    isListening = true;
    protectLogger();
    if (shouldLogDomEvents) logDomEvents();
    if (shouldLogCmpEvents) {
      logAppEvents();
      logComponentEvents();
    }
    if (shouldLogPlugins) logPluginCalls();
  },

  /** Allows the log to be started again with other options. */
  stop(): void {
    isStarted = false;
  },

  configure({ logLevel }: LoggerOptions): void {
    if (logLevel) setLogLevel(logLevel);
  },
};

/**
 * Prevents extensions from replacing the logger. The app's messages would be missing from the log that users send to
 * support.
 */
function protectLogger(): void {
  Object.defineProperty(app, 'logger', { get: () => frameworkLogger, set() {}, configurable: true });
}
