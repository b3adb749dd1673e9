import { difference, filter, intersection, map, omit, union } from 'lodash-es';
import { showFileUploadAlertLater } from '../../app/errors/file-upload-alert';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { isFileType } from '../../framework/metadata/field-types';
import { isSameFile } from '../../framework/records/documents/file-version';
import { getMultiAttachmentFields } from '../../framework/records/documents/multi-attachments';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { isConnectivityError } from '../requests/failures';
import type { ServerCalls } from '../requests/server-calls';
import { CONFLICT, type LogRow, type RecordRow } from '../sql/log-row';
import { getNewFile } from '../storage/log/changed-files';
import { fileEntryOf, listStoredFiles } from '../storage/log/waiting-changes';
import type { FilePlace, OfflineStorage, WaitingFile } from '../storage/offline-storage';
import type { RefusedFields } from '../storage/push-outcome';
import { readList } from '../storage/records/attachments';
import { judgeError } from './judge-answer';

const MOST_FILES = 1000;

/** The file itself is too large, of a wrong type, or invalid. Some servers say so with the status of a success. */
const FILE_FAULTS = [200, 400, 413, 415, 422];
const UPLOAD = { deleteIfFails: false, htmlJsonFormat: false, iframe: false };

/** The rest of a change to send after its files were uploaded. */
export interface Rest {
  values: Attributes;
  /** The server's version of the record after the last upload. */
  record?: Attributes;
  /** Files that keep waiting, because the server doesn't take them. */
  refused?: RefusedFields;
}

/** Uploads the files of waiting changes. */
export class UploadFiles {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  /** Uploads that got no answer, by their errors. */
  readonly #silences = new WeakSet<object>();

  constructor(storage: OfflineStorage, server: ServerCalls) {
    this.#storage = storage;
    this.#server = server;
  }

  /** Whether the error says that an upload got no answer. */
  isSilence(error: unknown): boolean {
    return error instanceof HttpError && this.#silences.has(error);
  }

  /** Never send a file's name as a value: the server would list a file that it doesn't have. */
  async send(row: RecordRow, values: Attributes): Promise<Rest> {
    const { _tx_bean_module: module } = row;
    await this.#checkFiles(row);
    const fields = Object.keys(values).filter((name) =>
      isFileType(app.metadata.getField({ module, name })?.type),
    );
    let record: Attributes | undefined;
    for (const field of fields) record = (await this.#sendField(row, field, values[field])) ?? record;
    return { ...(await this.#sendAttachments(row, omit(values, fields))), record };
  }

  /**
   * Fails if one of several files can't be read. If this only showed after some uploads, each attempt would repeat them. The
   * files are read again to be sent, because a phone may not have the memory for all of them.
   */
  async #checkFiles(row: RecordRow): Promise<void> {
    const names = listStoredFiles(row);
    if (names.length < 2) return;
    for (const name of names) await this.#storage.files.find(name);
  }

  /**
   * Compares the server's files of a record with the waiting ones, because answers may have been lost. `own` names the fields
   * in which the server has a file of the user, and `uploaded` those in which it is the last one.
   */
  async compare({
    _tx_bean_module: module,
    _tx_bean_id: id,
  }: LogRow): Promise<Record<'own' | 'uploaded', string[]>> {
    const changes = Object.entries(await this.#storage.log.findFiles({ module, id }));
    const there = changes.length ? await this.#listFiles(module, id) : undefined;
    if (!there) return { own: [], uploaded: [] };
    const found = changes.map(([field, change]) => {
      const { name, 'content-length': size } = membersOf(there[field]);
      const theirs = { name: String(name ?? ''), size: Number(size) };
      const files = [getNewFile(change), ...(change.formerFiles ?? [])];
      const [last, ...former] = files.map((own) => isSameFile(own, theirs));
      return { field, isOwn: last || former.includes(true), isUploaded: last };
    });
    return { own: map(filter(found, 'isOwn'), 'field'), uploaded: map(filter(found, 'isUploaded'), 'field') };
  }

  /** Whether the server has the files of a change that was sent without getting an answer. */
  async haveArrived(row: RecordRow, names: string[]): Promise<boolean> {
    if (intersection(names, (await this.compare(row)).uploaded).length) return true;
    const [list] = getMultiAttachmentFields(row._tx_bean_module);
    if (!list?.link || !names.includes(list.name)) return false;
    const { before, after } = row._tx_updated_fields?.[list.name] ?? {};
    const [former, present] = [before, after].map((files) => readList(files).map(getGuid)) as [
      string[],
      string[],
    ];
    const known = await this.#listKnown(row, list.link);
    const [added, removed] = [difference(present, former), difference(former, present)];
    return added.length ? intersection(added, known).length > 0 : !intersection(removed, known).length;
  }

  async #listFiles(module: string, id: string): Promise<Attributes | undefined> {
    try {
      const answer = await this.#server.ask((server, callbacks) =>
        server.file('read', { module, id }, undefined, callbacks, { passOAuthToken: false }),
      );
      return membersOf(answer);
    } catch (error) {
      if (isConnectivityError(error)) throw error;
      return undefined;
    }
  }

  async #sendField(row: RecordRow, field: string, value: unknown): Promise<Attributes | undefined> {
    const { _tx_bean_id: id, _tx_bean_module: module } = row;
    const path = { module, id, field };
    const fileName = String(row._tx_updated_fields?.[fileEntryOf(field)]?.after ?? '');
    const file = fileName ? await this.#storage.files.find(fileName) : undefined;
    try {
      if (fileName && !file) {
        // A phone that was restored from a backup can have an old change without its file.
        if ((await this.compare(row)).uploaded.includes(field)) return undefined;
        throw new LostFile();
      }
      if (file) return await this.#upload(path, file);
      if (value) return undefined;
      const answer = await this.#server.ask((server, callbacks) =>
        server.file('delete', path, undefined, callbacks, { htmlJsonFormat: false }),
      );
      return membersOf(membersOf(answer).record);
    } catch (error) {
      if (!isAboutFile(error)) throw error;
      // Remove the file here too, so that the user can choose another one.
      await this.#storage.log.rollbackTransaction(row._tx_uid);
      showFileUploadAlertLater({ module, id, field, fileName: String(value ?? ''), error });
      return undefined;
    }
  }

  /** Uploads new files first, and returns the change of the link that adds them to the record. */
  async #sendAttachments(row: RecordRow, values: Attributes): Promise<Rest> {
    const [list] = getMultiAttachmentFields(row._tx_bean_module);
    if (!list || !(list.name in values)) return { values };
    const { before, after, formerIds = [] } = row._tx_updated_fields?.[list.name] ?? {};
    const former = readList(before).map(getGuid);
    const present = readList(after);
    const chosen = present.filter((file) => !former.includes(getGuid(file)));
    // An earlier attempt may have added the files: one of this change, or the form's own request.
    const isRepeated =
      row._tx_sent !== null ||
      row._tx_error === CONFLICT ||
      formerIds.length > 0 ||
      chosen.some(({ fsEntry }) => !fsEntry);
    const known = isRepeated && list.link ? await this.#listKnown(row, list.link) : [];
    const added = chosen.filter((file) => !known.includes(getGuid(file)));
    const removed = readList(before).filter((file) => !present.map(getGuid).includes(getGuid(file)));
    const removedIds = union(
      removed.map(({ id }) => String(id)),
      intersection(formerIds, known),
    );
    const { create, missing, refused } = await this.#sendAllAhead(row, list.name, added);
    // A phone that was restored from a backup can have an old change without its files.
    const arrived = missing.length && list.link ? await this.#listKnown(row, list.link) : [];
    const lost = missing.filter((file) => !arrived.includes(getGuid(file)));
    for (const file of lost) tellOfFailure(row, list.name, file, new LostFile());
    const rest = omit(values, list.name);
    if (!create.length && !removedIds.length) {
      // If every file is gone, the device no longer lists them either.
      if (lost.length && !refused) await this.#storage.log.rollbackTransaction(row._tx_uid);
      return { values: rest, refused };
    }
    const change = { create, delete: removedIds, add: [] };
    return { values: { ...rest, [list.link || list.name]: change }, refused };
  }

  /** Returns the files to add to the list, those that are gone from the device, and those that the server doesn't take. */
  async #sendAllAhead(
    row: RecordRow,
    field: string,
    files: Attributes[],
  ): Promise<{ create: Attributes[]; missing: Attributes[]; refused?: RefusedFields }> {
    const create: Attributes[] = [];
    const missing: Attributes[] = [];
    let refused: RefusedFields | undefined;
    for (const file of files) {
      const { name } = membersOf(file.fsEntry);
      try {
        const sent = name ? await this.#sendAhead(file, String(name)) : file;
        if (sent) create.push(sent);
        else missing.push(file);
      } catch (error) {
        if (!(error instanceof HttpError) || !isAboutFile(error)) throw error;
        tellOfFailure(row, field, file, error);
        refused = addRefused(refused, field, file, error);
      }
    }
    return { create, missing, refused };
  }

  /** Uploads a file before the record that names it. Returns undefined if the file is gone. */
  async #sendAhead({ fsEntry, ...file }: Attributes, fileName: string): Promise<Attributes | undefined> {
    const waiting = await this.#storage.files.find(fileName);
    if (!waiting) return undefined;
    const path = { module: String(file.module ?? 'Notes'), id: 'temp', field: 'filename' };
    const { id: filename_guid, ...record } = await this.#upload(path, waiting);
    // Keep the file's id, so that the server recognizes it when the change is sent again.
    return { ...record, id: getGuid(file), filename_guid, name: record.name || record.filename };
  }

  /** Returns the record from the server's answer. */
  async #upload(path: FilePlace, { extraData, fsEntry }: WaitingFile): Promise<Attributes> {
    const upload = { fieldName: path.field, fileData: { ...extraData, binary: fsEntry.binary } };
    try {
      const answer = await this.#server.ask((server, callbacks) =>
        server.file('create', path, upload, callbacks, UPLOAD),
      );
      return membersOf(membersOf(answer).record);
    } catch (error) {
      const isSilence = error instanceof HttpError && isConnectivityError(error) && !error.isServerClosed;
      if (isSilence) this.#silences.add(error);
      throw error;
    }
  }

  /** The files that the server already has for the record: the answer to an earlier attempt may have been lost. */
  async #listKnown({ _tx_bean_module: module, _tx_bean_id: id }: RecordRow, link: string): Promise<string[]> {
    const answer = await this.#server.ask((server, callbacks) =>
      server.relationships('read', module, { id, link }, { fields: 'id', max_num: MOST_FILES }, callbacks),
    );
    return readList(answer).map((file) => String(file.id));
  }
}

/** The only copy of a file is no longer on the device. */
class LostFile extends Error {
  override readonly message = app.lang.get('ERR_OFFLINE_FILE_GONE');
}

function tellOfFailure(
  { _tx_bean_module: module, _tx_bean_id: id }: RecordRow,
  field: string,
  file: Attributes,
  error: unknown,
): void {
  showFileUploadAlertLater({ module, id, field, fileName: String(file.name), error });
}

function addRefused(
  others: RefusedFields | undefined,
  field: string,
  file: Attributes,
  { status, message, code }: HttpError,
): RefusedFields {
  return { fields: [field], files: [...(others?.files ?? []), getGuid(file)], status, message, code };
}

/** Whether the file is gone, or is one that the server never takes. After any other failure, keep it: it may be the only copy. */
function isAboutFile(error: unknown): boolean {
  if (error instanceof LostFile) return true;
  const outcome = judgeError(error);
  return outcome.kind === 'failed' && FILE_FAULTS.includes(outcome.status);
}

function getGuid(file: Attributes): string {
  return String(file.filename_guid ?? file.id);
}
