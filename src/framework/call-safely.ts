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

/**
 * Runs a step that must not stop what comes after it: if a screen fails while the user leaves it, the next one still has to
 * appear. The error is thrown later, and reported like any other.
 */
export function callAndGoOn(call: () => void): void {
  try {
    call();
  } catch (error) {
    setTimeout(() => {
      throw error;
    });
  }
}
