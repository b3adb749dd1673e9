import { app } from '../app';
import type { HttpResponse } from './http-layer';
import type { WireRequest } from './wire-request';

/**
 * Keeps reads fresh after a write. As long as a cached answer from before the write may still be handed out,
 * reads carry the time in their address, which no cache knows.
 */
export class CacheBypass {
  /** Until when cached answers may be in use. */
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

  /** Learns from the answer of a successful request, or from its absence. */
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

/** Bulk requests only read, though they are posted. */
function isBulkRequest({ url }: WireRequest): boolean {
  return /\/bulk(\?|$)/.test(url);
}
