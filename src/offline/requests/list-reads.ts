import { chunk, groupBy, keyBy, mapValues, omit } from 'lodash-es';
import type { ListPage, QueryParams, RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import type { ListPlace } from '../sql/list-statements';
import type {
  LinkPath,
  OfflineStorage,
  OwnChanges,
  RecordListParameters,
  StoredRecord,
} from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import { isNewHere } from './is-new-here';
import type { ListAnswers } from './list-answers';
import { addFormFields } from './needed-fields';
import { addOwnChanges } from './own-changes';
import {
  type RequestWishes,
  type ServerPage,
  type ShownRecords,
  takeWishes,
  toNames,
} from './request-wishes';
import { highlight } from './search-highlights';
import type { RecordsPlace, ServerCalls } from './server-calls';

/** The database limits the size of a statement. */
const IDS_AT_ONCE = 100;

/** The device's part of a list, to show the user's own changes in the server's page. */
interface OwnList {
  own: OwnChanges;
  readStored(): Promise<Attributes[]>;
  modules: string[];
  wanted: RecordListParameters;
  owner?: LinkPath;
}

/** Reads lists of records, by module, link, collection field or search. */
export class ListReads {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #answers: ListAnswers;

  constructor(storage: OfflineStorage, server: ServerCalls, answers: ListAnswers) {
    this.#storage = storage;
    this.#server = server;
    this.#answers = answers;
  }

  /** Reads one page of a module's records, or of the records behind a link. */
  readCollection(
    request: DeviceRequest,
    place: RecordsPlace,
    parameters: QueryParams | undefined,
    options: RequestOptions = {},
  ): Promise<void> {
    const { module, owner } = place;
    const { wishes, query } = takeWishes(parameters);
    const { records, copies } = this.#storage;
    const collectionFields = toNames(options.collectionFields);
    const wanted = toListParameters(query, collectionFields);
    const { isSupported, fields } = records.checkFilter(module, wanted);
    const read = (asked = wanted) =>
      owner ? records.listRelated(owner, asked) : records.list(module, asked);
    const readStored = async () => {
      const start = wishes.shown && (await this.#findPlace(module, wanted, wishes.shown, owner));
      return toPage(await read({ ...wanted, place: start }), wanted, wishes);
    };
    // Request the fields that the device needs to filter and sort the records.
    const asked = addFormFields(module, query, isSupported ? fields : []);
    return this.#answers.answer(request, {
      wishes,
      options,
      readStored: isSupported && !wishes.skipOfflineRead ? readStored : undefined,
      isFurtherPage: Boolean(wanted.offset),
      isOwnerNew: owner && (() => isNewHere(this.#storage, owner)),
      server: {
        ask: (signal) => this.#server.askRecords(place, asked, options, signal),
        store: (page, askedAt) =>
          copies.saveRecords({
            module,
            records: page.records ?? [],
            askedAt,
            owner,
            isComplete: isComplete(page, wanted),
            collectionFields,
          }),
        readAgain: async (page, own) => {
          const ids = (page.records ?? []).map(({ id }) => id);
          const parts = chunk(ids, IDS_AT_ONCE).map((some) =>
            read({ filter: [{ id: { $in: some } }], max_num: some.length, collectionFields }),
          );
          const copies = (await Promise.all(parts)).flat();
          // New records move the others down, so read everything that is left for the last page.
          const max_num = isLast(page, wanted) ? app.config.fetchLimit.maxInfinitePageSize : wanted.max_num;
          const readOwn = async () => (isSupported ? read({ ...wanted, max_num }) : copies);
          return this.#arrange(page, copies, { own, readStored: readOwn, modules: [module], wanted, owner });
        },
        addOwn: wanted.q
          ? (page, own) => this.#addOwn(page, { own, modules: [module], wanted, owner })
          : undefined,
        describeChange: ({ next_offset }) => ({
          module,
          relationsData: owner,
          serverNextOffset: next_offset,
          requestParams: parameters,
        }),
      },
    });
  }

  /** Where the list continues on the device. The user's own changes can have moved some of the records on show. */
  async #findPlace(
    module: string,
    wanted: RecordListParameters,
    { ids, overlap }: ShownRecords,
    owner?: LinkPath,
  ): Promise<ListPlace | undefined> {
    const own = this.#storage.log.watchOwn();
    const moved = await this.#findMoved(ids, { own, modules: [module], wanted, owner });
    const unmoved = ids.filter((id) => !moved.has(id));
    const last = await this.#storage.records.findLast(module, unmoved);
    return last ? { last, shown: overlap ? ids.slice(0, -1) : ids } : undefined;
  }

  /**
   * The server decides which records are on a page and their order. The device adds its newer values and its own new
   * records. Its page is only read if there are any.
   */
  async #arrange(
    { records = [], next_offset = -1 }: ServerPage,
    copies: Attributes[],
    { readStored, ...list }: OwnList,
  ): Promise<ListPage> {
    const byId = keyBy(copies, 'id');
    // A copy has the date of the last version that the device has got as a whole.
    const known = records.flatMap(({ id, date_modified }) => {
      const copy = byId[String(id)];
      return copy ? { ...copy, date_modified: date_modified ?? copy.date_modified } : [];
    });
    if (!(await list.own.exist())) return { records: known, next_offset };
    const stored = await readStored();
    const ids = [...records, ...stored].map(({ id }) => String(id));
    const changed = await list.own.find(ids);
    const moved = await this.#findMoved(ids, list);
    return { records: addOwnChanges(known, { stored, changed, moved }), next_offset };
  }

  /**
   * Shows the device's version of records that the user has changed. If these changes decide whether the list has a record,
   * only the device's own results count.
   */
  async #addOwn(
    { records = [], ...page }: ServerPage,
    list: Omit<OwnList, 'readStored'>,
  ): Promise<ServerPage> {
    const ids = records.map(({ id }) => String(id));
    const changed = await list.own.find(ids);
    if (!changed.size) return { ...page, records };
    const moved = await this.#findMoved(ids, list);
    const named = records
      .filter(({ id }) => changed.has(String(id)))
      .map((record) => ({ _module: list.modules[0], ...record }));
    const stored = keyBy(await this.#readEach({ records: named }), 'id');
    const shown = records.filter(({ id }) => !moved.has(String(id)));
    return { ...page, records: shown.map((record) => ({ ...record, ...stored[String(record.id)] })) };
  }

  #findMoved(
    ids: string[],
    { own, modules, wanted, owner }: Omit<OwnList, 'readStored'>,
  ): Promise<Set<string>> {
    const { records } = this.#storage;
    const deciding = modules.flatMap((module) => records.getDecidingFields(module, wanted));
    return own.findMoved(ids, deciding, owner);
  }

  /** Reads the device's version of the records of several modules, if it stores the module. */
  async #readEach({ records: found = [] }: ServerPage): Promise<Attributes[]> {
    const { records } = this.#storage;
    const parts = Object.entries(groupBy(found, '_module')).map(async ([module, some]) => {
      if (!records.isKept(module)) return some;
      const rows = await records.readRecordsByIds(
        module,
        some.map(({ id }) => String(id)),
      );
      return rows.filter(({ _deleted }) => !_deleted);
    });
    return (await Promise.all(parts)).flat();
  }

  /** Reads the records of one collection field of a record. Each link has its own offset. */
  readCollectionFieldRecords(
    request: DeviceRequest,
    module: string,
    { id, field }: { id: string; field: string },
    parameters: QueryParams | undefined,
    options: RequestOptions = {},
  ): Promise<void> {
    const { wishes, query } = takeWishes(parameters);
    const offset = toOffsets(query.offset);
    const max_num = toNumber(query.max_num) ?? app.config.maxQueryResult;
    const links = this.#storage.records.getCollectionLinks(module, field);
    const readStored = async (): Promise<ListPage> => {
      const records = await this.#storage.records.listCollection(module, id, field, { offset, max_num });
      const counts = Object.fromEntries(
        links.map((link) => [link, records.filter(({ _link }) => _link === link).length]),
      );
      const isLast = (count: number, link: string) =>
        records.length < max_num ||
        toOffsets(wishes.serverNextOffset)[link] === -1 ||
        (!count && offset[link] === -1);
      return {
        records,
        next_offset: mapValues(counts, (count, link) =>
          isLast(count, link) ? -1 : (offset[link] ?? 0) + count,
        ),
      };
    };
    return this.#answers.answer(request, {
      wishes,
      options,
      readStored: wishes.skipOfflineRead ? undefined : readStored,
      server: {
        ask: (signal) =>
          this.#server.ask(
            (server, callbacks) => server.collection(module, { id, field }, query, callbacks, options),
            signal,
          ),
        store: (page, askedAt) =>
          this.#storage.copies.saveRecords({
            module,
            records: [{ id, [field]: page }],
            askedAt,
            isLaterPage: Object.values(offset).some((start) => start !== 0),
          }),
        describeChange: ({ next_offset }) => ({
          module,
          mixedCollection: true,
          data: { id, field },
          serverNextOffset: next_offset,
          requestParams: parameters,
        }),
      },
    });
  }

  /** Searches one module or several. */
  readMixedCollection(
    request: DeviceRequest,
    parameters: QueryParams,
    options: RequestOptions = {},
  ): Promise<void> {
    const { wishes, query } = takeWishes(parameters);
    const { records, copies } = this.#storage;
    const names = toNames(query.available_modules ?? query.module_list);
    const modules = names.filter((module) => records.isKept(module));
    const wanted = toListParameters(query);
    const { max_num = app.config.maxQueryResult, offset = 0 } = wanted;
    const { ids: shown = [] } = wishes.shown ?? {};
    // The server's results have another order. So the device leaves out what is on show, unless the list has dropped some.
    const isContinued = offset > 0 && shown.length >= offset;
    const start = isContinued ? 0 : offset;
    const readStored = async (): Promise<ListPage> => {
      const count = isContinued ? shown.length + max_num : max_num;
      const found = await records.search(modules, { ...wanted, offset: start, max_num: count });
      const others = isContinued ? found.filter(({ id }) => !shown.includes(id)) : found;
      const marked = others.map((record) =>
        highlight(record, records.getSearchFields(record._module), wanted.q),
      );
      if (modules.length < 2) return toPage(marked.slice(0, max_num), wanted, wishes);
      // Each module has returned its newest records. Sort them together and cut the page from the result.
      marked.sort((a, b) => String(b._client_date_modified).localeCompare(String(a._client_date_modified)));
      return toPage(marked.slice(start, start + max_num), wanted, wishes);
    };
    return this.#answers.answer(request, {
      wishes,
      options,
      isSearchRequest: true,
      readStored: modules.length && !wishes.skipOfflineRead ? readStored : undefined,
      isFurtherPage: offset > 0,
      server: {
        ask: (signal) =>
          this.#server.ask((server, callbacks) => server.search(query, callbacks, options), signal),
        store: ({ records: found = [] }, askedAt) =>
          copies.saveRecords({
            module: '',
            records: found.map((record) => omit(record, '_search')),
            askedAt,
          }),
        // Results of the device and of the server are shown together. Without a search text there are no matches to
        // mark.
        readAgain: wanted.q
          ? undefined
          : async (page, own) =>
              this.#arrange(page, await this.#readEach(page), {
                own,
                readStored: async () => (await readStored()).records,
                modules,
                wanted,
              }),
        addOwn: wanted.q ? (page, own) => this.#addOwn(page, { own, modules, wanted }) : undefined,
        describeChange: () => ({ mixedCollection: true, requestParams: parameters }),
      },
    });
  }
}

/** The request parameters that the device understands. */
function toListParameters(query: QueryParams, collectionFields?: string[]): RecordListParameters {
  const { filter, my_items, favorites, q, order_by } = query;
  return {
    filter,
    my_items,
    favorites,
    q: q ? String(q) : undefined,
    order_by: order_by ? String(order_by) : undefined,
    offset: toNumber(query.offset),
    max_num: toNumber(query.max_num),
    collectionFields,
  };
}

function toPage(
  records: StoredRecord[],
  wanted: RecordListParameters,
  { serverNextOffset }: RequestWishes,
): ListPage {
  const { offset = 0, max_num = app.config.maxQueryResult } = wanted;
  const isLast = records.length < max_num || serverNextOffset === -1;
  return { records, next_offset: isLast ? -1 : offset + records.length, isOfDevice: true };
}

/** Whether the page contains all records of the list. */
function isComplete(page: ServerPage, wanted: RecordListParameters): boolean {
  const { filter, my_items, favorites, q, offset } = wanted;
  return isLast(page, wanted) && !offset && !filter && !my_items && !favorites && !q;
}

/** Some servers name no offset on the last page. */
function isLast(
  { records = [], next_offset }: ServerPage,
  { max_num = app.config.maxQueryResult }: RecordListParameters,
): boolean {
  return next_offset === undefined ? records.length < max_num : next_offset === -1;
}

const toNumber = (value: unknown) => (value === undefined || value === null ? undefined : Number(value));

/** Each link of a collection field starts at 0 until it has an offset. */
function toOffsets(offset: unknown): Record<string, number> {
  return mapValues(membersOf(offset), Number);
}
