import { isPlainObject } from 'lodash-es';
import { membersOf } from '../utils/members';
import type { Failure, HttpParameters, HttpResponse } from './http-layer';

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
  textStatus: Failure;
  errorThrown: string;
  /** The body of a JSON answer. */
  payload?: Record<string, unknown>;
  /** The server's error code, such as "invalid_grant". */
  code?: string;
  /** Key of the text that tells the user what failed, where the sender knows a better one than the status. */
  label?: string;
  isFileUploadError?: boolean;
  /** Only the device was asked, and it doesn't have the record: nobody knows whether there is one. */
  isNotStored?: boolean;

  constructor(request: FailedRequest, textStatus: Failure = 'error', errorThrown = '') {
    super();
    const xhr = request.xhr ?? {};
    this.request = Object.assign(request, { xhr });
    this.status = xhr.status ?? 0;
    this.responseText = xhr.responseText ?? '';
    this.textStatus = textStatus;
    this.errorThrown = errorThrown;
    this.payload = readPayload(xhr);
    if (typeof this.payload?.error === 'string') this.code = this.payload.error;
    if (typeof this.payload?.error_message === 'string') this.message = this.payload.error_message;
  }

  /**
   * Whether the CRM itself has answered, and not something on the way to it: a proxy during an upgrade, the sign-in page
   * of a Wi-Fi. Those say nothing of records.
   */
  get isFromCrm(): boolean {
    // A file can be refused in an answer without a status, which has only the reason.
    const isRefusedFile = !this.status && this.responseText !== '';
    return typeof this.payload?.error === 'string' || isRefusedFile;
  }

  /** There is no such record, or no longer. */
  get isGone(): boolean {
    return this.status === 404 && this.isFromCrm;
  }

  /** The user may not do this, or not see it. */
  get isForbidden(): boolean {
    return this.status === 403 && this.isFromCrm;
  }

  /** The record as it is now, when the server has refused a change because somebody else was faster. */
  get newerRecord(): Record<string, unknown> | undefined {
    const record = this.payload?.record;
    return this.status === 409 && isPlainObject(record) ? membersOf(record) : undefined;
  }

  override toString(): string {
    return [
      `HTTP error: ${this.status}`,
      `type: ${this.textStatus}`,
      `error: ${this.errorThrown}`,
      `response: ${this.responseText}`,
      `code: ${this.code}`,
      `message: ${this.message}`,
    ].join('\n');
  }
}

/** What the CRM says with such a status, for those who hear of it in another way than by its answer. */
export function createRefusal(
  status: number,
  { params, ...answer }: Record<string, unknown> & Pick<FailedRequest, 'params'> = {},
): HttpError {
  const responseText = JSON.stringify({ error: 'refused', ...answer });
  return new HttpError({
    params,
    xhr: { status, responseText, getResponseHeader: () => 'application/json' },
  });
}

function readPayload(response: Partial<HttpResponse>): Record<string, unknown> | undefined {
  if (!response.getResponseHeader?.('Content-Type')?.startsWith('application/json')) return undefined;
  try {
    const payload: unknown = JSON.parse(response.responseText ?? '');
    return isPlainObject(payload) ? membersOf(payload) : undefined;
  } catch {
    return undefined;
  }
}
