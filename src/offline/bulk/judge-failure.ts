import { HttpError } from '../../framework/api/http-error';
import { isConnectivityError, reportLater } from '../requests/failures';
import { OfflineError } from '../storage/offline-error';
import type { ModuleProgress } from './download-state';

/** A page is asked for again as often. */
const RETRIES = 3;

/** The sign-in has ended, or the app has to catch up with the server first. */
const ON_HOLD = [401, 412, 433];

/**
 * What becomes of a download when a page could not be read or stored. The page is tried again; or everything waits for
 * a connection, or until the app has been brought up to date; or the module is given up, and the next one comes.
 */
export function judgeFailure(
  error: unknown,
  failures: number,
): 'retry' | 'wait' | 'hold' | { status: ModuleProgress['status'] } {
  if (error === OfflineError.OfflineDisabledError) return 'wait';
  if (error instanceof OfflineError) return { status: `offline_error.Code:${error.code}` };
  if (!(error instanceof HttpError)) return { status: 'unknown_error' };
  if (ON_HOLD.includes(error.status) || error.code === 'invalid_grant') {
    reportLater(error);
    return 'hold';
  }
  if (isConnectivityError(error) && failures <= RETRIES) return 'retry';
  // Without a connection other modules would fare no better.
  return error.status === 0 && error.textStatus !== 'timeout' ? 'wait' : { status: error.status };
}
