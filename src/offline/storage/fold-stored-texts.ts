import { membersOf } from '../../framework/utils/members';
import type { SqlStatement } from '../../plugins/platform-calls';
import { parseJson, readText } from '../sql/column-values';
import { selectProgress, storeProgress } from '../sql/progress-statements';
import type { StorageSession } from './storage-session';

/** So few that screens don't notice when they have to wait for them. */
const ROWS_AT_ONCE = 200;

/**
 * Notes that the texts in these tables may lack their folded forms, or have outdated ones. `after` is the last record of the
 * first table that is done.
 */
export function planFolding(modules: string[], after = ''): SqlStatement {
  return storeProgress('texts', { modules, after });
}

/**
 * Folds the texts of records that were stored before their tables were updated. With thousands of records this takes seconds,
 * so it happens step by step while the app is in use, and continues at the next start. Until then, these texts are found as
 * they are written.
 */
export async function foldStoredTexts(session: StorageSession): Promise<void> {
  while (await session.run(() => foldSome(session), { isQuiet: true }));
}

/** Returns whether there is more to do. */
async function foldSome(session: StorageSession): Promise<boolean> {
  const [[progress] = []] = await session.read([selectProgress('texts')]);
  const { modules, after } = membersOf(parseJson(progress?.value));
  const [module, ...others] = Array.isArray(modules) ? modules.map(String) : [];
  if (!module) return false;
  const table = session.model.table(module);
  const [rows = []] = table ? await session.read([table.selectTexts(String(after), ROWS_AT_ONCE)]) : [];
  const updates = rows.flatMap((row) => table?.foldTexts(row) ?? []);
  const last = rows[ROWS_AT_ONCE - 1];
  const next = last ? planFolding([module, ...others], readText(last, 'id')) : planFolding(others);
  await session.write([...updates, next]);
  return true;
}
