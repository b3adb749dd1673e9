import { isFunction, isNil, mapValues, pickBy } from 'lodash-es';
import { FetchPromise } from './fetch-promise';
import { HttpError } from './http-error';
import { HttpLayer, type HttpOutcome } from './http-layer';
import { HttpRequest } from './http-request';
import type { PageOpener } from './login-page';
import { printRequest } from './print-request';
import type { RequestCallbacks, RequestMethod, RequestOptions } from './record-requests';
import { TokenRenewal } from './token-renewal';
import { createMemoryStore, type TokenStore, Tokens } from './tokens';

export interface RequestSenderOptions {
  platform?: string;
  http?: HttpLayer;
  /** Keeps the tokens; without one they end with the page. */
  keyValueStore?: TokenStore;
  /** Seconds. */
  timeout?: number;
  /** Takes the failures of which no caller wants to hear. */
  defaultErrorHandler?: (error: HttpError) => void;
}

/** Takes over when the server offers a login page of its own; `report` is what happens without it. */
export type ExternalLoginHandler = (request: HttpRequest, error: HttpError, report: () => void) => void;

const VERBS = new Map([
  ['create', 'POST'],
  ['update', 'PUT'],
  ['delete', 'DELETE'],
]);

/**
 * Sends requests in the user's name. When the server no longer accepts the access token, the refused requests
 * wait until there is a new one and are sent once more, in the order in which they failed.
 */
export abstract class RequestSender {
  readonly platform: string;
  /** Also takes requests to other servers, which must not learn the user's tokens. */
  readonly http: HttpLayer;
  /** Milliseconds. */
  timeout: number;
  /** Prints every request that is sent. */
  debug = false;
  defaultErrorHandler?: (error: HttpError) => void;
  /** Has the user sign in on the server's page, in a window of its own, while the request waits. */
  handleExternalLogin: ExternalLoginHandler = (request, error) => {
    this.#renewal.hold(request);
    this.#renewal.signInOnPage(error, this.#openPage);
  };

  protected readonly tokens: Tokens;
  readonly #store: TokenStore;
  /** Notes of extensions, which every request takes along. */
  readonly #state = new Map<string, unknown>();
  readonly #running = new Map<number, HttpRequest>();
  readonly #renewal: TokenRenewal;
  #isExternalLogin = false;
  #openPage: PageOpener = (...page) => window.open(...page);

  constructor(options: RequestSenderOptions) {
    const { http = new HttpLayer(), keyValueStore = createMemoryStore(), timeout = 30 } = options;
    this.platform = options.platform ?? 'mobile';
    this.timeout = timeout * 1000;
    this.defaultErrorHandler = options.defaultErrorHandler;
    this.http = http;
    this.tokens = new Tokens(keyValueStore);
    this.#store = keyValueStore;
    this.#renewal = new TokenRenewal(this.tokens, {
      renewTokens: () => this.renewTokens(),
      openSession: () => this.openSession(),
      send: (request) => this.#send(request),
      reportError: (error, callbacks) => this.reportError(error, callbacks),
      complete: (request) => this.#complete(request),
    });
  }

  /** Asks for new tokens and keeps them; answers the error when there are none. */
  protected abstract renewTokens(): Promise<HttpError | undefined>;

  /** What has to happen between new tokens and the first request that uses them. */
  protected abstract openSession(): Promise<void>;

  /** Sends one request. A read carries no data, and an unknown method is a read. */
  call(
    method: string,
    url: string,
    data?: unknown,
    callbacks: RequestCallbacks = {},
    options: RequestOptions = {},
  ): HttpRequest {
    const verb = VERBS.get(method);
    const params = {
      type: verb ?? 'GET',
      dataType: 'json',
      contentType: 'application/json',
      data: verb && !isNil(data) ? JSON.stringify(data) : undefined,
      ...options,
      url: options.url ?? url,
      timeout: options.timeout ?? this.timeout,
    };
    const headers = { ...options.headers, ...this.#getHeaders(params.url, options.skipMetadataHash) };
    const request = new HttpRequest({ ...params, headers }, callbacks);
    request.settle = (outcome) => this.#settle(request, outcome);
    this.#running.set(request.uid, request);
    this.start(request);
    return request;
  }

  /** Sends one request and promises its answer. The promise carries the number by which to abort it. */
  callAsync(
    method: RequestMethod,
    url: string,
    data?: unknown,
    options?: RequestOptions,
  ): FetchPromise<unknown> {
    let requestId = null;
    const answer = new FetchPromise<unknown>((resolve, reject) => {
      requestId = this.call(method, url, data, { success: resolve, error: reject }, options).uid;
    });
    return answer.setRequestId(requestId);
  }

  getRequest(uid: number): HttpRequest | undefined {
    return this.#running.get(uid);
  }

  /** Ends a request, whether it travels or waits for a new token. It fails with the text status "abort". */
  abortRequest(uid: number): void {
    this.#running.get(uid)?.abort();
  }

  /** The hash by which the server knows the metadata that the app holds. */
  getMetadataHash(): unknown {
    return this.#store.get('meta:hash');
  }

  /** The same for the user's preferences. */
  getUserprefHash(): unknown {
    return this.#store.get('userpref:hash');
  }

  /** A note that requests take along as it is when they are sent, for whoever looks at their answers. */
  getStateProperty(name: string): unknown {
    return this.#state.get(name);
  }

  setStateProperty(name: string, value: unknown): void {
    this.#state.set(name, value);
  }

  clearStateProperty(name: string): void {
    this.#state.delete(name);
  }

  resetState(): void {
    this.#state.clear();
  }

  isExternalLogin(): boolean {
    return this.#isExternalLogin;
  }

  /** Says whether the user signs in on a page of the server or of an identity service. */
  setExternalLogin(isExternal: boolean): void {
    this.#isExternalLogin = isExternal;
  }

  /** Says how the server's page for signing in is opened. */
  setExternalLoginUICallback(openPage: PageOpener): void {
    this.#openPage = openPage;
  }

  /** Says whether somebody gets new tokens: requests that are refused meanwhile wait for them. */
  setRefreshingToken(isRenewing: boolean): void {
    this.#renewal.isRunning = isRenewing;
  }

  /** Puts a step in front of sending the waiting requests again, which `repeatRequests` does. */
  setRefreshTokenSuccessCallback(callback: (repeatRequests: () => void) => void): void {
    if (isFunction(callback)) this.#renewal.onSuccess = callback;
  }

  /** Says what else to do when the sign-in has ended because no new token was given. */
  setRefreshTokenErrorCallback(callback: () => void): void {
    if (isFunction(callback)) this.#renewal.onRefusal = callback;
  }

  /** Hands an error to the caller, or to the handler of all errors of which no caller wants to hear. */
  reportError(error: HttpError, callbacks: RequestCallbacks): void {
    if (callbacks.error) callbacks.error(error);
    else this.defaultErrorHandler?.(error);
  }

  /** Lets a new request go. */
  protected start(request: HttpRequest): void {
    this.#send(request);
  }

  /** Tells those who wait for a request how it ended, unless it may yet succeed with a new token. */
  #settle(request: HttpRequest, outcome: HttpOutcome): void {
    if (outcome.textStatus !== 'success') {
      this.#fail(request, new HttpError(request, outcome.textStatus, outcome.errorThrown));
      return;
    }
    try {
      request.callbacks.success?.(outcome.answer, request);
    } finally {
      if (isSignInAddress(request.params.url)) this.#complete(request);
      else this.#renewal.completeWithOthers(request);
    }
  }

  #getHeaders(url: string, skipHashes = false): Record<string, string> {
    if (url.includes('/oauth2/token')) return {};
    const headers: Record<string, unknown> = { 'OAuth-Token': this.tokens.get('access') };
    if (!skipHashes && !isSignInAddress(url)) {
      headers['X-Metadata-Hash'] = this.getMetadataHash();
      headers['X-Userpref-Hash'] = this.getUserprefHash();
    }
    return mapValues(pickBy(headers), String);
  }

  #send(request: HttpRequest): void {
    Object.assign(request.state, Object.fromEntries(this.#state));
    if (this.debug) printRequest(request);
    const exchange = this.http.send(request.params, request.settle);
    request.xhr = exchange;
    request.stop = () => exchange.abort();
  }

  #fail(request: HttpRequest, error: HttpError): void {
    if (this.#canSucceedLater(request, error)) {
      this.#renewal.tryLater(request, error);
      return;
    }
    // The server refuses the new token as well: this sign-in is over.
    if (request.isRepeated && error.code === 'invalid_grant') this.tokens.forget();
    const report = () => this.reportError(error, request.callbacks);
    if (this.#isLoginOffered(request, error)) this.handleExternalLogin(request, error, report);
    else report();
    if (!this.#renewal.isHolding(request)) this.#complete(request);
  }

  /** Only a refused token is a reason to send a request again: whatever else failed may have done its work. */
  #canSucceedLater({ params, isRepeated }: HttpRequest, { code, status }: HttpError): boolean {
    const isExpired = code === 'invalid_grant';
    if (isSignInAddress(params.url) || !(isExpired || status === 401)) return false;
    return this.#renewal.isRunning || (isExpired && !isRepeated && !!this.tokens.get('refresh'));
  }

  /** Whoever asks for tokens has to hear that there are none. */
  #isLoginOffered({ params }: HttpRequest, { status, payload }: HttpError): boolean {
    const hasPage = status === 401 && !!payload?.url && payload.platform === this.platform;
    return this.#isExternalLogin && hasPage && !isSignInAddress(params.url);
  }

  #complete(request: HttpRequest): void {
    this.#running.delete(request.uid);
    request.callbacks.complete?.(request);
  }
}

function isSignInAddress(url: string): boolean {
  return url.includes('/oauth2/');
}
