import { HttpError } from '../../framework/api/http-error';
import type {
  QueryParams,
  RecordRequests,
  RequestCallbacks,
  RequestHandle,
  RequestOptions,
} from '../../framework/api/record-requests';
import { OfflineError } from '../storage/offline-error';
import type { LinkPath } from '../storage/offline-storage';

type Send = (server: RecordRequests, callbacks: RequestCallbacks) => RequestHandle;

/** Where records are: in their module, or behind the link of another one. */
export interface RecordsPlace {
  module: string;
  owner?: LinkPath;
  /** For a single one. */
  id?: string;
}

/** Asks the server for something small, such as its time. */
export type Ping = (action: string, callbacks: RequestCallbacks) => RequestHandle;

/** Asks the server itself, for everything in offline mode that needs its answers. */
export class ServerCalls {
  readonly #server: RecordRequests;
  readonly #ping: Ping;
  readonly #waiting = new Set<(error: OfflineError) => void>();
  #isClosed = false;

  constructor(server: RecordRequests, ping: Ping) {
    this.#server = server;
    this.#ping = ping;
  }

  /**
   * Sends one request and promises its answer:
   *
   *     const account = await server.ask((api, callbacks) => api.records('read', 'Accounts', { id }, {}, callbacks));
   *
   * Fails with an `HttpError`, or with `OfflineDisabledError` when offline mode ends meanwhile. The signal aborts the
   * request.
   */
  ask<Answer = unknown>(send: Send, signal?: AbortSignal): Promise<Answer> {
    return this.#wait((callbacks) => send(this.#server, callbacks), signal);
  }

  /** Asks for a record, or for all that are in a place. */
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

  /** The server's time, as it writes dates itself. */
  async getTime(): Promise<string> {
    return String(await this.#wait((callbacks) => this.#ping('whattimeisit', callbacks)));
  }

  /** Offline mode ends: nobody waits any longer for what the server has to say. */
  close(): void {
    this.#isClosed = true;
    for (const end of this.#waiting) end(OfflineError.OfflineDisabledError);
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
        this.#waiting.add(end);
        // The caller names what the endpoint answers.
        const success = (answer: unknown) => resolve(answer as Answer);
        // Whatever else ends a request, its promise must not stay open.
        const complete = () => reject(new HttpError({}, 'abort', 'abort'));
        const request = send({ success, error: reject, complete });
        signal?.addEventListener('abort', () => request.abort());
      });
    } finally {
      this.#waiting.delete(end);
    }
  }
}
