import { app } from '../app';
import { CacheBypass } from './cache-bypass';
import { HttpError } from './http-error';
import type { FileUpload } from './record-requests';
import { announce } from './request-events';
import { toWireRequest, type WireRequest } from './wire-request';
import { sendByXhr } from './xhr-transport';

/** What a request brought back, whether it travelled alone or as part of a bulk request. */
export interface HttpResponse {
  readonly readyState: number;
  /** 0 when nothing came back. */
  readonly status: number;
  readonly statusText: string;
  readonly responseText: string;
  /** The final address, after redirects. */
  readonly responseURL?: string;
  getResponseHeader(name: string): string | null;
  getAllResponseHeaders(): string;
}

/** A request on its way. */
export interface HttpExchange extends HttpResponse {
  abort(): void;
}

/** One request as the HTTP layer takes it. */
export interface HttpParameters {
  /** GET when not given. */
  type?: string;
  url: string;
  headers: Record<string, string>;
  /** Milliseconds; without one there is no limit. */
  timeout?: number;
  contentType?: string;
  /** "json" parses the answer, anything else hands it over as text. */
  dataType?: string;
  /** Text or raw bytes. */
  data?: string | ArrayBuffer;
  /** Sends a form with this file in place of the data. */
  files?: FileUpload;
  [marker: string]: unknown;
}

export type Failure = 'error' | 'timeout' | 'abort' | 'parsererror';

/** How a request ended. */
export type HttpOutcome =
  { textStatus: 'success'; answer: unknown } | { textStatus: Failure; errorThrown: string };

/** Puts a request on the wire and says once, later on, how the journey ended. */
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
 * The one road to the network, to any server. Every request ends once, and never before `send` has returned.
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
      const outcome = end === 'load' ? readAnswer(response, parameters.dataType) : fail(end);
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

  /** Sends one request and promises its answer. */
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
      // No browser sends to an address that it can't read, such as a mistyped one of the server.
      return endLater('error', onEnd);
    }
  }
}

function endLater(end: Failure, onEnd: (end: Failure) => void): HttpExchange {
  queueMicrotask(() => onEnd(end));
  return NOTHING_SENT;
}

function readAnswer(response: HttpResponse, dataType?: string): HttpOutcome {
  const { status, statusText, responseText } = response;
  if (status < 200 || status >= 300) return fail('error', statusText);
  if (dataType !== 'json') return { textStatus: 'success', answer: responseText };
  if (status === 204) return { textStatus: 'success', answer: undefined };
  try {
    return { textStatus: 'success', answer: JSON.parse(responseText) };
  } catch {
    return fail('parsererror', 'The answer is no JSON');
  }
}

function fail(textStatus: Failure, errorThrown: string = textStatus): HttpOutcome {
  return { textStatus, errorThrown };
}
