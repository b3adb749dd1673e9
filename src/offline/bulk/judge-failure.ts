import { HttpError } from '../../framework/api/http-error';
import { isConnectivityError, isForUser, reportLater } from '../requests/failures';
import type { ServerCalls } from '../requests/server-calls';
import { OfflineError } from '../storage/offline-error';
import type { ModuleProgress } from './download-state';

/** How often a failed page is requested again. */
const RETRIES = 3;

/**
 * Decides how the download continues when a page couldn't be read or stored: try the page again, wait for a connection,
 * wait until the user has signed in or synced, or skip the module.
 */
export async function judgeFailure(
  error: unknown,
  failures: number,
  server: Pick<ServerCalls, 'getServerTime'>,
): Promise<'retry' | 'wait' | 'hold' | { status: ModuleProgress['status'] }> {
  if (error === OfflineError.OfflineDisabledError) return 'wait';
  if (error instanceof OfflineError) return { status: `offline_error.Code:${error.code}` };
  if (isForUser(error)) {
    reportLater(error);
    return 'hold';
  }
  if (!(error instanceof HttpError)) return { status: 'unknown_error' };
  if (isConnectivityError(error)) {
    if (failures <= RETRIES) return 'retry';
    // Without a connection, the next module would fail too.
    const isLost = error.status === 0 && error.textStatus !== 'timeout';
    if (isLost || !(await isReachable(server))) return 'wait';
  }
  // A page that can't be read has the status of a success.
  return { status: error.textStatus === 'parsererror' ? 'unknown_error' : error.status };
}

/** The sign-in page of a Wi-Fi, or a proxy in front of the server, may have answered in its place. */
function isReachable(server: Pick<ServerCalls, 'getServerTime'>): Promise<boolean> {
  return server.getServerTime().then(
    () => true,
    () => false,
  );
}
