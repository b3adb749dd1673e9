/** How long to wait, in milliseconds. */
const PATIENCE = 5000;

/**
 * Rejects if the phone or the server takes too long. For calls that people shouldn't have to wait for. Callers can't tell
 * whether what they asked for is still done.
 */
export function answerInTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('There was no answer in time')), PATIENCE);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
