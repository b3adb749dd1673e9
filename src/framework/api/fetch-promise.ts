type Reaction<Value, Result> = ((value: Value) => Result | PromiseLike<Result>) | null;

/** A promise that carries the number of its request, and passes it on to every promise chained to it. */
export class FetchPromise<Answer> extends Promise<Answer> {
  requestId: number | null = null;

  setRequestId(id: number | null): this {
    this.requestId = id;
    return this;
  }

  // biome-ignore lint/suspicious/noThenProperty: passes the number on to all chained promises, as `catch` and `finally` call this
  override then<Result = Answer, Recovery = never>(
    onFulfilled?: Reaction<Answer, Result>,
    onRejected?: Reaction<unknown, Recovery>,
  ): FetchPromise<Result | Recovery> {
    const next = super.then(onFulfilled, onRejected);
    return (next as FetchPromise<Result | Recovery>).setRequestId(this.requestId); // chained promises keep the class
  }
}
