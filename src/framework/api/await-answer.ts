import { HttpError } from './http-error';
import type { RequestCallbacks } from './record-requests';

/**
 * Sends a request that has callbacks, and returns a promise of its answer. If there is only an address to call, use
 * `app.api.callAsync`.
 */
export function awaitAnswer<Answer = unknown>(
  send: (callbacks: RequestCallbacks<Answer>) => unknown,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    // Settle the promise even if the request ends without a result.
    const complete = () => reject(new HttpError({}, 'abort', 'abort'));
    send({ success: resolve, error: reject, complete });
  });
}
