import type { SqlStatement } from '../../plugins/platform-calls';

/** Statements on `_progress`: where work continues that takes longer than one run of the app, as JSON. */

/** The pull of changes, the download of the user's records, and the folding of texts after an update. */
export type ProgressPart = 'pull' | 'download' | 'texts';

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
