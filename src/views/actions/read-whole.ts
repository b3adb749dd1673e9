import { isOnline } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Loads the complete record for a conversion. A list or card only has some of its values, and another user may already
 * have converted it.
 */
export async function readWhole({
  module,
  id,
}: Pick<TarvoBean, 'module' | 'id'>): Promise<TarvoBean | undefined> {
  const whole = app.data.createBean(module, { id });
  try {
    await whole.fetchAsync({ params: isOnline() ? { skipOfflineRead: true } : undefined });
    return whole;
  } catch {
    // The error has already been reported to the user.
    return undefined;
  }
}
