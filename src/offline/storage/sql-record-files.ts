import { omit } from 'lodash-es';
import { logError } from '../../app/logger';
import { getFileExtension, isImage } from '../../app/utils/files';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { generateUUID, getTimestamp } from '../../framework/utils';
import type { FileWithContent } from '../../plugins/local-file-store';
import type { SqlStatement } from '../../plugins/platform-calls';
import {
  deleteFileEntries,
  type FileRow,
  readFileByField,
  readFileByFsName,
  saveFile,
  TEMPORARY_ID,
  toFileRow,
} from '../sql/file-statements';
import { type LogRow, SyncActions } from '../sql/log-row';
import { deleteTransactions } from '../sql/log-statements';
import { LocalWrite, type WriteOptions } from './changes/local-write';
import { listFields, WaitingChanges } from './log/waiting-changes';
import { OfflineError } from './offline-error';
import type {
  FileInformation,
  FilePlace,
  FileQuery,
  NewFile,
  RecordFiles,
  WaitingFile,
} from './offline-storage';
import { readList } from './records/attachments';
import { toRecords } from './records/sql-stored-records';
import type { StorageSession } from './storage-session';

/** Where a file is stored. */
interface FileEntry {
  name: string;
  [detail: string]: unknown;
}

export class SqlRecordFiles implements RecordFiles {
  readonly #session: StorageSession;
  readonly #options: WriteOptions;

  constructor(session: StorageSession, options: WriteOptions = {}) {
    this.#session = session;
    this.#options = options;
  }

  read({ module, id, field, isContentRequired }: FileQuery): Promise<Record<string, unknown>> {
    return this.#session.run(async () => {
      const table = this.#session.table(module);
      const [rows = [], files = []] = await this.#session.read([
        ...table.select([id]),
        readFileByField(id, field),
      ]);
      const [record] = await toRecords(this.#session, module, rows, true);
      const answer: Record<string, unknown> = { record };
      const list = table.attachments?.field;
      if (list && record && (!field || field === list)) {
        const attachments = readList(record[list]);
        answer[list] = {
          records: await this.#describeAll(attachments, files.map(toFileRow), isContentRequired),
        };
      }
      for (const file of files.map(toFileRow)) {
        if (file.field !== list) answer[file.field] = await this.#describe(file, isContentRequired);
      }
      return answer;
    });
  }

  save(place: FilePlace, { binary, ...information }: NewFile): Promise<Record<string, unknown>> {
    return this.#session.run(async () => {
      const content = toBlob(binary, information);
      const details = { ...information, size: content.size };
      const held = await this.#findHeld(place);
      const entry = held ?? (await this.#write(content));
      try {
        return place.id === TEMPORARY_ID
          ? await this.#saveAhead(place, entry, details, content)
          : await this.#saveForRecord(place, entry, details);
      } catch (error) {
        // Nothing can find a file without a log row, so delete it.
        if (!held) await this.#session.files.deleteFile({ fileName: entry.name }).catch(() => {});
        throw error;
      }
    });
  }

  hold(place: FilePlace, { binary, ...information }: NewFile, options?: { isQuiet: boolean }): Promise<void> {
    return this.#session.run(async () => {
      const content = toBlob(binary, information);
      const entry = await this.#write(content);
      const { size } = content;
      const write = new LocalWrite(this.#session, this.#options);
      const txId = write.holdFile(place, { name: information.name ?? entry.name, size }, entry.name);
      write.add(saveFile(toRow(place, entry, { ...information, size })));
      this.#session.held.set(keyOf(place), txId);
      await write.carryOut();
    }, options);
  }

  /** The file that a form has stored before its new record. It is there already, even if no further one fits in. */
  async #findHeld(place: FilePlace): Promise<FileEntry | undefined> {
    if (!this.#session.held.has(keyOf(place))) return undefined;
    const [rows = []] = await this.#session.read([readFileByField(place.id, place.field)]);
    const row = rows.map(toFileRow).at(-1);
    return row && { ...row.fsEntry, name: row.file_name };
  }

  async #write(content: Blob): Promise<FileEntry> {
    try {
      return { ...(await this.#session.files.saveFile({ content })) };
    } catch (error) {
      logError('Failed to store a file. ', error);
      throw OfflineError.FileNotStoredError;
    }
  }

  release(place: FilePlace): Promise<void> {
    return this.#session.run(async () => {
      const txId = this.#session.held.get(keyOf(place)) ?? (await this.#findInterrupted(place));
      this.#session.held.delete(keyOf(place));
      if (!txId || !(await this.#session.log.find(txId))) return;
      await this.#session.write([...deleteTransactions([txId]), deleteFileEntries(place.id, place.field)]);
      await this.#session.clearFiles();
      app.events.trigger('offline:tx:delete', { txOptions: { txId } });
    });
  }

  /** A file held by an earlier session: only such a file can wait for a record that the device doesn't have. */
  async #findInterrupted({ module, id, field }: FilePlace): Promise<string | undefined> {
    const [records = []] = await this.#session.read(this.#session.table(module).select([id]));
    if (records.length) return undefined;
    const { rows } = await WaitingChanges.of(this.#session, [id]);
    const isHeld = (row: LogRow) =>
      row._tx_action === SyncActions.UPDATE && listFields(row._tx_updated_fields).includes(field);
    return rows.find(isHeld)?._tx_uid;
  }

  delete({ module, id, field }: FilePlace): Promise<Record<string, unknown>> {
    return this.#session.run(async () => {
      await this.#changeField({ module, id, field }, '', [deleteFileEntries(id, field)]);
      return { record: { id }, [field]: {} };
    });
  }

  find(fileName: string): Promise<WaitingFile | undefined> {
    const find = async () => {
      const [[row] = []] = await this.#session.read([readFileByFsName(fileName)]);
      if (!row) return undefined;
      const extraData: FileInformation = toFileRow(row).extraData;
      const fsEntry = await this.#readWhole(fileName, Number(extraData.size));
      return fsEntry && { extraData, fsEntry };
    };
    return this.#session.run(find, { isQuiet: true });
  }

  /** Reads a file that had the given size. Undefined if the file or all of its content is gone. */
  async #readWhole(fileName: string, size: number): Promise<FileWithContent | undefined> {
    const { files } = this.#session;
    const file = await files
      .getFile({ fileName })
      .catch((error: unknown) => logError(`Failed to read the file ${fileName}. `, error));
    const length = file && new Blob([file.binary]).size;
    const isThere = file ? length !== 0 || size === 0 : await files.hasFile({ fileName }).catch(() => true);
    if (!isThere) return undefined;
    if (!file || length !== size) throw OfflineError.FileUnreadableError;
    return file;
  }

  /** Stores a file for a record that isn't created yet. The record will list the file. */
  async #saveAhead(
    place: FilePlace,
    entry: FileEntry,
    information: FileInformation,
    binary: Blob,
  ): Promise<Record<string, unknown>> {
    const row = toRow(place, entry, information);
    await this.#session.write([saveFile(row)]);
    const { name = entry.name, type = binary.type } = information;
    const record = {
      id: row.id,
      name,
      filename: name,
      file_ext: getFileExtension(name),
      file_mime_type: type,
      file_size: binary.size,
      fsEntry: entry,
      module: place.module,
    };
    return { record, [place.field]: { guid: entry.name } };
  }

  async #saveForRecord(
    place: FilePlace,
    entry: FileEntry,
    information: FileInformation,
  ): Promise<Record<string, unknown>> {
    const { id, field } = place;
    const statements = [deleteFileEntries(id, field), saveFile(toRow(place, entry, information))];
    const file = { name: entry.name, size: information.size };
    const record = await this.#changeField(place, information.name ?? entry.name, statements, file);
    return { record, [field]: { ...information, fsEntry: entry } };
  }

  /** Writes the name of the field's file, and deletes files that no row names anymore. */
  async #changeField(
    { module, id, field }: FilePlace,
    value: string,
    statements: SqlStatement[],
    stored: { name?: string; size?: number } = {},
  ): Promise<Attributes> {
    const table = this.#session.table(module);
    const write = new LocalWrite(this.#session, this.#options);
    const file = { field, ...stored };
    await write.change(table, { action: SyncActions.UPDATE, values: { id, [field]: value }, file });
    write.add(...statements);
    const [rows] = await write.carryOut(table.select([id]));
    const [record] = await toRecords(this.#session, module, rows, true);
    await this.#session.clearFiles();
    return record ?? { id };
  }

  /** The files of a list. Those that wait on the device include their location. */
  #describeAll(attachments: Attributes[], files: FileRow[], isContentRequired?: boolean): Promise<unknown[]> {
    return Promise.all(
      attachments.map(async (attachment) => {
        const file = files.find(({ id }) => id === attachment.id);
        if (!file) return attachment;
        const information = await this.#describe(file, isContentRequired);
        return { ...attachment, ...information, id: attachment.id, isImage: isImage(information) };
      }),
    );
  }

  /** A file that can't be read is still listed, so that the others can be shown. */
  async #describe(file: FileRow, isContentRequired = false): Promise<Record<string, unknown>> {
    const content =
      isContentRequired && (await this.#session.files.getFile({ fileName: file.file_name }).catch(logError));
    return { ...file.extraData, uri: file.fsEntry.url, fsEntry: { ...file.fsEntry, ...content } };
  }
}

function toBlob(binary: BlobPart, { type }: FileInformation): Blob {
  return binary instanceof Blob ? binary : new Blob([binary], { type });
}

const keyOf = ({ id, field }: FilePlace) => `${id} ${field}`;

function toRow(place: FilePlace, entry: FileEntry, information: FileInformation): FileRow {
  return {
    id: generateUUID(),
    module: place.module,
    record_id: place.id,
    field: place.field,
    file_name: entry.name,
    extraData: omit(information, 'binary'),
    fsEntry: { ...entry },
    date_modified: getTimestamp(),
  };
}
