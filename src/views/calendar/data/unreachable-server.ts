import { HttpError } from '../../../framework/api/http-error';

/**
 * If the server can't be reached, the stored data is used, also when the sign-in page of a Wi-Fi answers. Other errors are
 * reported to the user.
 */
export function endUnlessUnreachable(error: unknown): undefined {
  if (!(error instanceof HttpError) || error.textStatus === 'abort') throw error;
  if (error.status && error.textStatus !== 'parsererror') throw error;
}
