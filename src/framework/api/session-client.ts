import { app } from '../app';
import { toMaskedJson } from '../mask-secrets';
import { HttpError } from './http-error';
import { HttpRequest } from './http-request';
import type { QueryParams, RequestCallbacks, RequestHandle, RequestOptions } from './record-requests';
import { RequestSender, type RequestSenderOptions } from './request-sender';
import { buildEndpointUrl, encodeQuery, type UrlAttributes } from './urls';

export interface SessionOptions extends RequestSenderOptions {
  /** Base of every URL: the address of the site with the version of the REST interface. */
  serverUrl?: string;
  /** The id of this app at the server's sign-in. */
  clientID?: string;
}

export interface Credentials {
  username: string;
  password: string;
}

/** A service that issues new tokens instead of the server. */
export interface IdentityService {
  token_endpoint?: string;
  clientId?: string;
}

const NO_TOKEN = 'The answer holds no access token';

/** Signs the user in and out, and keeps the session alive. */
export class SessionClient extends RequestSender {
  serverUrl: string;
  readonly clientID: string;
  #identityService: IdentityService = {};
  #renewing?: Promise<unknown>;

  constructor(options: SessionOptions) {
    super(options);
    this.serverUrl = options.serverUrl ?? '/rest/v10';
    this.clientID = options.clientID ?? 'korvel';
  }

  /** The URL of an endpoint. It contains the client's platform, unless the parameters say `platform: false`. */
  buildURL(
    module: string,
    action?: string,
    attributes?: UrlAttributes | null,
    params: QueryParams = {},
  ): string {
    const platform = params.platform === false ? undefined : params.platform || this.platform;
    return buildEndpointUrl(this.serverUrl, module, action, attributes, { ...params, platform });
  }

  /**
   * Signs in. `info` tells the server about the app and the device. Extensions renew the tokens with `null` and
   * `{ refresh: true }`.
   */
  login(credentials: Credentials | null, info: object = {}, callbacks: RequestCallbacks = {}): HttpRequest {
    if (!credentials) return this.#refresh(callbacks);
    const grant = {
      grant_type: 'password',
      ...credentials,
      ...this.#getClient(),
      ...info,
      client_info: info,
    };
    const fail = (error: HttpError) => {
      this.tokens.forget();
      this.reportError(error, callbacks);
    };
    const success = (answer: unknown, request: RequestHandle) => {
      if (this.takeTokens(answer)) callbacks.success?.(answer, request);
      else fail(new HttpError(request, 'parsererror', NO_TOKEN));
    };
    return this.call('create', this.buildURL('oauth2', 'token'), grant, {
      ...callbacks,
      success,
      error: fail,
    });
  }

  /** Signs out. The tokens are deleted even if the request fails. */
  logout(callbacks: RequestCallbacks = {}, options: RequestOptions = {}): HttpRequest {
    const isOldServer = app.metadata.getServerInfo().version?.startsWith('6');
    const data = {
      token: this.getOAuthToken(),
      refresh_token: isOldServer ? undefined : this.getRefreshToken(),
      device_id: options.device_id,
    };
    const complete = (request: RequestHandle) => {
      this.tokens.forget();
      callbacks.complete?.(request);
    };
    return this.call('create', this.buildURL('oauth2', 'logout'), data, { ...callbacks, complete }, options);
  }

  /** Changes with each sign-in and sign-out. */
  get session(): number {
    return this.tokens.session;
  }

  isAuthenticated(): boolean {
    return !!this.getOAuthToken();
  }

  getOAuthToken(): string | null {
    return this.tokens.get('access');
  }

  getRefreshToken(): string | null {
    return this.tokens.get('refresh');
  }

  getDownloadToken(): string | null {
    return this.tokens.get('download');
  }

  resetAuth(): void {
    this.tokens.forget();
  }

  /** Nobody is signed in until the next sign-in. If the tokens are still valid, a restart of the app also continues. */
  pauseSession(): void {
    this.tokens.pause();
  }

  /** Stores the tokens of a new sign-in. Returns false if there is no access token. */
  takeTokens(answer: unknown): boolean {
    const isStarted = this.tokens.start(answer, app.config.siteUrl);
    this.abortFormerReads();
    return isStarted;
  }

  nameUser(userId: string): void {
    this.tokens.nameUser(userId);
  }

  /**
   * Forgets the tokens if another server has issued them, or if the device has the data of another user: it was full, or the
   * app was closed too soon. The changes of that user must not be sent with them. Tokens without a server or user stay.
   */
  keepTokensOf(siteUrl = '', userId?: string): void {
    const isOtherServer = (this.tokens.get('issuer') ?? siteUrl) !== siteUrl;
    const isOtherUser = Boolean(userId) && (this.tokens.get('user') ?? userId) !== userId;
    if (isOtherServer || isOtherUser) this.resetAuth();
  }

  setIdmSettings(service: IdentityService): void {
    this.#identityService = service;
    if (this.debug) console.log(`====== IDM Settings ======\n${toMaskedJson(service, 2)}`);
  }

  protected async renewTokens(): Promise<HttpError | undefined> {
    const answer = await this.#renew();
    return answer instanceof HttpError ? answer : undefined;
  }

  /** If the server refuses, the next request ends the session. */
  #refresh(callbacks: RequestCallbacks): HttpRequest {
    const request = new HttpRequest({ url: this.buildURL('oauth2', 'token'), headers: {} }, callbacks);
    this.#renew().then((answer) => {
      if (answer instanceof HttpError) this.reportError(answer, callbacks);
      else callbacks.success?.(answer, request);
      callbacks.complete?.(request);
    });
    return request;
  }

  /** Gets new tokens and stores them. Resolves with the answer that contains them, or with the error. */
  #renew(): Promise<unknown> {
    this.#renewing ??= this.#askForTokens().finally(() => {
      this.#renewing = undefined;
    });
    return this.#renewing;
  }

  async #askForTokens(): Promise<unknown> {
    const { token_endpoint } = this.#identityService;
    const usedToken = this.getRefreshToken();
    const request = token_endpoint ? this.#askIdentityService(token_endpoint) : this.#askServer();
    const answer = await request.catch((error: HttpError) => error);
    // If the user has signed out or in again meanwhile, the old session must not come back.
    if (this.getRefreshToken() !== usedToken) return new HttpError({}, 'abort', 'abort');
    if (answer instanceof HttpError) return answer;
    return this.tokens.save(answer) ? answer : new HttpError({}, 'parsererror', NO_TOKEN);
  }

  /**
   * A server behind an identity service only accepts other requests after it has loaded the user with the new token.
   */
  protected async openSession(): Promise<void> {
    if (!this.#identityService.token_endpoint) return;
    // Don't use `call`: if this request were refused, it would wait for itself.
    const headers = { 'OAuth-Token': this.getOAuthToken() ?? '' };
    await this.http.request({ url: this.buildURL('me'), headers, timeout: this.timeout }).catch(() => {});
  }

  protected getPingUrl(serverUrl = this.serverUrl): string {
    return buildEndpointUrl(serverUrl, 'ping', 'whattimeisit', null, { platform: this.platform });
  }

  #getClient(): object {
    return { client_id: this.clientID, platform: this.platform, client_secret: '' };
  }

  #askServer(): Promise<unknown> {
    return this.callAsync('create', this.buildURL('oauth2', 'token'), {
      grant_type: 'refresh_token',
      ...this.#getClient(),
      refresh_token: this.getRefreshToken(),
      refresh: true,
    });
  }

  #askIdentityService(url: string): Promise<unknown> {
    return this.http.request({
      type: 'POST',
      url,
      headers: { Accept: 'application/json' },
      contentType: 'application/x-www-form-urlencoded',
      dataType: 'json',
      timeout: this.timeout,
      data: encodeQuery({
        grant_type: 'refresh_token',
        client_id: this.#identityService.clientId,
        refresh_token: this.getRefreshToken(),
      }),
    });
  }
}
