import type { RequestHandle } from '../api/record-requests';
import type { Context } from '../records/context';
import type { SyncSettings } from '../records/sync-options';

/** How the data of a component is loaded. The callbacks run before the promise settles. */
export interface LoadOptions extends SyncSettings {
  /** Loads also what is loaded already. */
  forceFetch?: boolean;
  /** The user has pulled the screen down, and sees there that it loads. */
  byPtr?: boolean;
  success?: (...results: unknown[]) => void;
  error?: (...results: unknown[]) => void;
}

/**
 * Loads a context's data. The promise gives the arguments of the success callback, and fails with the request's
 * error. It is fulfilled with nothing when the load is aborted, or when there is nothing to load.
 */
export function loadContext(context: Context, options: LoadOptions): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const isLoading = context.loadData({
      ...options,
      success: (...results: unknown[]) => {
        resolve(results);
        options.success?.(...results);
      },
      error: (...results: unknown[]) => {
        reject(
          results[1] || new Error('Unknown error from TarvoView.loadData options.error promise wrapper'),
        );
        options.error?.(...results);
      },
      // An aborted request ends here alone.
      complete: (request?: RequestHandle) => {
        resolve(undefined);
        options.complete?.(request);
      },
    });
    if (!isLoading) resolve(undefined);
  });
}
