import { HttpError } from './http-error';
import type { HttpRequest } from './http-request';
import { askLoginPage, type PageOpener } from './login-page';
import type { RequestCallbacks } from './record-requests';
import type { Tokens } from './tokens';

/** What the renewal needs of the client whose tokens have expired. */
interface RenewingClient {
  /** Asks for new tokens and keeps them; gives the error when there are none. */
  renewTokens(): Promise<HttpError | undefined>;
  /** What has to happen between new tokens and the first request that uses them. */
  openSession(): Promise<void>;
  send(request: HttpRequest): void;
  reportError(error: HttpError, callbacks: RequestCallbacks): void;
  complete(request: HttpRequest): void;
}

/**
 * Gets new tokens when the server no longer accepts the old ones. Requests that were refused meanwhile wait here, and
 * are sent once more in the order in which they failed.
 */
export class TokenRenewal {
  /** Somebody gets new tokens now. */
  isRunning = false;
  /** Can put a step in front of sending the waiting requests again. */
  onSuccess = (repeatRequests: () => void): void => repeatRequests();
  /** The sign-in has ended because no new token was given. */
  onRefusal = (): void => {};
  readonly #tokens: Tokens;
  readonly #client: RenewingClient;
  readonly #waiting = new Set<HttpRequest>();
  /** Requests that have succeeded while others waited. */
  readonly #succeeded = new Set<HttpRequest>();

  constructor(tokens: Tokens, client: RenewingClient) {
    this.#tokens = tokens;
    this.#client = client;
  }

  isHolding(request: HttpRequest): boolean {
    return this.#waiting.has(request);
  }

  /** As long as others wait for a new token, the burst of requests that this one belongs to isn't complete. */
  completeWithOthers(request: HttpRequest): void {
    if (this.isRunning) this.#succeeded.add(request);
    else this.#client.complete(request);
  }

  /** Lets a refused request wait with the others; the first one asks for a new token. */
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

  /** Has the user sign in on the page that the refusal names. */
  async signInOnPage(refusal: HttpError, openPage: PageOpener): Promise<void> {
    this.isRunning = true;
    const answer = await askLoginPage(openPage, String(refusal.payload?.url));
    this.isRunning = false;
    if (this.#tokens.save(answer)) this.#repeatWaiting();
    else this.#failWaiting(refusal);
    this.#completeSucceeded();
  }

  async #renew(refusal: HttpError): Promise<void> {
    this.isRunning = true;
    const failure = await this.#client.renewTokens();
    this.isRunning = false;
    if (!failure) {
      await this.#client.openSession();
      this.onSuccess(() => this.#repeatWaiting());
    } else if (failure.status >= 400 && failure.status < 500) {
      this.#tokens.forget();
      this.#failWaiting(refusal);
      this.onRefusal();
    } else {
      // Nobody has refused the tokens: a lost connection doesn't end the sign-in.
      this.#failWaiting(failure);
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
    this.#client.send(request);
  }

  #failWaiting(error: HttpError): void {
    const requests = [...this.#waiting];
    this.#waiting.clear();
    for (const request of requests) this.#client.reportError(describeFor(request, error), request.callbacks);
    for (const request of requests) this.#client.complete(request);
  }
}

/** The same failure as that of another request: its caller wants to know what has failed. */
function describeFor(
  { uid, params }: HttpRequest,
  { request, textStatus, errorThrown }: HttpError,
): HttpError {
  return new HttpError({ uid, params, xhr: request.xhr }, textStatus, errorThrown);
}
