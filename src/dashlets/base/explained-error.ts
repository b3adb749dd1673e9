import { takeFailureText } from '../../app/errors/take-failure-text';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** A failure whose message is for the user. */
export class ExplainedError extends Error {
  override name = 'ExplainedError';
}

/** Reads the record of a dashboard. Why that has failed is told by the dashlet, and by no alert. */
export async function readParentRecord(
  record: TarvoBean,
  options: Parameters<TarvoBean['fetchAsync']>[0],
): Promise<void> {
  try {
    await record.fetchAsync({ ...options, message: null, forceAlert: true });
  } catch {
    throw new ExplainedError(takeFailureText());
  }
}
