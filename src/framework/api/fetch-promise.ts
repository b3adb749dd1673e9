/** The promise of an answer that carries the number of its request, also on every promise chained to it. */
export class FetchPromise<Answer> extends Promise<Answer> {
  requestId: number | null = null;
}
