import type { HttpError } from '../../framework/api/http-error';
import type { RequestCallbacks } from '../../framework/api/record-requests';

/** Helpers for work that ends later. */
export const promise = {
  /** The function's result as a promise, whatever the function throws included. */
  async try<Result>(work: () => Result | PromiseLike<Result>): Promise<Result> {
    return work();
  },

  /** Starts the work for all elements at once; the first failure ends the waiting. */
  async map<Item, Result>(
    items: Item[],
    work: (item: Item) => Result | PromiseLike<Result>,
  ): Promise<Result[]> {
    return Promise.all(items.map((item) => work(item)));
  },

  /** Does the work for one element after the other; the first failure ends it. */
  async mapSeries<Item, Result>(
    items: Item[],
    work: (item: Item, index: number) => Result | PromiseLike<Result>,
  ): Promise<Result[]> {
    const results: Result[] = [];
    for (const [index, item] of items.entries()) results.push(await work(item, index));
    return results;
  },

  /** Waits for all promises and gives the value or the failure of each; never fails itself. */
  async allSettled(promises: unknown[]): Promise<unknown[]> {
    const outcomes = await Promise.allSettled(promises);
    return outcomes.map((outcome) => (outcome.status === 'fulfilled' ? outcome.value : outcome.reason));
  },
};

/** Request callbacks that report to one function, which takes the error first. */
export function wrapAsyncCallback(
  callback: (error: HttpError | null, data?: unknown) => void,
): Pick<RequestCallbacks, 'success' | 'error'> {
  return { success: (data) => callback(null, data), error: callback };
}
