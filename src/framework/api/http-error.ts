import { isPlainObject } from 'lodash-es';
import { membersOf } from '../utils/members';
import type { Failure, HttpParameters, HttpResponse } from './http-layer';

/** The request that failed, or just the response if a successful answer turned out to report an error. */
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
  /** HTTP status, 0 when there was no response. */
  status: number;
  responseText: string;
  textStatus: Failure;
  errorThrown: string;
  /** The parsed body if the response was JSON. */
  payload?: Record<string, unknown>;
  /** The server's error code, such as "invalid_grant". */
  code?: string;
  /** Label of the message for the user, set when the sender knows a better one than the status gives. */
  label?: string;
  isFileUploadError?: boolean;
  /** The name of the file that was being uploaded. */
  fileName?: string;
  /** Only the device was asked, and it doesn't have the record. The record may still exist on the server. */
  isNotStored?: boolean;
  /** The server refuses everything, for example because its licence has ended. That says nothing about this request. */
  isServerClosed?: boolean;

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
   * Whether the CRM itself sent the response. A proxy during an upgrade or the sign-in page of a Wi-Fi can answer too,
   * and their responses say nothing about records.
   */
  get isFromCrm(): boolean {
    // When the server refuses a file, the response may have no status, only the reason.
    const isRefusedFile = !this.status && this.responseText !== '';
    return typeof this.payload?.error === 'string' || isRefusedFile;
  }

  /** The CRM has refused the request. After any other error, the server may have carried it out. */
  get isRefusal(): boolean {
    return this.isFromCrm && this.status < 500;
  }

  /** The record doesn't exist, or no longer exists. */
  get isGone(): boolean {
    return this.status === 404 && this.isFromCrm;
  }

  /** The user may not do or see this. */
  get isForbidden(): boolean {
    return this.status === 403 && this.isFromCrm && !this.isServerClosed;
  }

  /** This user can't read it: it doesn't exist, or they may not see it. */
  get isOutOfReach(): boolean {
    return this.isGone || this.isForbidden;
  }

  /** Someone has changed the record in the meantime, or it exists already. */
  get isConflict(): boolean {
    return this.status === 409;
  }

  /** The current record, if the server refused a change because another user changed the record first. */
  get newerRecord(): Record<string, unknown> | undefined {
    const record = this.payload?.record;
    return this.isConflict && isPlainObject(record) ? membersOf(record) : undefined;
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

/** Creates the error that the CRM would send with this status, for callers that learn about it in another way. */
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
