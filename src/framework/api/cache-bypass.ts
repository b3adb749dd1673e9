import { app } from '../app';
import type { HttpResponse } from './http-layer';
import type { WireRequest } from './wire-request';

/**
 * Keeps reads fresh after a write. While caches may still return an answer from before the write, reads carry the
 * current time in their URL, so that no cache has a match.
 */
export class CacheBypass {
  /** Cached answers may be outdated until this time. */
  #horizon = 0;
  #isActive = false;

  beforeSend(request: WireRequest): WireRequest {
    if (request.method !== 'GET') {
      if (!isBulkRequest(request)) this.#isActive = this.#isOpen();
      return request;
    }
    this.#isActive &&= this.#isOpen();
    if (!this.#isActive) return request;
    const separator = request.url.includes('?') ? '&' : '?';
    return { ...request, url: `${request.url}${separator}tarvo_timestamp=${Date.now()}` };
  }

  /** Updates the state when a request has ended; there is no response if it failed. */
  afterEnd({ method }: WireRequest, response?: HttpResponse): void {
    if (!response) this.#isActive = this.#isOpen();
    else if (method === 'GET' && !this.#isActive) this.#extend(response.getResponseHeader('Cache-Control'));
  }

  #extend(cacheControl: string | null): void {
    const maxAge = Number(cacheControl?.match(/max-age=(\d+)/i)?.[1]);
    if (!maxAge) return;
    const seconds = Math.min(maxAge, app.config.maxHttpCacheAge);
    this.#horizon = Math.max(this.#horizon, Date.now() + seconds * 1000);
  }

  #isOpen(): boolean {
    return this.#horizon > Date.now();
  }
}

/** Bulk requests are posted, but they only read. */
function isBulkRequest({ url }: WireRequest): boolean {
  return /\/bulk(\?|$)/.test(url);
}
