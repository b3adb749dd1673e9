import type { HttpOutcome, HttpParameters, HttpResponse } from './http-layer';
import type { RequestCallbacks, RequestHandle } from './record-requests';

let lastRequestId = 0;

/** Gives every request of the page a unique number, by which it can be aborted wherever it is processed. */
export function nextRequestId(): number {
  return ++lastRequestId;
}

/** One request of the REST client: its parameters, callbacks and outcome. */
export class HttpRequest implements RequestHandle {
  readonly uid = nextRequestId();
  readonly params: HttpParameters;
  readonly callbacks: RequestCallbacks;
  xhr?: Partial<HttpResponse>;
  aborted = false;
  /** The client's state properties at the time when the request was sent. */
  readonly state: Record<string, unknown> = {};
  /** The request was sent again because the server had refused the access token. */
  isRepeated = false;
  /** The session in which the request was made. */
  session = 0;
  /** Called once when the request ends, whether the server or the device answers it. */
  settle: (outcome: HttpOutcome) => void = () => {};
  /** Stops what the request is doing: being sent, or waiting for a new token. */
  stop: () => void = () => {};

  constructor(params: HttpParameters, callbacks: RequestCallbacks = {}) {
    this.params = params;
    this.callbacks = callbacks;
  }

  abort(): void {
    this.aborted = true;
    this.stop();
  }
}
