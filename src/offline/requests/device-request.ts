import { HttpError } from '../../framework/api/http-error';
import { nextRequestId } from '../../framework/api/http-request';
import type {
  RequestCallbacks,
  RequestHandle,
  RequestOptions,
  ServerNews,
} from '../../framework/api/record-requests';
import { app } from '../../framework/app';

/** A request that the device answers, possibly with the help of the server. It ends exactly once. */
export class DeviceRequest implements RequestHandle {
  readonly uid = nextRequestId();
  /** Error handlers use these to find the screen that sent the request. */
  readonly params: RequestOptions;
  serverNews?: Promise<ServerNews>;
  aborted = false;
  readonly #callbacks: RequestCallbacks;
  readonly #abortion = new AbortController();
  #hasEnded = false;

  constructor(callbacks: RequestCallbacks = {}, params: RequestOptions = {}) {
    this.#callbacks = callbacks;
    this.params = params;
    app.api.running.set(this.uid, this);
  }

  /** Aborts the requests to the server that belong to this one. */
  get signal(): AbortSignal {
    return this.#abortion.signal;
  }

  get hasEnded(): boolean {
    return this.#hasEnded;
  }

  succeed(answer: unknown): void {
    this.#end(() => this.#callbacks.success?.(answer, this));
  }

  /** Errors of the device have no status. The error callbacks expect that. */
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
    app.api.running.delete(this.uid);
    runSafely(tell);
    runSafely(() => this.#callbacks.complete?.(this));
  }
}

/** An error in a callback is reported like any other, and doesn't stop the request. */
function runSafely(tell: () => void): void {
  try {
    tell();
  } catch (error) {
    queueMicrotask(() => {
      throw error;
    });
  }
}

/** Starts the work for a request. Its result is the answer, unless the request was answered before. */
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
