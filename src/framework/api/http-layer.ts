import type { MultipartFile } from './multipart';

/** What a request brought back, whether it travelled alone or as part of a bulk request. */
export interface HttpResponse {
  readonly readyState: number;
  readonly status: number;
  readonly statusText: string;
  readonly responseText: string;
  /** The final address, after redirects. */
  readonly responseURL?: string;
  getResponseHeader(name: string): string | null;
  getAllResponseHeaders(): string;
}

/** How a request ended on the wire: "success", or why it failed. */
export type TextStatus = 'success' | 'error' | 'timeout' | 'abort' | 'parsererror';

/** One request as the HTTP layer takes it. */
export interface HttpParameters {
  type?: string;
  url: string;
  headers: Record<string, string>;
  /** Milliseconds; 0 means no limit. */
  timeout?: number;
  contentType?: string | false;
  /** "json" parses the answer, anything else hands it over as text. */
  dataType?: string;
  /** JSON text, form members or raw bytes. */
  data?: unknown;
  processData?: boolean;
  files?: MultipartFile;
  success?(answer: unknown, textStatus: TextStatus, response: HttpResponse): void;
  error?(response: HttpResponse, textStatus: TextStatus, errorThrown: string): void;
  complete?(response: HttpResponse, textStatus: TextStatus): void;
  [marker: string]: unknown;
}

/** A request on its way. */
export interface HttpExchange {
  readonly response: HttpResponse;
  abort(): void;
}

/** The one road to the network. */
export interface HttpLayer {
  send(parameters: HttpParameters): HttpExchange;
}
