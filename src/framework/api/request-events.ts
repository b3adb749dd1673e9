import type { HttpOutcome, HttpResponse } from './http-layer';
import type { WireRequest } from './wire-request';

/**
 * Events that every request fires on the document. The two without a request mark the start and end of busy periods.
 */
export type RequestEventName =
  'ajaxStart' | 'ajaxSend' | 'ajaxSuccess' | 'ajaxError' | 'ajaxComplete' | 'ajaxStop';

interface RequestNews {
  request: WireRequest;
  response: HttpResponse;
  /** The outcome, once the request has ended. */
  textStatus?: HttpOutcome['textStatus'];
}

export type RequestEvent = CustomEvent<RequestNews | undefined>;

/** The document, or a stand-in where there is no document. */
export const requestEvents: EventTarget = globalThis.document ?? new EventTarget();

export function announce(name: RequestEventName, detail?: RequestEvent['detail']): void {
  requestEvents.dispatchEvent(new CustomEvent(name, { detail }));
}
