import type { Logger } from '../framework/logger';
import { toPrintable } from './log-format';

export const LogLevel = { dev: 0, prod: 1, error: 2 } as const;

export type LogLevelName = keyof typeof LogLevel;

let level: LogLevelName = 'dev';

/** Writes a line for developers. */
export function logDev(...items: unknown[]): void {
  write('dev', items);
}

/** Writes a line that helps to follow what happened on a customer's device. */
export function logProd(...items: unknown[]): void {
  write('prod', items);
}

/** Writes an error. */
export function logError(...items: unknown[]): void {
  write('error', items);
}

/** Sets how weighty a line must be to be written. An unknown name counts as "prod". */
export function setLogLevel(name: string): void {
  level = isLevelName(name) ? name : 'prod';
}

/** The framework's log lines end up in the same place. */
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
  print(`[${toTime(new Date())}]`, ...toPrintable(items, level === 'dev'));
}

/** Such as "3:04:09 PM". The browser's own formats take many times longer than everything else about a line. */
function toTime(date: Date): string {
  const hours = date.getHours();
  const [minutes, seconds] = [date.getMinutes(), date.getSeconds()].map((part) => `${part}`.padStart(2, '0'));
  return `${hours % 12 || 12}:${minutes}:${seconds} ${hours < 12 ? 'AM' : 'PM'}`;
}
