import { vi } from 'vitest';
import { type Failure, HttpLayer } from './http-layer';
import type { WireRequest } from './wire-request';

/** A request that is waiting for its answer. */
interface SentRequest extends WireRequest {
  answer(body: unknown, status?: number, headers?: Record<string, string>): Promise<void>;
  fail(end: Failure): Promise<void>;
}

/** A network for tests. It records requests and answers them when the test says so. */
export class FakeNetwork {
  readonly sent: SentRequest[] = [];
  /** When something is missing, the app asks whether the server still answers. It does, unless a test is about that. */
  isAddressKnown = true;

  readonly http = new HttpLayer((request, onEnd) => {
    const response = { readyState: 4, status: 0, statusText: '', responseText: '', responseURL: request.url };
    let headers: Record<string, string> = {};
    const end = (how: 'load' | Failure) => {
      onEnd(how);
      // Callbacks of promises that wait for this answer run before the test continues.
      return new Promise<void>((resolve) => setTimeout(resolve));
    };
    this.sent.push({
      ...request,
      fail: end,
      answer: (body, status = 200, extraHeaders = {}) => {
        headers = { 'Content-Type': 'application/json', ...extraHeaders };
        Object.assign(response, {
          status,
          responseText: typeof body === 'string' ? body : JSON.stringify(body),
        });
        const count = this.sent.length;
        const ended = end('load');
        const isAsked = this.sent.length > count && this.sent.at(-1)?.url.includes('ping/whattimeisit');
        if (isAsked && this.isAddressKnown) this.sent.pop()?.answer('"now"');
        return ended;
      },
    });
    return Object.assign(response, {
      getResponseHeader: (name: string) => headers[name] ?? null,
      getAllResponseHeaders: () => '',
      abort: () => onEnd('abort'),
    });
  });

  /** The last request whose URL contains this text. */
  last(part = ''): SentRequest {
    const request = this.sent.findLast(({ url }) => url.includes(part));
    if (!request) throw new Error(`Nothing was sent to ${part}`);
    return request;
  }

  /** The same, but waits for the request if it hasn't been sent yet. */
  next(part: string): Promise<SentRequest> {
    return vi.waitFor(() => this.last(part), 10_000);
  }

  /**
   * Answers the next request whose URL contains this text and removes it, so that the next call answers another one.
   */
  async answer(part: string, body: unknown, status?: number): Promise<void> {
    const request = await this.next(part);
    this.sent.splice(this.sent.indexOf(request), 1);
    await request.answer(body, status);
  }

  /** Every request so far, as "GET /rest/v10/me". */
  get log(): string[] {
    return this.sent.map(({ method, url }) => `${method} ${url}`);
  }
}
