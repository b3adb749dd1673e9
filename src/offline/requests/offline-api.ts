/*
 * Decides for each request whether the device or the server answers it, judging by what the
 * storage keeps. A request that stays on the device is a read or a write. Reads run inside
 * answerRequest, which hands a request object to one of the readers. Writes are first described as
 * a Write by the factory or by the file requests, and then go through #write to the queue. All
 * these helpers work on the same storage, so the readers and the queue share one state.
 */
import type {
  FilePath,
  FileRequestOptions,
  FileUpload,
  QueryParams,
  RecordRequests,
  RelationshipPath,
  RequestCallbacks,
  RequestHandle,
  RequestMethod,
  RequestOptions,
} from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import type { OfflineStorage } from '../storage/offline-storage';
import { answerRequest } from './device-request';
import { FileRequests } from './file-requests';
import { ListAnswers } from './list-answers';
import { ListReads } from './list-reads';
import { RecentsReader } from './recents-reader';
import { RecordReads } from './record-reads';
import { type RequestWishes, takeWishes, toNames } from './request-wishes';
import type { ServerCalls } from './server-calls';
import { UnsentChanges } from './unsent-changes';
import { WriteFactory } from './write-factory';
import { type Write, WriteQueue } from './write-queue';

/**
 * Answers the app's requests for records while offline mode is on. Requests for modules that the device doesn't store
 * go straight to the server.
 */
export class OfflineApi implements RecordRequests {
  readonly #storage: OfflineStorage;
  /**
   * Takes over whole requests that the device doesn't handle. The helpers don't get this object,
   * but the ServerCalls from the constructor.
   */
  readonly #server: RecordRequests;
  readonly #recordReads: RecordReads;
  readonly #listReads: ListReads;
  readonly #recents: RecentsReader;
  readonly #changes: UnsentChanges;
  readonly #queue: WriteQueue;
  readonly #writes: WriteFactory;
  readonly #files: FileRequests;

  /**
   * The three readers of lists share one ListAnswers, so it has to exist before them.
   */
  constructor(storage: OfflineStorage, server: RecordRequests, calls: ServerCalls) {
    this.#storage = storage;
    this.#server = server;
    const answers = new ListAnswers(storage);
    this.#recordReads = new RecordReads(storage, calls);
    this.#listReads = new ListReads(storage, calls, answers);
    this.#recents = new RecentsReader(storage, calls, answers);
    this.#changes = new UnsentChanges(storage, answers);
    this.#queue = new WriteQueue(storage, calls);
    this.#writes = new WriteFactory(storage);
    this.#files = new FileRequests(storage, calls);
  }

  records(
    method: RequestMethod,
    module: string,
    data: unknown,
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    // The wishes are meant for this layer, so the server gets only the remaining query. The
    // readers below get the full params instead, because they need the wishes too.
    const { wishes, query } = takeWishes(params);
    // These two names are answered by their own readers, whatever the method is. The lookup must
    // come before the check of the storage, which could otherwise send them to the server. Other
    // module names normally give undefined here and go on.
    const ownList = { TxLog: this.#changes, Recents: this.#recents }[module];
    if (ownList)
      return answerRequest(callbacks, options, (request) => ownList.readCollection(request, params, options));
    if (!this.#storage.records.isKept(module)) {
      return this.#server.records(method, module, data, query, callbacks, options);
    }
    const values: Attributes = membersOf(data);
    const { id } = values;
    // A read with an id asks for one record, and one without an id, or with an empty one, asks for
    // a list.
    if (method === 'read') {
      return answerRequest(callbacks, options, (request) =>
        id
          ? this.#recordReads.readSingle(request, { module, id }, params, options)
          : this.#listReads.readCollection(request, { module }, params, options),
      );
    }
    // The write is built before answerRequest is called, so an error thrown while building it
    // reaches the caller directly and not through the callbacks.
    const write = this.#writes.ofRecord(method, module, values, { query, options });
    return this.#write(write, wishes, callbacks, options);
  }

  relationships(
    method: RequestMethod,
    module: string,
    path: RelationshipPath,
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    const { wishes, query } = takeWishes(params);
    const { id, link, relatedId } = path;
    // Both the module and the link count here: a stored module isn't enough if the storage doesn't
    // keep this link.
    if (!this.#storage.records.isKept(module, link)) {
      return this.#server.relationships(method, module, path, query, callbacks, options);
    }
    // The owner tells the readers and the factory from which record and over which link the
    // related records are reached.
    const owner = { module, id, link };
    // If the metadata names no related module, the link is treated as one between records of the
    // same module.
    const relatedModule = app.data.getRelatedModule(module, link) || module;
    if (method === 'read') {
      return answerRequest(callbacks, options, (request) =>
        relatedId
          ? this.#recordReads.readSingle(
              request,
              { module: relatedModule, id: relatedId, owner },
              params,
              options,
            )
          : this.#listReads.readCollection(request, { module: relatedModule, owner }, params, options),
      );
    }
    const related: Attributes = membersOf(path.related);
    // Without an id, the related record is new, but a deletion is an error of the caller.
    const isNew = !relatedId && method !== 'delete';
    // For example, a create without relatedId goes to createRelated, while a create with one goes
    // to ofLink and concerns an existing record. A delete goes to ofLink in both cases, with an
    // empty id if the caller gave none.
    const write = isNew
      ? this.#writes.createRelated(owner, relatedModule, related, { query, options })
      : this.#writes.ofLink(method, { owner, relatedModule, relatedId: relatedId ?? '' }, related, {
          query,
          options,
        });
    return this.#write(write, wishes, callbacks, options);
  }

  collection(
    module: string,
    path: { id: string; field: string },
    params?: QueryParams,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    // A collection field combines several links. If the storage knows none for this field, there
    // is nothing to read on the device and the server answers.
    if (!this.#storage.records.getCollectionLinks(module, path.field).length) {
      return this.#server.collection(module, path, takeWishes(params).query, callbacks, options);
    }
    return answerRequest(callbacks, options, (request) =>
      this.#listReads.readCollectionFieldRecords(request, module, path, params, options),
    );
  }

  search(params: QueryParams, callbacks?: RequestCallbacks, options?: RequestOptions): RequestHandle {
    const modules = toNames(params.module_list);
    // One stored module is enough to search on the device. With two modules of which one is
    // stored, the device answers, and the server gets the search only if none is stored. A search
    // that names no modules also stays on the device.
    if (modules.length && !modules.some((module) => this.#storage.records.isKept(module))) {
      return this.#server.search(takeWishes(params).query, callbacks, options);
    }
    return answerRequest(callbacks, options, (request) =>
      this.#listReads.readMixedCollection(request, params, options),
    );
  }

  favorite(
    module: string,
    id: string,
    flag: boolean,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    if (!this.#storage.records.isKept(module)) {
      return this.#server.favorite(module, id, flag, callbacks, options);
    }
    // This request has no params and therefore no wishes, so #write leaves the write as the
    // factory made it.
    return this.#write(this.#writes.favorite(module, id, flag, options), {}, callbacks, options);
  }

  follow(
    module: string,
    id: string,
    flag: boolean,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    if (!this.#storage.records.isKept(module)) {
      return this.#server.follow(module, id, flag, callbacks, options);
    }
    return this.#write(this.#writes.follow(module, id, flag, options), {}, callbacks, options);
  }

  /**
   * The options default to an empty object because the file requests get them in both branches,
   * even if the caller passes none.
   */
  file(
    method: RequestMethod,
    path: FilePath,
    data?: FileUpload,
    callbacks?: RequestCallbacks,
    options: FileRequestOptions = {},
  ): RequestHandle {
    if (!this.#storage.records.isKept(path.module)) {
      return this.#server.file(method, path, data, callbacks, options);
    }
    if (method === 'read') {
      return answerRequest(callbacks, options, (request) => this.#files.read(request, path, options));
    }
    return this.#write(this.#files.prepareWrite(method, path, data, options), {}, callbacks, options);
  }

  /**
   * Last step of all writes that the device handles. The queue gets the write only inside
   * answerRequest, since it needs the request object to report the result.
   */
  #write(
    write: Write,
    { deferSync }: RequestWishes,
    callbacks?: RequestCallbacks,
    options?: RequestOptions,
  ): RequestHandle {
    return answerRequest(callbacks, options, (request) => {
      // This check comes first, so neverWaits wins over deferSync: such a write goes to sendNow
      // without the mark for the device.
      if (options?.neverWaits) return this.#queue.sendNow(request, write);
      // The mark is set on a copy, which leaves the caller's write unchanged.
      return this.#queue.carryOut(request, deferSync ? { ...write, isOnlyForDevice: true } : write);
    });
  }
}
