/*
 * Answers requests for the recently viewed records by giving ListAnswers the means to read the
 * device, ask the server and store its page. Both sources are limited to modules that the device
 * keeps. When the server's page is stored, its view times are merged into those of the device, so
 * that a later read on the device includes views from elsewhere. With a server whose order can't
 * be reproduced, the device is left out while there is a connection.
 */
import { isOnline } from '../../app/utils/connection';
import type { QueryParams, RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { getTimestamp, versionCompare } from '../../framework/utils';
import type { OfflineStorage } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import type { ListAnswers } from './list-answers';
import { type ServerPage, takeWishes, toNames } from './request-wishes';
import type { ServerCalls } from './server-calls';

/** Up to this version, the server sorts the list in a way that the device can't reproduce. */
const LAST_WITH_OWN_ORDER = '10';

/** Reads the records that the user viewed last, on this device or another. */
export class RecentsReader {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #answers: ListAnswers;

  constructor(storage: OfflineStorage, server: ServerCalls, answers: ListAnswers) {
    this.#storage = storage;
    this.#server = server;
    this.#answers = answers;
  }

  readCollection(
    request: DeviceRequest,
    parameters: QueryParams = {},
    options: RequestOptions = {},
  ): Promise<void> {
    const { wishes, query } = takeWishes(parameters);
    // Without a module_list, all modules of the metadata are wanted.
    const wanted = query.module_list ? toNames(query.module_list) : Object.keys(app.metadata.getModules());
    const modules = wanted.filter((name) => this.#storage.records.isKept(name));
    const { version } = app.metadata.getServerInfo();
    // Without a connection this is false for every version, so the device still answers, in its
    // own order. The value is fixed once per request and applies to reading, storing and reading
    // again alike.
    const isServerAlone = isOnline() && versionCompare(version, LAST_WITH_OWN_ORDER, '<=');
    // The offset of -1 says that no further page follows, as the limit already cuts the list.
    // Teams is left out only here; the server is still asked for it if it is stored.
    const readStored = async () => ({
      records: await this.#storage.records.readRecents(
        modules.filter((module) => module !== 'Teams'),
        app.config.fetchLimit.recents,
      ),
      next_offset: -1,
    });
    return this.#answers.answer(request, {
      wishes,
      options,
      readStored: isServerAlone ? undefined : readStored,
      server: {
        ask: (signal) =>
          this.#server.ask(
            (server, callbacks) =>
              server.records(
                'read',
                'Recents',
                {},
                { ...query, module_list: modules.join(',') },
                callbacks,
                options,
              ),
            signal,
          ),
        // If the server answers alone, nothing is stored and the result is false, which means no
        // change.
        store: async (page, askedAt) => !isServerAlone && this.#store(page, askedAt),
        readAgain: isServerAlone ? undefined : readStored,
        describeChange: () => ({ module: 'Recents' }),
      },
    });
  }

  /** The record may have been viewed since, here or on another device. */
  async #store({ records = [] }: ServerPage, askedAt: number): Promise<boolean> {
    // The page mixes records of several modules, so each one's module is taken from its own
    // _module below.
    const isChanged = await this.#storage.copies.saveRecords({ module: '', records, askedAt });
    const known = await this.#storage.records.readLastViewed(records.map(({ id }) => String(id)));
    // Only views newer than the stored ones remain. If the device has 10:00 for a record, a view
    // at 09:00 or 10:00 is dropped and one at 10:05 is kept. A record without a stored view
    // accepts any time. Dropping equal times matters, because otherwise the same page would count
    // as a change each time.
    const views = records
      .filter(({ _last_viewed_date }) => _last_viewed_date)
      .map(({ id, _module, _last_viewed_date }) => ({
        id: String(id),
        module: String(_module),
        time: getTimestamp(String(_last_viewed_date)),
      }))
      .filter(({ id, time }) => time > (known.get(id) ?? ''));
    if (views.length) await this.#storage.records.updateLastViewed(views);
    return isChanged || views.length > 0;
  }
}
