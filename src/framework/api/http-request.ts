import type { HttpOutcome, HttpParameters, HttpResponse } from './http-layer';
import type { RequestCallbacks, RequestHandle } from './record-requests';

let lastRequestId = 0;

/** Numbers every request of the page, so that one can be aborted by its number whoever answers it. */
export function nextRequestId(): number {
  return ++lastRequestId;
}

/** One request of the REST client: what is sent, who waits for the answer, and what became of it. */
export class HttpRequest implements RequestHandle {
  readonly uid = nextRequestId();
  readonly params: HttpParameters;
  readonly callbacks: RequestCallbacks;
  xhr?: Partial<HttpResponse>;
  aborted = false;
  /** What the client's notes said when the request was sent. */
  readonly state: Record<string, unknown> = {};
  /** Sent once more because the server hadn't accepted the access token. */
  isRepeated = false;
  /** Called once with the end of the request, whoever answers it. */
  settle: (outcome: HttpOutcome) => void = () => {};
  /** Ends whatever the request does right now: it travels, or waits for a new token. */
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
