import { isEqual, isFunction, isNil, mapValues, pickBy } from 'lodash-es';
import { AddressCheck } from './address-check';
import { FetchPromise } from './fetch-promise';
import { createRefusal, HttpError } from './http-error';
import { HttpLayer, type HttpOutcome } from './http-layer';
import { HttpRequest } from './http-request';
import type { PageOpener } from './login-page';
import { printRequest } from './print-request';
import type { RequestCallbacks, RequestHandle, RequestMethod, RequestOptions } from './record-requests';
import { RequestLines } from './request-lines';
import { tidyAnswer } from './tidy-answer';
import { TokenRenewal } from './token-renewal';
import { createMemoryStore, type TokenStore, Tokens } from './tokens';

export interface RequestSenderOptions {
  platform?: string;
  http?: HttpLayer;
  /** Stores the tokens. Without it they only live as long as the page. */
  keyValueStore?: TokenStore;
  /** Seconds. */
  timeout?: number;
  /** Handles the errors of requests whose caller has no error callback. */
  defaultErrorHandler?: (error: HttpError) => void;
}

/** Called when the server offers its own login page. `report` passes the error to the caller, as without this handler. */
export type ExternalLoginHandler = (request: HttpRequest, error: HttpError, report: () => void) => void;

type Target = { url: string; type?: unknown; skipMetadataHash?: unknown };

const VERBS = new Map([
  ['create', 'POST'],
  ['update', 'PUT'],
  ['delete', 'DELETE'],
]);

/**
 * Sends requests in the user's name. When the server refuses an expired access token, the refused requests wait for a
 * new one and are sent again in the order in which they failed.
 */
export abstract class RequestSender {
  readonly platform: string;
  /** Also used for requests to other servers, which must not get the user's tokens. */
  readonly http: HttpLayer;
  /** Milliseconds. */
  timeout: number;
  /** Logs every request that is sent. */
  debug = false;
  /** The requests in progress by their `uid`, also those that the device answers. */
  readonly running = new Map<number, RequestHandle>();
  defaultErrorHandler?: (error: HttpError) => void;
  /**
   * The app has to sync. Until then, reads go without the hashes, so that the server answers them. Changes keep theirs: the
   * server would ignore values whose field it no longer has.
   */
  isSyncDue = false;
  /** Opens the server's login page in a new window, while the request waits. */
  handleExternalLogin: ExternalLoginHandler = (request, error) => {
    this.#renewal.hold(request);
    this.#renewal.signInOnPage(error, this.#openPage);
  };

  /** Asks the server for the base address that it has now, which the next sign-in would use. */
  findServerUrl: () => Promise<string | undefined> = async () => undefined;

  protected readonly tokens: Tokens;
  readonly #store: TokenStore;
  /** State properties of extensions, which are attached to every request. */
  readonly #state = new Map<string, unknown>();
  readonly #renewal: TokenRenewal;
  readonly #lines = new RequestLines((request) => this.#send(request));
  readonly #address = new AddressCheck({
    ask: (url) => this.#ping(url),
    findNewUrl: async () => {
      const serverUrl = await this.findServerUrl();
      return serverUrl && this.getPingUrl(serverUrl);
    },
  });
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
      renewTokens: () => this.#renewTokens(),
      openSession: () => this.openSession(),
      send: (request) => this.#send(request),
      reportError: (error, callbacks) => this.reportError(error, callbacks),
      complete: (request) => this.#complete(request),
    });
  }

  /** Gets new tokens and stores them; resolves with the error if there are none. */
  protected abstract renewTokens(): Promise<HttpError | undefined>;

  /** Runs after new tokens have arrived and before the first request that uses them. */
  protected abstract openSession(): Promise<void>;

  /** The URL of a request that the server answers for every user, by default at the present base address. */
  protected abstract getPingUrl(serverUrl?: string): string;

  /** Sends a request. Reads send no data, and an unknown method counts as a read. */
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
    const headers = { ...options.headers, ...this.#getHeaders(params) };
    const request = new HttpRequest({ ...params, headers }, callbacks);
    request.session = this.tokens.session;
    request.settle = (outcome) => this.#settle(request, outcome);
    this.running.set(request.uid, request);
    this.start(request);
    return request;
  }

  /** Sends a request and returns a promise of its answer. The promise carries the number for aborting the request. */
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

  /**
   * Aborts a request, both while it's being sent and while it waits for a new token. It fails with the text status
   * "abort".
   */
  abortRequest(uid: number): void {
    this.running.get(uid)?.abort();
  }

  /** Somebody signs in. The answers that are still to come were meant for the former user. Changes are left to end. */
  protected abortFormerReads(): void {
    for (const request of this.running.values()) {
      const isFormer = request instanceof HttpRequest && this.#isLeftover(request);
      if (isFormer && request.params.type === 'GET') request.abort();
    }
  }

  /** The hash that tells the server which metadata the app has. */
  getMetadataHash(): unknown {
    return this.#store.get('meta:hash');
  }

  /** The same for the user's preferences. */
  getUserprefHash(): unknown {
    return this.#store.get('userpref:hash');
  }

  isExternalLogin(): boolean {
    return this.#isExternalLogin;
  }

  /** Sets whether the user signs in on a page of the server or of an identity service. */
  setExternalLogin(isExternal: boolean): void {
    this.#isExternalLogin = isExternal;
  }

  /** Sets a callback that runs when the session has ended because the server has refused the tokens. */
  setRefreshTokenErrorCallback(callback: (refusal: HttpError) => void): void {
    if (isFunction(callback)) this.#renewal.onRefusal = callback;
  }

  /** Passes an error to the caller, or to the default handler if the caller has no error callback. */
  reportError(error: HttpError, callbacks: RequestCallbacks): void {
    if (callbacks.error) callbacks.error(error);
    else this.defaultErrorHandler?.(error);
  }

  /** Sends a new request. */
  protected start(request: HttpRequest): void {
    if (request.params.line) this.#lines.add(request);
    else this.#send(request);
  }

  /** Reports the outcome of a request to its caller, unless the request can be repeated with a new token. */
  #settle(request: HttpRequest, outcome: HttpOutcome): void {
    if (outcome.textStatus !== 'success') {
      const error = new HttpError(request, outcome.textStatus, outcome.errorThrown);
      // A conflict comes with the newer record.
      tidyAnswer(error.payload);
      this.#fail(request, error);
      return;
    }
    tidyAnswer(outcome.answer);
    try {
      request.callbacks.success?.(outcome.answer, request);
    } finally {
      if (isSignInAddress(request.params.url)) this.#complete(request);
      else this.#renewal.completeWithOthers(request);
    }
  }

  #getHeaders(params: Target): Record<string, string> {
    if (params.url.includes('/oauth2/token')) return {};
    return this.#withHashes({ 'OAuth-Token': this.tokens.get('access') }, params);
  }

  /** Adds the present hashes, or replaces older ones. */
  #withHashes(headers: object, { url, type, skipMetadataHash }: Target): Record<string, string> {
    const isFree = this.isSyncDue && type === 'GET';
    const [metadata, preferences] = isFree ? [] : [this.getMetadataHash(), this.getUserprefHash()];
    const hashes = { 'X-Metadata-Hash': metadata, 'X-Userpref-Hash': preferences };
    const isWithout = skipMetadataHash || isSignInAddress(url);
    return mapValues(pickBy({ ...headers, ...(!isWithout && hashes) }), String);
  }

  #send(request: HttpRequest): void {
    Object.assign(request.state, Object.fromEntries(this.#state));
    if (this.debug) printRequest(request);
    const exchange = this.http.send(request.params, (outcome) => {
      const isMissing = outcome.textStatus !== 'success' && request.xhr?.status === 404;
      if (isMissing && request.params.headers['OAuth-Token']) this.#verifyMissing(request, outcome);
      else request.settle(outcome);
    });
    request.xhr = exchange;
    request.stop = () => exchange.abort();
  }

  /**
   * The app forgets records that the server can't find, and the user's changes to them. So it first makes sure that the
   * server still answers at this address. If it doesn't, the user has to sign in again, which finds the new address.
   */
  async #verifyMissing(request: HttpRequest, outcome: HttpOutcome): Promise<void> {
    const aborting = new Promise<void>((resolve) => {
      request.stop = resolve;
    });
    const state = await Promise.race([aborting, this.#address.check(this.getPingUrl())]);
    if (state !== 'known') request.xhr = undefined;
    if (state === 'unknown') request.xhr = createRefusal(401, { error: 'invalid_grant' }).request.xhr;
    request.settle(state ? outcome : { textStatus: 'abort', errorThrown: 'abort' });
  }

  /** Where the server no longer answers, it can't refuse the tokens either: a page of its web server does. */
  async #renewTokens(): Promise<HttpError | undefined> {
    const failure = await this.renewTokens();
    const isPage = failure?.status === 404 && !failure.isFromCrm;
    const isOver = isPage && (await this.#address.check(this.getPingUrl())) === 'unknown';
    return isOver ? createRefusal(404) : failure;
  }

  /** Doesn't use `call`: if this request failed, it would wait for itself. */
  #ping(url: string): Promise<unknown> {
    const headers = this.#getHeaders({ url, skipMetadataHash: true });
    return this.http.request({ url, headers, timeout: this.timeout, dataType: 'json' });
  }

  #fail(request: HttpRequest, error: HttpError): void {
    if (this.#isLeftover(request)) {
      request.xhr = undefined;
      this.reportError(new HttpError(request, 'abort', 'abort'), request.callbacks);
      this.#complete(request);
      return;
    }
    if (this.#canSucceedLater(request, error)) {
      this.#renewal.tryLater(request, error);
      return;
    }
    if (error.status === 412 && (this.#renewHashes(request) || this.#readAnyway(request, error))) {
      this.#send(request);
      return;
    }
    if (error.isOutOfReach && turnToOtherUrl(request)) {
      this.#send(request);
      return;
    }
    const isLoginOffered = this.#isLoginOffered(request, error);
    // There is no other token, or the server refuses the new one as well.
    const isOver =
      error.code === 'invalid_grant' &&
      !isSignInAddress(request.params.url) &&
      (request.isRepeated || !isLoginOffered);
    if (isOver) this.tokens.forget();
    const report = () => this.reportError(error, request.callbacks);
    if (isLoginOffered) this.handleExternalLogin(request, error, report);
    else report();
    if (this.#renewal.isHolding(request)) return;
    this.#complete(request);
    if (isOver) this.#renewal.onRefusal(error);
  }

  /**
   * The user has signed out since. The next user must neither send this request again nor be told that it has failed.
   */
  #isLeftover({ params, session }: HttpRequest): boolean {
    return session !== this.tokens.session && !!params.headers['OAuth-Token'] && !isSignInAddress(params.url);
  }

  /**
   * Only repeat requests whose token was refused. Any other failed request may already have changed something on the
   * server.
   */
  #canSucceedLater({ params, isRepeated }: HttpRequest, { code, status }: HttpError): boolean {
    const isExpired = code === 'invalid_grant';
    if (isSignInAddress(params.url) || !(isExpired || status === 401)) return false;
    return this.#renewal.isRunning || (isExpired && !isRepeated && !!this.tokens.get('refresh'));
  }

  /**
   * The server refuses requests with old hashes before it carries them out. Returns whether the app has other hashes now,
   * for example because the user has saved a setting since the request was sent. A change isn't repeated without the hash of
   * the metadata: the server would ignore values whose field it no longer has.
   */
  #renewHashes({ params }: HttpRequest): boolean {
    const renewed = this.#withHashes(params.headers, params);
    const isUnchecked = params.type !== 'GET' && !renewed['X-Metadata-Hash'];
    if (isUnchecked || isEqual(renewed, params.headers)) return false;
    params.headers = renewed;
    return true;
  }

  /** Tells the app that it has to sync. The read itself doesn't wait for that. */
  #readAnyway(request: HttpRequest, error: HttpError): boolean {
    if (request.params.type !== 'GET' || request.params.skipMetadataHash) return false;
    this.defaultErrorHandler?.(error);
    return this.#renewHashes(request);
  }

  /** Requests for tokens must fail when there are none, instead of opening the login page. */
  #isLoginOffered({ params }: HttpRequest, { status, payload }: HttpError): boolean {
    const hasPage = status === 401 && !!payload?.url && payload.platform === this.platform;
    return this.#isExternalLogin && hasPage && !isSignInAddress(params.url);
  }

  #complete(request: HttpRequest): void {
    this.running.delete(request.uid);
    this.#lines.remove(request);
    request.callbacks.complete?.(request);
  }

  // For extensions

  getRequest(uid: number): RequestHandle | undefined {
    return this.running.get(uid);
  }

  /** A property that's copied to each request when it's sent, for code that handles the answer. */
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

  isAuthRequest(url?: string): boolean {
    return isSignInAddress(url);
  }

  /** Whether a request signs the user in, or renews the session. */
  isLoginRequest(url = ''): boolean {
    return url.includes('/oauth2/token');
  }

  /** Sets how the server's login page is opened. */
  setExternalLoginUICallback(openPage: PageOpener): void {
    this.#openPage = openPage;
  }

  /** Sets whether tokens are being renewed. Requests that are refused meanwhile wait for the new ones. */
  setRefreshingToken(isRenewing: boolean): void {
    this.#renewal.isRunning = isRenewing;
  }

  /** Sets a callback that runs before the waiting requests are sent again. It must call `repeatRequests`. */
  setRefreshTokenSuccessCallback(callback: (repeatRequests: () => void) => void): void {
    if (isFunction(callback)) this.#renewal.onSuccess = callback;
  }
}

/** Returns false if there is no other address, or the request has been there. */
function turnToOtherUrl({ params }: HttpRequest): boolean {
  const { otherUrl } = params;
  if (typeof otherUrl !== 'string' || params.url === otherUrl) return false;
  params.url = otherUrl;
  return true;
}

/** Whether a request signs the user in or out, or renews the session. */
export function isSignInAddress(url = ''): boolean {
  return url.includes('/oauth2/');
}
