import { takeFailureText } from '../../app/errors/take-failure-text';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** An error whose message is shown to the user. */
export class ExplainedError extends Error {
  override name = 'ExplainedError';
}

/** Loads the record that a dashboard belongs to. If that fails, the dashlet shows the reason and no alert appears. */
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
