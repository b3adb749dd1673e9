/** How long to wait, in milliseconds. */
const PATIENCE = 5000;

/**
 * Rejects if the answer takes too long. For calls to the phone that people shouldn't have to wait for. Callers can't tell
 * whether the phone still does what it was asked.
 */
export function answerInTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('The phone has not answered in time')), PATIENCE);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
