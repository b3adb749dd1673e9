import type { HttpParameters, HttpResponse } from './http-layer';

/** The request of an error: a real one, or the bare response of an answer that turned out to be a failure. */
export interface FailedRequest {
  xhr?: Partial<HttpResponse>;
  params?: Partial<HttpParameters>;
  uid?: number;
  aborted?: boolean;
}

/** A failed request. */
export class HttpError extends Error {
  override name = 'HttpError';
  readonly request: FailedRequest & { xhr: Partial<HttpResponse> };
  /** HTTP status, 0 when nothing came back. */
  status: number;
  responseText: string;
  textStatus: string;
  errorThrown: string;
  /** The parsed body of a JSON answer. */
  payload?: unknown;
  /** The server's error code, such as "invalid_grant". */
  code?: string;
  /** Key of the text that tells the user what failed, where the sender knows a better one than the status. */
  label?: string;
  isFileUploadError?: boolean;

  constructor(request: FailedRequest, textStatus = 'error', errorThrown = '') {
    super();
    const xhr = request.xhr ?? {};
    this.request = Object.assign(request, { xhr });
    this.status = xhr.status ?? 0;
    this.responseText = xhr.responseText ?? '';
    this.textStatus = textStatus;
    this.errorThrown = errorThrown;
  }
}
