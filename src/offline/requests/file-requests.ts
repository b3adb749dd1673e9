import { isEmpty, omit } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type {
  FilePath,
  FileRequestOptions,
  FileUpload,
  RequestMethod,
} from '../../framework/api/record-requests';
import { membersOf } from '../../framework/utils/members';
import type { OfflineStorage } from '../storage/offline-storage';
import type { DeviceRequest } from './device-request';
import type { ServerCalls } from './server-calls';
import type { Write } from './write-queue';

/** The record isn't created yet and will list the file. */
const TEMPORARY = 'temp';

/** Reads and stores the files of records: on the server, or on the device until they can be sent. */
export class FileRequests {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;

  constructor(storage: OfflineStorage, server: ServerCalls) {
    this.#storage = storage;
    this.#server = server;
  }

  /** Reads files from the server, and adds those that wait on the device. Without a connection, only the device answers. */
  async read(request: DeviceRequest, path: FilePath, options: FileRequestOptions): Promise<unknown> {
    const { module, id, field } = path;
    const isContentRequired = Boolean(options.isContentRequired);
    const readHere = () => this.#storage.files.read({ module, id, field, isContentRequired });
    if (!isOnline()) return readHere();
    const readThere = () =>
      this.#server.ask(
        (server, callbacks) => server.file('read', path, undefined, callbacks, options),
        request.signal,
      );
    if (!(await this.#storage.log.findUnsent([id])).has(id)) return readThere();
    const changes = await this.#storage.log.findFiles({ module, id });
    const there = await readThere().catch((error) => {
      // The server can lack a new record. Without an answer, the user can open the files that wait.
      const isAlone = error instanceof HttpError && error.isGone;
      if (isAlone || !isEmpty(changes)) return {};
      throw error;
    });
    return { ...omit(membersOf(there), Object.keys(changes)), ...(await readHere()) };
  }

  /** Stores or deletes a file. */
  prepareWrite(
    method: RequestMethod,
    path: FilePath,
    upload: FileUpload | undefined,
    options: FileRequestOptions,
  ): Write {
    const { module, id, field = '' } = path;
    return {
      subject: id,
      isUpload: upload !== undefined,
      send: (server, callbacks) => server.file(method, path, upload, callbacks, options),
      keep: async (answer) => {
        if (id === TEMPORARY) return;
        const record = membersOf(answer.record);
        const value = record[field] ?? membersOf(answer[field]).name ?? '';
        await Promise.all([
          this.#storage.files.release({ module, id, field }),
          this.#storage.copies.saveRecords({
            module,
            records: [{ ...record, id, [field]: value }],
            isChange: true,
          }),
        ]);
      },
      writeHere: async ({ files }) => {
        const place = { module, id, field };
        return method === 'delete' || !upload ? files.delete(place) : files.save(place, upload.fileData);
      },
    };
  }
}
