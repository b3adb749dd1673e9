import type { FetchPromise } from '../../../framework/api/fetch-promise';
import { app } from '../../../framework/app';

/** Knows the requests that the calendar waits for, so that they can be given up together. */
export class RequestTracker {
  readonly #running = new Set<number>();

  async track<Answer>(request: FetchPromise<Answer>): Promise<Answer> {
    const id = request.requestId ?? 0;
    this.#running.add(id);
    try {
      return await request;
    } finally {
      this.#running.delete(id);
    }
  }

  /** True when there was one. */
  abortAll(): boolean {
    const ids = [...this.#running];
    this.#running.clear();
    for (const id of ids) app.api.abortRequest(id);
    return ids.length > 0;
  }
}
