import type { FetchPromise } from '../../../framework/api/fetch-promise';
import { app } from '../../../framework/app';

/** Tracks the calendar's open requests, so that they can be canceled together. */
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

  /** Returns true if a request was canceled. */
  abortAll(): boolean {
    const ids = [...this.#running];
    this.#running.clear();
    for (const id of ids) app.api.abortRequest(id);
    return ids.length > 0;
  }
}
