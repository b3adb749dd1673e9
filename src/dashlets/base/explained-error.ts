/** A failure whose message is for the user. */
export class ExplainedError extends Error {
  override name = 'ExplainedError';
}
