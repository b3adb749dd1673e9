import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import type { RecordRequests, RequestCallbacks, RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { SerialQueue } from '../../framework/utils/serial-queue';
import type { RecordReference } from '../sql/log-row';
import type { ChangeStorage, OfflineStorage } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import { createFailure, isConnectivityError, mayHaveArrived, reportLater } from './failures';
import type { ServerCalls } from './server-calls';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** A change was stored on the device and can be sent. */
    'offline:data:sync:success': [result: unknown];
  }
}

/** A change that is sent to the server or, if that isn't possible now, written to the log. */
export interface Write {
  send(server: RecordRequests, callbacks: RequestCallbacks): RequestHandle;
  /** Stores the server's answer on the device. The user waits for it. */
  keep(answer: Record<string, unknown>): Promise<unknown>;
  /** Makes the change on the device, and logs it. */
  writeHere(storage: ChangeStorage): Promise<unknown>;
  /** Names everything that the change is about, and can depend on: the records, the link, the new values. */
  subject: unknown;
  /** The change can't be sent to the server in this form. */
  isOnlyForDevice?: boolean;
  /** It has a file, which can take longer than other requests. */
  isUpload?: boolean;
  /** An event of the series if the change is for all of its events. */
  series?: RecordReference;
}

/** Takes the user's changes. They are sent at once, unless they have to wait for others. Then they are added to the log. */
export class WriteQueue {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  /** The server must get changes in their order, so each one waits for the answer to the previous one. */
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
        const isPatient = write.isUpload && this.#server.patience === undefined;
        return await this.#send(request, write, { isPatient });
      } catch (error) {
        if (request.aborted || !isConnectivityError(error)) throw error;
        // Store the change first: reporting an expired sign-in ends the session, which would stop the write too.
        return await this.#writeHere(write, mayHaveArrived(error)).finally(() => reportLater(error));
      }
    });
  }

  /**
   * For requests that can't wait, such as sending a mail. They are sent before the waiting changes, or fail. There is one
   * exception: a change or deletion of a series waits for earlier changes of the same series. One of them may create it
   * again, if the answer to the first attempt was lost.
   */
  sendNow(request: DeviceRequest, write: Write): Promise<unknown> {
    return this.#queue.run(async () => {
      if (request.aborted) return undefined;
      if (isOnline() && (await this.#isSeriesWaiting(write))) return this.#writeHere(write);
      if (write.isOnlyForDevice) throw createFailure(0, request.params);
      return this.#send(request, write, { isPatient: true });
    });
  }

  async #send(request: DeviceRequest, write: Write, { isPatient }: { isPatient?: boolean }): Promise<void> {
    const { signal } = request;
    const send: Write['send'] = (server, callbacks) => write.send(server, callbacks);
    const answer = isPatient
      ? await this.#server.ask(send, signal)
      : await this.#server.askWhileHeard(send, signal);
    // The app can end at any time. After "Saved", the next start must not show the former values.
    await write.keep(membersOf(answer)).catch((error) => logError('Failed to store an answer. ', error));
    // The server has the change, so it counts as saved even if the device can't store the answer.
    request.succeed(answer);
  }

  async #canBeSent({ isOnlyForDevice, subject }: Write): Promise<boolean> {
    if (isOnlyForDevice || !isOnline() || (await this.#storage.log.isInWayOf(subject))) return false;
    // The app may have learnt just now that it has to sync first.
    return !app.offline?.syncManager?.isHeld;
  }

  async #isSeriesWaiting({ series }: Write): Promise<boolean> {
    if (!series) return false;
    const { records, log } = this.#storage;
    const [event] = await records.readRecordsByIds(series.module, [series.id]);
    return (await log.findUnsent([series.id, String(event?.repeat_parent_id)])).size > 0;
  }

  async #writeHere({ writeHere }: Write, wasSent = false): Promise<unknown> {
    const result = await writeHere(wasSent ? this.#storage.sent : this.#storage);
    app.events.trigger('offline:data:sync:success', result);
    return result;
  }
}
