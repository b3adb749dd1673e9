import type { HttpOutcome, HttpResponse } from './http-layer';
import type { WireRequest } from './wire-request';

/** What the document hears of every request, whoever sent it. The two without a request mark busy times. */
export type RequestEventName =
  'ajaxStart' | 'ajaxSend' | 'ajaxSuccess' | 'ajaxError' | 'ajaxComplete' | 'ajaxStop';

interface RequestNews {
  request: WireRequest;
  response: HttpResponse;
  /** How it ended, once it has. */
  textStatus?: HttpOutcome['textStatus'];
}

export type RequestEvent = CustomEvent<RequestNews | undefined>;

/** The document, or a stand-in for it where there is none. */
export const requestEvents: EventTarget = globalThis.document ?? new EventTarget();

export function announce(name: RequestEventName, detail?: RequestEvent['detail']): void {
  requestEvents.dispatchEvent(new CustomEvent(name, { detail }));
}
