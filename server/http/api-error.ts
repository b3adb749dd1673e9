const STATUS_OF_CODE = {
  invalid_request: 400,
  invalid_grant: 401,
  need_login: 401,
  not_authorized: 403,
  not_found: 404,
  edit_conflict: 409,
  metadata_out_of_date: 412,
  request_too_large: 413,
  invalid_parameter: 422,
  missing_parameter: 422,
} as const;

export type ErrorCode = keyof typeof STATUS_OF_CODE;

/** An error for the client. The code determines the status; `more` is sent in addition to the code and text. */
export class ApiError extends Error {
  readonly status: number;
  readonly code: ErrorCode;
  readonly more: Record<string, unknown>;

  constructor(code: ErrorCode, message: string, more: Record<string, unknown> = {}) {
    super(message);
    this.name = 'ApiError';
    this.status = STATUS_OF_CODE[code];
    this.code = code;
    this.more = more;
  }
}
