import { HttpError } from './http-error';
import type { HttpRequest } from './http-request';
import { askLoginPage, type PageOpener } from './login-page';
import type { RequestCallbacks } from './record-requests';
import type { Tokens } from './tokens';

/** The parts of the client that the renewal uses. */
interface RenewingClient {
  /** Gets new tokens and stores them; resolves with the error if there are none. */
  renewTokens(): Promise<HttpError | undefined>;
  /** Runs after new tokens have arrived and before the first request that uses them. */
  openSession(): Promise<void>;
  send(request: HttpRequest): void;
  reportError(error: HttpError, callbacks: RequestCallbacks): void;
  complete(request: HttpRequest): void;
}

/**
 * Renews the tokens when the server refuses the old ones. Refused requests wait here and are sent again in the order in
 * which they failed.
 */
export class TokenRenewal {
  /** The tokens are being renewed. */
  isRunning = false;
  /** Can run something before the waiting requests are sent again. */
  onSuccess = (repeatRequests: () => void): void => repeatRequests();
  /** Called when the session has ended because the server has refused the tokens. */
  onRefusal = (_refusal: HttpError): void => {};
  readonly #tokens: Tokens;
  readonly #client: RenewingClient;
  readonly #waiting = new Set<HttpRequest>();
  /** Requests that have succeeded while others were waiting. */
  readonly #succeeded = new Set<HttpRequest>();

  constructor(tokens: Tokens, client: RenewingClient) {
    this.#tokens = tokens;
    this.#client = client;
  }

  isHolding(request: HttpRequest): boolean {
    return this.#waiting.has(request);
  }

  /** While other requests wait for a new token, the burst of requests that this one belongs to isn't complete. */
  completeWithOthers(request: HttpRequest): void {
    if (this.isRunning) this.#succeeded.add(request);
    else this.#client.complete(request);
  }

  /** Queues a refused request. The first one in the queue starts the renewal. */
  tryLater(request: HttpRequest, refusal: HttpError): void {
    const token = this.#tokens.get('access');
    const isRefusedLate = !!token && token !== request.params.headers['OAuth-Token'];
    if (this.isRunning || this.#waiting.size) this.hold(request);
    else if (isRefusedLate) this.#repeat(request);
    else {
      this.hold(request);
      this.#renew(refusal);
    }
  }

  hold(request: HttpRequest): void {
    this.#waiting.add(request);
    request.stop = () => {
      if (!this.#waiting.delete(request)) return;
      request.xhr = undefined;
      this.#client.reportError(new HttpError(request, 'abort', 'abort'), request.callbacks);
      this.#client.complete(request);
    };
  }

  /** Lets the user sign in on the page that the server's refusal names. */
  async signInOnPage(refusal: HttpError, openPage: PageOpener): Promise<void> {
    this.isRunning = true;
    const answer = await askLoginPage(openPage, String(refusal.payload?.url));
    this.isRunning = false;
    if (this.#tokens.save(answer)) this.#repeatWaiting();
    else this.#failWaiting(refusal);
    this.#completeSucceeded();
  }

  async #renew(refusal: HttpError): Promise<void> {
    const { session } = this.#tokens;
    this.isRunning = true;
    const failure = await this.#client.renewTokens();
    this.isRunning = false;
    if (!failure) {
      await this.#client.openSession();
      if (this.#tokens.session === session) this.onSuccess(() => this.#repeatWaiting());
      else this.#failWaiting(new HttpError({}, 'abort', 'abort'));
    } else if (isRefusal(failure)) {
      this.#tokens.forget();
      this.#failWaiting(refusal);
      this.onRefusal(refusal);
    } else {
      // A lost connection or a server in maintenance doesn't end the session: the tokens may still be valid.
      this.#failWaiting(isFromProxy(failure) ? new HttpError({}) : failure);
    }
    this.#completeSucceeded();
  }

  #completeSucceeded(): void {
    for (const request of this.#succeeded) {
      this.#succeeded.delete(request);
      this.#client.complete(request);
    }
  }

  #repeatWaiting(): void {
    for (const request of this.#waiting) {
      this.#waiting.delete(request);
      request.isRepeated = true;
      this.#repeat(request);
    }
  }

  #repeat(request: HttpRequest): void {
    request.params.headers['OAuth-Token'] = this.#tokens.get('access') ?? '';
    request.session = this.#tokens.session;
    this.#client.send(request);
  }

  #failWaiting(error: HttpError): void {
    const requests = [...this.#waiting];
    this.#waiting.clear();
    for (const request of requests) this.#client.reportError(describeFor(request, error), request.callbacks);
    for (const request of requests) this.#client.complete(request);
  }
}

/** The server has refused the refresh token, or no longer answers at this address. */
function isRefusal({ status, isFromCrm }: HttpError): boolean {
  return isFromCrm && [400, 401, 403, 404].includes(status);
}

/**
 * A proxy or the sign-in page of a Wi-Fi has refused the request, so the server can't be reached. For the waiting
 * requests, the status would mean that a record is gone or that the user has to sign in again.
 */
function isFromProxy({ status, isFromCrm }: HttpError): boolean {
  return !isFromCrm && status >= 400 && status < 500;
}

/** Copies the failure for another request, so that its caller learns which request has failed. */
function describeFor(
  { uid, params }: HttpRequest,
  { request, textStatus, errorThrown }: HttpError,
): HttpError {
  return new HttpError({ uid, params, xhr: request.xhr }, textStatus, errorThrown);
}
