import { app } from '../framework/app';
import type { LogRow } from './sql/log-row';

/** How long the user waits, in milliseconds. */
const PATIENCE = 10_000;

/**
 * Sends the changes that wait on the device, if some of them matter for what the user does next. Returns false if such a change
 * still waits: there is no answer, the server refuses it, or the user has to decide about a conflict.
 */
export async function sendWaitingChanges(matters: (row: LogRow) => boolean): Promise<boolean> {
  const { push, storage } = app.offline?.layers ?? {};
  if (!push || !storage) return true;
  // Without the database, nothing can be sent from it either. The storage reports its own errors.
  const readAll = () => storage.log.list().catch(() => []);
  if (!(await readAll()).some(matters)) return true;
  const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE));
  await Promise.race([push.syncNow().catch(() => {}), patience]);
  return !(await readAll()).some(matters);
}
