import { HttpError } from '../../framework/api/http-error';
import { isConnectivityError, isForUser, reportLater } from '../requests/failures';
import { OfflineError } from '../storage/offline-error';
import type { ModuleProgress } from './download-state';

/** How often a failed page is requested again. */
const RETRIES = 3;

/**
 * Decides how the download continues when a page couldn't be read or stored: try the page again, wait for a connection,
 * wait until the user has signed in or synced, or skip the module.
 */
export function judgeFailure(
  error: unknown,
  failures: number,
): 'retry' | 'wait' | 'hold' | { status: ModuleProgress['status'] } {
  if (error === OfflineError.OfflineDisabledError) return 'wait';
  if (error instanceof OfflineError) return { status: `offline_error.Code:${error.code}` };
  if (isForUser(error)) {
    reportLater(error);
    return 'hold';
  }
  if (!(error instanceof HttpError)) return { status: 'unknown_error' };
  if (isConnectivityError(error) && failures <= RETRIES) return 'retry';
  // Without a connection, the next module would fail too.
  return error.status === 0 && error.textStatus !== 'timeout' ? 'wait' : { status: error.status };
}
