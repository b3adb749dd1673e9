import { HttpError } from '../../../framework/api/http-error';
import { isConnectivityError, isForUser } from '../../../offline/requests/failures';

/**
 * If the server can't be reached, the stored data is used, also when the sign-in page of a Wi-Fi answers, or a proxy. Other
 * errors are reported to the user.
 */
export function endUnlessUnreachable(error: unknown): undefined {
  const isAborted = error instanceof HttpError && error.textStatus === 'abort';
  if (!isConnectivityError(error) || isForUser(error) || isAborted) throw error;
}
