import type { RequestHandle } from '../api/record-requests';
import type { Context, ContextLoadOptions } from '../records/context';

/** Options for loading a component's data. The callbacks run before the promise settles. */
export interface LoadOptions extends ContextLoadOptions {
  /** The user has pulled down to refresh, and sees the progress there. */
  byPtr?: boolean;
  success?: (...results: unknown[]) => void;
  error?: (...results: unknown[]) => void;
}

/**
 * Loads a context's data. The promise resolves with the arguments of the success callback and rejects with the
 * request's error. It resolves with nothing if the load is aborted or there is nothing to load.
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
      // An aborted request only calls `complete`.
      complete: (request?: RequestHandle) => {
        resolve(undefined);
        options.complete?.(request);
      },
    });
    if (!isLoading) resolve(undefined);
  });
}
