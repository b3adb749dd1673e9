import type { HttpRequest } from './http-request';

/**
 * Requests that replace each other, such as two taps on a star. Each waits until the one before has ended, because a slow
 * connection can change their order.
 */
export class RequestLines {
  readonly #lines = new Map<unknown, Set<HttpRequest>>();
  readonly #send: (request: HttpRequest) => void;

  constructor(send: (request: HttpRequest) => void) {
    this.#send = send;
  }

  add(request: HttpRequest): void {
    const { line } = request.params;
    const requests = this.#lines.get(line) ?? new Set();
    this.#lines.set(line, requests.add(request));
    if (requests.size === 1) this.#send(request);
    else request.stop = () => request.settle({ textStatus: 'abort', errorThrown: 'abort' });
  }

  /** Sends the next one if the removed one was first. */
  remove(request: HttpRequest): void {
    const { line } = request.params;
    const requests = this.#lines.get(line);
    const [first] = requests ?? [];
    if (!requests?.delete(request) || first !== request) return;
    const [next] = requests;
    if (next) this.#send(next);
    else this.#lines.delete(line);
  }
}
