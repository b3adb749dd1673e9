import type { HttpError } from '../../framework/api/http-error';
import type { RequestCallbacks } from '../../framework/api/record-requests';

/** Helpers for asynchronous work. */
export const promise = {
  /** Runs the function and returns a promise, even if the function throws. */
  async try<Result>(work: () => Result | PromiseLike<Result>): Promise<Result> {
    return work();
  },

  /** Runs the callback for all items in parallel. Rejects on the first failure. */
  async map<Item, Result>(
    items: Item[],
    work: (item: Item) => Result | PromiseLike<Result>,
  ): Promise<Result[]> {
    return Promise.all(items.map((item) => work(item)));
  },

  /** Runs the callback for one item after the other. Stops at the first failure. */
  async mapSeries<Item, Result>(
    items: Item[],
    work: (item: Item, index: number) => Result | PromiseLike<Result>,
  ): Promise<Result[]> {
    const results: Result[] = [];
    for (const [index, item] of items.entries()) results.push(await work(item, index));
    return results;
  },

  /** Waits for all promises and returns the value or error of each. Never rejects. */
  async allSettled(promises: unknown[]): Promise<unknown[]> {
    const outcomes = await Promise.allSettled(promises);
    return outcomes.map((outcome) => (outcome.status === 'fulfilled' ? outcome.value : outcome.reason));
  },
};

/** Creates request callbacks from a single callback that receives the error as its first argument. */
export function wrapAsyncCallback(
  callback: (error: HttpError | null, data?: unknown) => void,
): Pick<RequestCallbacks, 'success' | 'error'> {
  return { success: (data) => callback(null, data), error: callback };
}
