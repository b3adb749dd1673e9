import { isObject } from '../http/api-request.ts';

const MOST_REPORTS = 100;

/** The crash reports from clients, for developers and tests. */
export class CrashLog {
  #reports: unknown[] = [];

  /** Reads an envelope: lines of JSON, with a line before each report that gives its type. */
  add(envelope: string): void {
    const lines = envelope.split('\n').flatMap(readLine);
    const reports = lines.filter(
      (_line, index) => isObject(lines[index - 1]) && lines[index - 1]?.type === 'event',
    );
    this.#reports = [...this.#reports, ...reports].slice(-MOST_REPORTS);
  }

  list(): unknown[] {
    return this.#reports;
  }

  clear(): void {
    this.#reports = [];
  }
}

/** Attachments aren't JSON, and this log doesn't need them. */
function readLine(line: string): Record<string, unknown>[] {
  try {
    const value: unknown = JSON.parse(line);
    return isObject(value) ? [value] : [];
  } catch {
    return [];
  }
}
