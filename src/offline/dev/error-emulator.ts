import { isErrorEmulationEnabled } from '../../app/utils/connection';
import { createRefusal } from '../../framework/api/http-error';
import type {
  RecordRequests,
  RequestCallbacks,
  RequestHandle,
  RequestOptions,
} from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { answerRequest } from '../requests/device-request';
import type { OfflineStorage } from '../storage/offline-storage';
import {
  chooseError,
  createChoice,
  type EmulatedError,
  type EmulatedMethod,
  type EmulatedRequest,
  findStatus,
  type Operation,
} from './emulated-errors';
import { letFail, type StorageOperation } from './failing-storage';

declare module '../../framework/app' {
  interface Services {
    /** Only set in builds for testers. */
    errorEmulator?: ErrorEmulator;
  }
}

/**
 * Makes requests of the app fail as chosen by a tester. It runs before the server or the device answers them. Requests
 * that offline mode itself sends to the server aren't affected.
 */
export class ErrorEmulator implements RecordRequests {
  #next: RecordRequests = app.api.serverRequests;
  choice = createChoice();
  readonly storageErrors = new Set<StorageOperation>();

  init(): void {
    app.events.on('app:start', () => this.#start());
    app.events.on('app:login:success', () => this.#start());
    app.events.on('app:logout', () => {
      this.choice = createChoice();
    });
    app.events.on('offline:toggled', () => {
      this.storageErrors.clear();
      this.#stepIn();
    });
  }

  #start(): void {
    this.choice = createChoice();
    this.#stepIn();
  }

  /** Offline mode replaces the request handler when it starts and ends, so put the emulator in front again. */
  #stepIn(): void {
    if (app.api.recordRequests === this) return;
    this.#next = app.api.recordRequests;
    app.api.recordRequests = this;
  }

  // The tester's choices

  chooseError(error?: EmulatedError): void {
    this.choice = chooseError(this.choice, error);
    // Open screens would still show their old data.
    app.controller.clean();
  }

  toggleMethod(method: EmulatedMethod): void {
    const choice = this.choice.methods[method];
    choice.isOn = !choice.isOn;
    app.controller.clean();
  }

  chooseOperation(method: EmulatedMethod, operation?: Operation): void {
    this.choice.methods[method].operation = operation;
    app.controller.clean();
  }

  toggleStorageOperation(operation: StorageOperation): void {
    if (!this.storageErrors.delete(operation)) this.storageErrors.add(operation);
  }

  /** Wraps the storage for offline mode. */
  guardStorage(storage: OfflineStorage): OfflineStorage {
    return letFail(storage, this.storageErrors);
  }

  // Requests

  records: RecordRequests['records'] = (...request) => {
    const [method, , data, , callbacks, options] = request;
    const isList = !membersOf(data).id;
    const status = this.#findStatus('records', { method, isList });
    return fail(status, callbacks, options) ?? this.#next.records(...request);
  };

  relationships: RecordRequests['relationships'] = (...request) => {
    const [method, , { relatedId }, , callbacks, options] = request;
    const status = this.#findStatus('relationships', { method, isList: !relatedId });
    return fail(status, callbacks, options) ?? this.#next.relationships(...request);
  };

  favorite: RecordRequests['favorite'] = (...request) => {
    const [, , , callbacks, options] = request;
    return fail(this.#findStatus('favorite'), callbacks, options) ?? this.#next.favorite(...request);
  };

  follow: RecordRequests['follow'] = (...request) => {
    const [, , , callbacks, options] = request;
    return fail(this.#findStatus('follow'), callbacks, options) ?? this.#next.follow(...request);
  };

  collection: RecordRequests['collection'] = (...request) => this.#next.collection(...request);
  search: RecordRequests['search'] = (...request) => this.#next.search(...request);
  file: RecordRequests['file'] = (...request) => this.#next.file(...request);

  #findStatus(method: EmulatedMethod, request?: EmulatedRequest): number | undefined {
    return isErrorEmulationEnabled() ? findStatus(this.choice, method, request) : undefined;
  }
}

function fail(
  status: number | undefined,
  callbacks?: RequestCallbacks,
  options?: RequestOptions,
): RequestHandle | undefined {
  if (status === undefined) return undefined;
  return answerRequest(callbacks, options, async () => {
    throw createRefusal(status, { error: 'emulated', params: options });
  });
}
