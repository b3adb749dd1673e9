import { app } from './app';

/**
 * Calls a function that an extension may have added, and returns its result. When it fails, its error is logged, and the
 * app goes on without a result.
 */
export function callSafely<Result>(what: string, call: () => Result): Result | undefined {
  try {
    return call();
  } catch (error) {
    app.logger.error(`${what} has failed: `, error);
    return undefined;
  }
}
