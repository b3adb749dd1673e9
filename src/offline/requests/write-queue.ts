import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import type { RecordRequests, RequestCallbacks, RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { SerialQueue } from '../../framework/utils/serial-queue';
import type { OfflineStorage } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import { createFailure, isConnectivityError, reportLater } from './failures';
import type { ServerCalls } from './server-calls';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** A change was written here, and can be sent. */
    'offline:data:sync:success': [result: unknown];
  }
}

/** A change on its way to the server or, when that can't take it now, to the log. */
export interface Write {
  send(server: RecordRequests, callbacks: RequestCallbacks): RequestHandle;
  /**
   * Brings the device up to date with what the server has answered. It hands everything to the storage at once: what is
   * read from then on waits its turn behind it.
   */
  keep(answer: Record<string, unknown>): Promise<unknown>;
  /** Does it here, and notes it in the log. */
  writeHere(): Promise<unknown>;
  /** It can't go to the server as it is. */
  isOnlyForDevice?: boolean;
}

/**
 * Takes the user's changes. While the log is empty the server gets them at once; otherwise they wait their turn behind
 * the earlier ones.
 */
export class WriteQueue {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  /** The server gets changes in the order in which they were made, so one waits for the answer to the one before. */
  readonly #queue = new SerialQueue();

  constructor(storage: OfflineStorage, server: ServerCalls) {
    this.#storage = storage;
    this.#server = server;
  }

  carryOut(request: DeviceRequest, write: Write): Promise<unknown> {
    return this.#queue.run(async () => {
      if (request.aborted) return undefined;
      if (!(await this.#canBeSent(write))) return this.#writeHere(write);
      try {
        return await this.#send(request, write);
      } catch (error) {
        if (request.aborted || !isConnectivityError(error)) throw error;
        // The end of a session would end this as well.
        return await this.#writeHere(write).finally(() => reportLater(error));
      }
    });
  }

  /** For what can't wait, such as a mail: it goes past the changes that do, or it fails. */
  sendNow(request: DeviceRequest, write: Write): Promise<unknown> {
    return this.#queue.run(async () => {
      if (request.aborted) return undefined;
      if (write.isOnlyForDevice) throw createFailure(0, request.params);
      return this.#send(request, write);
    });
  }

  async #send(request: DeviceRequest, write: Write): Promise<void> {
    const answer = await this.#server.ask(
      (server, callbacks) => write.send(server, callbacks),
      request.signal,
    );
    const keeping = write.keep(membersOf(answer));
    // The server has the change, whatever the device makes of its answer.
    request.succeed(answer);
    await keeping.catch((error) => logError('An answer was not stored. ', error));
  }

  async #canBeSent({ isOnlyForDevice }: Write): Promise<boolean> {
    if (isOnlyForDevice || !isOnline()) return false;
    return (await this.#storage.log.count()).totalTransactions === 0;
  }

  async #writeHere({ writeHere }: Write): Promise<unknown> {
    const result = await writeHere();
    app.events.trigger('offline:data:sync:success', result);
    return result;
  }
}
