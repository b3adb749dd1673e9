/**
 * Wraps an action, such as a question to the user, so that only one call runs at a time. Further calls do nothing
 * meanwhile and resolve to undefined.
 */
export function exclusive<Arguments extends unknown[], Result>(
  action: (...values: Arguments) => Promise<Result>,
): (...values: Arguments) => Promise<Result | undefined> {
  let isRunning = false;
  return async (...values) => {
    if (isRunning) return undefined;
    isRunning = true;
    try {
      return await action(...values);
    } finally {
      isRunning = false;
    }
  };
}
