/**
 * Runs loads of which only the latest counts. Results and failures of earlier or dropped loads are ignored.
 *
 *     const report = await this.#load.run(() => fetchReport(id));
 *     if (report) this.show(report);
 */
export class LatestLoad {
  #latest?: symbol;

  get isRunning(): boolean {
    return this.#latest !== undefined;
  }

  /** Returns the result of the load, or undefined if a later load has started. */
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

  /** Ignores the result of the running load. */
  drop(): void {
    this.#latest = undefined;
  }
}
