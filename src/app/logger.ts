import { app } from '../framework/app';
import type { Logger } from '../framework/logger';
import { toPrintable } from './log-format';

export const LogLevel = { dev: 0, prod: 1, error: 2 } as const;

export type LogLevelName = keyof typeof LogLevel;

let level: LogLevelName = 'dev';

/** Logs a message for developers. */
export function logDev(...items: unknown[]): void {
  write('dev', items);
}

/** Logs a message that helps to trace what happened on a customer's device. */
export function logProd(...items: unknown[]): void {
  write('prod', items);
}

/** Logs an error. */
export function logError(...items: unknown[]): void {
  write('error', items);
}

/** Sets the lowest level that is logged. An unknown name counts as "prod". */
export function setLogLevel(name: string): void {
  level = isLevelName(name) ? name : 'prod';
}

/** Sends the framework's log messages to the same log. */
export const frameworkLogger: Logger = {
  trace: logDev,
  debug: logDev,
  info: logDev,
  warn: logDev,
  error: logError,
  fatal: logError,
  log() {},
  levels: LogLevel,
  getLevel: () => level,
};

function isLevelName(name: string): name is LogLevelName {
  return Object.hasOwn(LogLevel, name);
}

function write(lineLevel: LogLevelName, items: unknown[]): void {
  if (LogLevel[lineLevel] < LogLevel[level]) return;
  const print = lineLevel === 'error' ? console.error : console.log;
  // A phone keeps all lines, so they are short there.
  const isDetailed = level === 'dev' || !app.isNative;
  print(`[${toTime(new Date())}]`, ...toPrintable(items, isDetailed));
}

/** Formats the time as "3:04:09 PM". The browser's formatter is many times slower than the rest of logging. */
function toTime(date: Date): string {
  const hours = date.getHours();
  const [minutes, seconds] = [date.getMinutes(), date.getSeconds()].map((part) => `${part}`.padStart(2, '0'));
  return `${hours % 12 || 12}:${minutes}:${seconds} ${hours < 12 ? 'AM' : 'PM'}`;
}
