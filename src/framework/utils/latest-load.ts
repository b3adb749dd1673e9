/**
 * Runs loads of which only the latest counts: the answer or the failure of one that was overtaken, or dropped,
 * reaches nobody.
 *
 *     const report = await this.#load.run(() => fetchReport(id));
 *     if (report) this.show(report);
 */
export class LatestLoad {
  #latest?: symbol;

  get isRunning(): boolean {
    return this.#latest !== undefined;
  }

  /** Gives what the load gives, or nothing when it is no longer the latest. */
  async run<Result>(load: () => Result | PromiseLike<Result>): Promise<Result | undefined> {
    const own = Symbol('load');
    this.#latest = own;
    try {
      const result = await load();
      return this.#latest === own ? result : undefined;
    } catch (error) {
      if (this.#latest === own) throw error;
      return undefined;
    } finally {
      if (this.#latest === own) this.#latest = undefined;
    }
  }

  /** Forgets the running load. */
  drop(): void {
    this.#latest = undefined;
  }
}
