import { app } from './app';

/**
 * Runs what the app hasn't defined itself, such as a function of an extension, and returns the result. When it fails, its
 * error is logged, and the app goes on without a result.
 */
export function callSafely<Result>(what: string, call: () => Result): Result | undefined {
  try {
    return call();
  } catch (error) {
    app.logger.error(`${what} has failed: `, error);
    return undefined;
  }
}
