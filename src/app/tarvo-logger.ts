import { app } from '../framework/app';
import { logAppEvents, logComponentEvents, logDomEvents, logPluginCalls } from './log-wiring';
import { frameworkLogger, logDev, logError, logProd, setLogLevel } from './logger';

export interface LoggerOptions {
  /** "dev", "prod" or "error"; any other name counts as "prod". */
  logLevel?: string;
  shouldLogDomEvents?: boolean;
  shouldLogCmpEvents?: boolean;
  shouldLogPlugins?: boolean;
}

let isStarted = false;
/** What the log listens to it never leaves again. */
let isListening = false;

/** The app's one log: the console, which a phone collects. */
export const TarvoLogger = {
  dev: logDev,
  prod: logProd,
  error: logError,
  setLogLevel,

  /** Also logs what the user does, what the app tells itself and what it asks of the phone. Once is enough. */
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

  /** Lets the log be started once more, with other options. */
  stop(): void {
    isStarted = false;
  },

  configure({ logLevel }: LoggerOptions): void {
    if (logLevel) setLogLevel(logLevel);
  },
};

/** Extensions that bring a logger of their own would take the app's lines out of the log that users send to support. */
function protectLogger(): void {
  Object.defineProperty(app, 'logger', { get: () => frameworkLogger, set() {}, configurable: true });
}
