import { app } from '../../framework/app';
import { canBeCopied } from '../../framework/records/known-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Loads the complete record for a copy or conversion. A list or card only has some of its values, and another user may
 * already have converted it. Without a connection, the device may know no others: then the user is told so.
 */
export async function readWhole({
  module,
  id,
}: Pick<TarvoBean, 'module' | 'id'>): Promise<TarvoBean | undefined> {
  const whole = app.data.createBean(module, { id });
  try {
    await whole.fetchAsync({ isServerFirst: true });
  } catch {
    // The error has already been reported to the user.
    return undefined;
  }
  return checkWhole(whole) ? whole : undefined;
}

/** Returns whether a loaded record can be copied, and tells the user if it can't. */
export function checkWhole(record: TarvoBean): boolean {
  if (canBeCopied(record)) return true;
  const messages = app.lang.get('ERR_MOBILE_RECORD_INCOMPLETE');
  app.alert.show('record_incomplete', { level: 'warning', messages, autoClose: true });
  return false;
}
