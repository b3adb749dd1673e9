import { HttpError } from '../../framework/api/http-error';
import type {
  QueryParams,
  RecordRequests,
  RequestCallbacks,
  RequestHandle,
  RequestOptions,
} from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { OfflineError } from '../storage/offline-error';
import type { LinkPath } from '../storage/offline-storage';

type Send = (server: RecordRequests, callbacks: RequestCallbacks) => RequestHandle;

/** The place of records: their module, or a link of another record. */
export interface RecordsPlace {
  module: string;
  owner?: LinkPath;
  /** Only set for a single record. */
  id?: string;
}

/** Sends a small request to the server, for example for its time. */
export type Ping = (action: string, callbacks: RequestCallbacks) => RequestHandle;

/** How long the server may be silent before the device takes over a change, in milliseconds. */
const LONGEST_SILENCE = 10_000;
/** How long the server has for each change, even if it was silent before. */
const SHORTEST_WAIT = 5000;

const getAge = (start = performance.now()) => performance.now() - start;

/** Sends requests to the server for all parts of offline mode. */
export class ServerCalls {
  readonly #server: RecordRequests;
  readonly #ping: Ping;
  /** What ends the open calls, with the time since when the server could have answered them. */
  readonly #waiting = new Map<(error: OfflineError) => void, number>();
  /** The question whether the server refuses everything. */
  #question?: Promise<boolean>;
  /** The server's refusal to answer anything at all, until it answers again. */
  #refusal?: HttpError;
  #isClosed = false;
  /** How long an ended request has waited in vain since the last answer. */
  #silence = 0;
  /** How often the server has answered so far. */
  answers = 0;

  constructor(server: RecordRequests, ping: Ping) {
    this.#server = server;
    this.#ping = ping;
  }

  /**
   * Sends one request and returns a promise of its answer:
   *
   *     const account = await server.ask((api, callbacks) => api.records('read', 'Accounts', { id }, {}, callbacks));
   *
   * Fails with an `HttpError`, or with `OfflineDisabledError` if offline mode ends first. The signal aborts the request.
   */
  async ask<Answer = unknown>(send: Send, signal?: AbortSignal): Promise<Answer> {
    try {
      const answer = await this.#wait<Answer>((callbacks) => send(this.#server, callbacks), signal);
      this.#refusal = undefined;
      return answer;
    } catch (error) {
      if (error instanceof HttpError && error.isForbidden)
        error.isServerClosed = await this.#isClosedToUser();
      throw error;
    }
  }

  /**
   * Does the same for a change that the device can take over. Gives up early if the server hasn't answered earlier requests
   * either: some networks are connected, but lead nowhere.
   */
  async askWhileHeard(send: Send, signal: AbortSignal): Promise<unknown> {
    if (!this.#waiting.size && !this.#silence) return this.ask(send, signal);
    const { answers } = this;
    const limit = new AbortController();
    const giveUp = () => limit.abort();
    signal.addEventListener('abort', giveUp);
    const patience = Math.max(SHORTEST_WAIT, LONGEST_SILENCE - this.#measureSilence());
    const timer = setTimeout(() => answers === this.answers && giveUp(), patience);
    return this.ask(send, limit.signal).finally(() => clearTimeout(timer));
  }

  #measureSilence(): number {
    return Math.max(this.#silence, ...[...this.#waiting.values()].map(getAge));
  }

  /** How long to wait for what the user can do without, in milliseconds. Undefined unless requests get no answer at present. */
  get patience(): number | undefined {
    return this.#measureSilence() >= SHORTEST_WAIT ? SHORTEST_WAIT : undefined;
  }

  /** The server refuses everything, for example because its licence has ended. */
  get isRefused(): boolean {
    return this.#refusal !== undefined;
  }

  /** Fails while the server refuses everything. So a large file isn't uploaded again and again for nothing. */
  async expectAccess(): Promise<void> {
    if (this.#refusal && (await this.#isClosedToUser())) throw this.#refusal;
  }

  /** Every user may read their own profile. Unless the server confirms that, a refusal says nothing about the refused request. */
  #isClosedToUser(): Promise<boolean> {
    this.#question ??= this.#wait((callbacks) =>
      app.api.me('read', undefined, undefined, callbacks, { skipMetadataHash: true }),
    )
      .then(
        () => {
          this.#refusal = undefined;
          return false;
        },
        (error) => {
          if (error instanceof HttpError && error.isForbidden)
            this.#refusal = Object.assign(error, { isServerClosed: true });
          return true;
        },
      )
      .finally(() => {
        this.#question = undefined;
      });
    return this.#question;
  }

  /** Requests a single record, or all records of a place. */
  askRecords<Answer>(
    { module, id, owner }: RecordsPlace,
    query: QueryParams,
    options: RequestOptions,
    signal?: AbortSignal,
  ): Promise<Answer> {
    return this.ask((server, callbacks) => {
      if (!owner) return server.records('read', module, { id }, query, callbacks, options);
      const path = { id: owner.id, link: owner.link, relatedId: id };
      return server.relationships('read', owner.module, path, query, callbacks, options);
    }, signal);
  }

  /** The server's time, in the format of its dates. */
  async getServerTime(): Promise<string> {
    return String(await this.#wait((callbacks) => this.#ping('whattimeisit', callbacks)));
  }

  /** Offline mode ends, so all open calls fail. */
  close(): void {
    this.#isClosed = true;
    for (const end of this.#waiting.keys()) end(OfflineError.OfflineDisabledError);
  }

  #noteAnswer(): void {
    this.answers += 1;
    this.#silence = 0;
    for (const end of this.#waiting.keys()) this.#waiting.set(end, performance.now());
  }

  async #wait<Answer>(
    send: (callbacks: RequestCallbacks) => RequestHandle,
    signal?: AbortSignal,
  ): Promise<Answer> {
    if (this.#isClosed) throw OfflineError.OfflineDisabledError;
    let end = (_error: OfflineError) => {};
    try {
      return await new Promise<Answer>((resolve, reject) => {
        end = reject;
        this.#waiting.set(end, performance.now());
        // The caller knows the type of the answer.
        const success = (answer: unknown) => {
          this.#noteAnswer();
          resolve(answer as Answer);
        };
        const error = (failure: HttpError) => {
          if (failure.isFromCrm) this.#noteAnswer();
          reject(failure);
        };
        // Settle the promise even if the request ends without a result.
        const complete = () => reject(new HttpError({}, 'abort', 'abort'));
        const request = send({ success, error, complete });
        signal?.addEventListener('abort', () => request.abort());
      });
    } finally {
      const silence = getAge(this.#waiting.get(end));
      // Requests can also fail at once, or be aborted with their screen. That says nothing about the next one.
      if (silence >= SHORTEST_WAIT) this.#silence = Math.max(this.#silence, silence);
      this.#waiting.delete(end);
    }
  }
}
