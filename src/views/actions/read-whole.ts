import { isOnline } from '../../app/utils/connection';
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
  app.alert.show('record_incomplete', { level: 'warning', messages: explainLack(), autoClose: true });
  return false;
}

/** Why the app only has a part of a record, which it has just asked for. */
export function explainLack(): string {
  return app.lang.get(isOnline() ? 'ERR_MOBILE_RECORD_NOT_SENT' : 'ERR_MOBILE_RECORD_INCOMPLETE');
}
