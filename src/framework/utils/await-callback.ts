/**
 * Runs a function of an extension that calls back at its end, with the reason if it has failed. It may also throw an error,
 * or be asynchronous.
 */
export async function awaitCallback(work: (done: (reason?: unknown) => void) => unknown): Promise<void> {
  await new Promise<void>((resolve, reject) => {
    const done = (reason?: unknown) => (reason ? reject(reason) : resolve());
    Promise.resolve(done).then(work).catch(reject);
  });
}
