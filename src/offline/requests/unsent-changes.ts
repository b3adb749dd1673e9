/*
 * Answers a collection request with one page of the transactions in the device's log. The page is
 * read in a callback that the shared list answers receive together with a wish to skip the server.
 */
import type { QueryParams, RequestOptions } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { OfflineStorage } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import type { ListAnswers } from './list-answers';

/** Lists the records with unsent changes. The server has no such list. */
export class UnsentChanges {
  readonly #storage: OfflineStorage;
  readonly #answers: ListAnswers;

  constructor(storage: OfflineStorage, answers: ListAnswers) {
    this.#storage = storage;
    this.#answers = answers;
  }

  readCollection(
    request: DeviceRequest,
    parameters: QueryParams = {},
    options: RequestOptions = {},
  ): Promise<void> {
    const offset = Number(parameters.offset ?? 0);
    const limit = Number(parameters.max_num ?? app.config.maxQueryResult);
    const readStored = async () => {
      const entries = await this.#storage.log.readTransactions({ offset, limit });
      const { totalTransactions } = await this.#storage.log.countTransactions();
      const end = offset + entries.length;
      // Each entry is listed under its transaction's id. With offset 20, 20 entries and 45 in
      // total, the next page starts at 40. With 40 in total it is -1.
      return {
        records: entries.map((entry) => ({ ...entry, id: entry._tx_uid })),
        next_offset: end < totalTransactions ? end : -1,
      };
    };
    return this.#answers.answer(request, { wishes: { skipServerSync: true }, options, readStored });
  }
}
