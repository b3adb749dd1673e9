import type { HttpParameters, HttpResponse } from './http-layer';
import type { RequestHandle } from './record-requests';

/** One request of the REST client: what is sent, and what became of it. */
export class HttpRequest implements RequestHandle {
  uid = -1;
  aborted = false;
  status?: unknown;
  state: Record<string, unknown> = {};
  xhr?: HttpResponse;
  readonly params: HttpParameters;

  constructor(params: HttpParameters) {
    this.params = params;
  }

  abort(): void {
    this.aborted = true;
  }
}
