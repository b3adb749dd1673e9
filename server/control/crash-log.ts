import { isObject } from '../http/api-request.ts';

const MOST_REPORTS = 100;

/** The crash reports that clients have sent, for developers and tests to look at. */
export class CrashLog {
  #reports: unknown[] = [];

  /** Takes in an envelope: lines of JSON, in which each report follows a line that says what it is. */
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

/** Attachments are no JSON; nobody needs them here. */
function readLine(line: string): Record<string, unknown>[] {
  try {
    const value: unknown = JSON.parse(line);
    return isObject(value) ? [value] : [];
  } catch {
    return [];
  }
}
