import { HttpError } from '../../framework/api/http-error';
import { nextRequestId } from '../../framework/api/http-request';
import type {
  RequestCallbacks,
  RequestHandle,
  RequestOptions,
  ServerNews,
} from '../../framework/api/record-requests';
import { app } from '../../framework/app';

/** A request that the device answers, perhaps with the server's help. It ends once, whatever happens. */
export class DeviceRequest implements RequestHandle {
  readonly uid = nextRequestId();
  /** Tells errors which screen the request was for. */
  readonly params: RequestOptions;
  serverNews?: Promise<ServerNews>;
  aborted = false;
  readonly #callbacks: RequestCallbacks;
  readonly #abortion = new AbortController();
  #hasEnded = false;

  constructor(callbacks: RequestCallbacks = {}, params: RequestOptions = {}) {
    this.#callbacks = callbacks;
    this.params = params;
  }

  /** Ends the requests to the server that were sent for this one. */
  get signal(): AbortSignal {
    return this.#abortion.signal;
  }

  get hasEnded(): boolean {
    return this.#hasEnded;
  }

  succeed(answer: unknown): void {
    this.#end(() => this.#callbacks.success?.(answer, this));
  }

  /** Errors of the device have no status: whoever takes errors knows that. */
  fail(error: unknown): void {
    this.#end(() => app.api.reportError(error as HttpError, this.#callbacks));
  }

  abort(): void {
    if (this.#hasEnded) return;
    this.aborted = true;
    this.#abortion.abort();
    this.fail(new HttpError(this, 'abort', 'abort'));
  }

  #end(tell: () => void): void {
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    runSafely(tell);
    runSafely(() => this.#callbacks.complete?.(this));
  }
}

/** A mistake of the caller is reported like any other, and keeps nobody from going on. */
function runSafely(tell: () => void): void {
  try {
    tell();
  } catch (error) {
    queueMicrotask(() => {
      throw error;
    });
  }
}

/** Starts to work on a request. What the work gives is the answer, unless it has given one before. */
export function answerRequest(
  callbacks: RequestCallbacks | undefined,
  options: RequestOptions | undefined,
  work: (request: DeviceRequest) => Promise<unknown>,
): RequestHandle {
  const request = new DeviceRequest(callbacks, options);
  work(request).then(
    (answer) => request.succeed(answer),
    (error) => request.fail(error),
  );
  return request;
}
