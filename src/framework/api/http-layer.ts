import { app } from '../app';
import { CacheBypass } from './cache-bypass';
import { HttpError } from './http-error';
import type { FileUpload } from './record-requests';
import { announce } from './request-events';
import { toWireRequest, type WireRequest } from './wire-request';
import { sendByXhr } from './xhr-transport';

/** The response to a request, sent alone or as part of a bulk request. */
export interface HttpResponse {
  readonly readyState: number;
  /** 0 when there was no response. */
  readonly status: number;
  readonly statusText: string;
  readonly responseText: string;
  /** The final URL, after redirects. */
  readonly responseURL?: string;
  getResponseHeader(name: string): string | null;
  getAllResponseHeaders(): string;
}

/** A request in progress. */
export interface HttpExchange extends HttpResponse {
  abort(): void;
}

/** The parameters of a request to the HTTP layer. */
export interface HttpParameters {
  /** Defaults to GET. */
  type?: string;
  url: string;
  headers: Record<string, string>;
  /** Milliseconds; no limit if missing. */
  timeout?: number;
  contentType?: string;
  /** "json" parses the response, anything else returns it as text. */
  dataType?: string;
  /** Text or raw bytes. */
  data?: string | ArrayBuffer;
  /** Sends a form with this file instead of the data. */
  files?: FileUpload;
  /** Only the status of the answer matters, so it may be empty. */
  ignoresAnswer?: boolean;
  [marker: string]: unknown;
}

export type Failure = 'error' | 'timeout' | 'abort' | 'parsererror';

/** How a request ended. */
export type HttpOutcome =
  { textStatus: 'success'; answer: unknown } | { textStatus: Failure; errorThrown: string };

/** Sends a request and calls `onEnd` once, asynchronously. */
export type Transport = (request: WireRequest, onEnd: (end: 'load' | Failure) => void) => HttpExchange;

const NOTHING_SENT: HttpExchange = {
  readyState: 0,
  status: 0,
  statusText: '',
  responseText: '',
  getResponseHeader: () => null,
  getAllResponseHeaders: () => '',
  abort: () => {},
};

/**
 * All network requests go through here, to any server. Every request ends exactly once, and never before `send` has
 * returned.
 */
export class HttpLayer {
  readonly #transport: Transport;
  readonly #cacheBypass = new CacheBypass();
  #running = 0;

  constructor(transport: Transport = sendByXhr) {
    this.#transport = transport;
  }

  send(parameters: HttpParameters, done: (outcome: HttpOutcome) => void): HttpExchange {
    const request = this.#cacheBypass.beforeSend(toWireRequest(parameters));
    const response = this.#start(request, (end) => {
      const outcome = end === 'load' ? readAnswer(request, response, parameters) : fail(end);
      const { textStatus } = outcome;
      const isSuccess = textStatus === 'success';
      this.#cacheBypass.afterEnd(request, isSuccess ? response : undefined);
      announce(isSuccess ? 'ajaxSuccess' : 'ajaxError', { request, response });
      announce('ajaxComplete', { request, response, textStatus });
      if (--this.#running === 0) announce('ajaxStop');
      done(outcome);
    });
    if (this.#running++ === 0) announce('ajaxStart');
    announce('ajaxSend', { request, response });
    return response;
  }

  /** Sends one request and returns a promise of its answer. */
  request(parameters: HttpParameters): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const xhr = this.send(parameters, (outcome) => {
        if (outcome.textStatus === 'success') resolve(outcome.answer);
        else reject(new HttpError({ xhr, params: parameters }, outcome.textStatus, outcome.errorThrown));
      });
    });
  }

  #start(request: WireRequest, onEnd: (end: 'load' | Failure) => void): HttpExchange {
    if (app.offline?.explicitlyOffline) return endLater('abort', onEnd);
    try {
      return this.#transport(request, onEnd);
    } catch {
      // Browsers can't send to an invalid URL, for example when the user has mistyped the server's address.
      return endLater('error', onEnd);
    }
  }
}

function endLater(end: Failure, onEnd: (end: Failure) => void): HttpExchange {
  queueMicrotask(() => onEnd(end));
  return NOTHING_SENT;
}

function readAnswer(
  { method }: WireRequest,
  response: HttpResponse,
  { dataType, ignoresAnswer }: HttpParameters,
): HttpOutcome {
  const { status, statusText, responseText } = response;
  if (status < 200 || status >= 300) return fail('error', statusText);
  if (dataType !== 'json') return { textStatus: 'success', answer: responseText };
  // Servers may have nothing to say about what they have deleted. Other answers without content were cut off.
  const mayBeEmpty = ignoresAnswer || method === 'DELETE';
  const isEmpty = status === 204 || (mayBeEmpty && !responseText);
  if (isEmpty) return { textStatus: 'success', answer: undefined };
  try {
    return { textStatus: 'success', answer: JSON.parse(responseText) };
  } catch {
    return fail('parsererror', 'The answer is no JSON');
  }
}

function fail(textStatus: Failure, errorThrown: string = textStatus): HttpOutcome {
  return { textStatus, errorThrown };
}
