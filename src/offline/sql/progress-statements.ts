import type { SqlStatement } from '../../plugins/platform-calls';

/** Statements on `_progress`: where the parts of the exchange with the server continue, as JSON. */

/** The pull of changes, and the download of the user's records. */
export type ProgressPart = 'pull' | 'download';

export const selectAllProgress: SqlStatement = { sql: 'SELECT part, value FROM _progress' };

export function selectProgress(part: ProgressPart): SqlStatement {
  return { sql: 'SELECT value FROM _progress WHERE part = ?', params: [part] };
}

export function storeProgress(part: ProgressPart, value: unknown): SqlStatement {
  return {
    sql: 'REPLACE INTO _progress (part, value) VALUES (?, ?)',
    params: [part, JSON.stringify(value)],
  };
}
