import { omit } from 'lodash-es';
import { isImage } from '../../app/utils/files';
import { prepareAttachment } from '../../app/utils/prepare-attachment';
import { awaitAnswer } from '../../framework/api/await-answer';
import { HttpError } from '../../framework/api/http-error';
import type { FileUpload } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { UploadOptions } from '../../framework/records/documents/record-files';
import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import type { EditView } from '../edit/edit-view';
import { getFileId, setFileId } from '../edit/file-ids';
import { SaveProgress } from '../edit/save-progress';

/** Every attachment is a note, with its file in this field. */
const FILE_FIELD = 'filename';

/** The parts of the form that the attachments use. */
type AttachmentsForm = Pick<
  EditView,
  '_modelBackup' | 'isCreate' | 'showFileUploadProgress' | 'syncAlert' | '_enqueueFileHandler'
> & {
  /** The form's options for each upload. */
  uploadOptions?: UploadOptions;
};

/**
 * The files that are attached to the record of a form. If the server has them as a collection, it keeps each new file
 * until the record refers to it. Older servers have a list: there each new file first gets a note of its own.
 *
 * Finished uploads are kept, so saving again continues with the next file.
 */
export class AttachmentFiles {
  readonly #form: AttachmentsForm;
  readonly #record: TarvoBean;
  readonly #progress: SaveProgress;
  /** New notes by file, for files that may still be missing on the server. */
  readonly #notes = new Map<File, TarvoBean>();
  /** Notes that this form has created, but that the device hasn't linked yet. */
  readonly #unlinked = new Set<TarvoBean>();
  #sentCount = 0;

  constructor(form: AttachmentsForm, record: TarvoBean) {
    this.#form = form;
    this.#record = record;
    this.#progress = new SaveProgress(form);
  }

  /** Resets the counters of the progress display. */
  startSave(): void {
    this.#sentCount = 0;
  }

  /** The number of files in this save, including the ones already sent. */
  countFiles(names: string[]): number {
    return this.#sentCount + names.flatMap((name) => this.#getNewFiles(name)).length;
  }

  #getNewFiles(name: string): File[] {
    const value: unknown = this.#record.get(name);
    const entries: unknown[] =
      value instanceof MixedBeanCollection ? value.map((record) => record.get('blob')) : [value ?? []].flat();
    return entries.filter((entry) => entry instanceof File);
  }

  async save(name: string): Promise<void> {
    const value: unknown = this.#record.get(name);
    if (value instanceof MixedBeanCollection) {
      await this.#sendAhead(value);
      return;
    }
    await this.#deleteRemoved(name);
    for (const file of this.#getNewFiles(name)) await this.#attach(name, file);
  }

  // A collection

  async #sendAhead(attachments: MixedBeanCollection): Promise<void> {
    for (const attachment of attachments.models) {
      const file: unknown = attachment.get('blob');
      if (!(file instanceof File)) continue;
      const note = app.data.createBean('Notes');
      const answer = await this.#upload(note, file, { temp: true });
      const { id: filename_guid, ...values } = membersOf(answer.record);
      attachment.set({ ...values, filename_guid }, { silent: true });
      // The attachment gets the id of its file. If the answer to the save is lost, the form recognizes it by that.
      if (filename_guid) attachment.newId = String(filename_guid);
      // Until now these attributes represented the file.
      for (const member of ['blob', 'bean']) attachment.unset(member, { silent: true });
    }
  }

  // A list

  async #deleteRemoved(name: string): Promise<void> {
    const before = this.#form._modelBackup;
    if (before?.[FILE_FIELD] && !this.#record.get(FILE_FIELD)) {
      this.#form._enqueueFileHandler('delete', { name: FILE_FIELD });
    }
    const [former, present] = [before?.[name], this.#record.get(name)].map(readEntries);
    const removed = (former ?? []).filter(({ id }) => !present?.some((entry) => entry.id === id));
    for (const { id } of removed) await this.#delete(String(id));
    // The user has discarded a file that couldn't be stored.
    const files = this.#getNewFiles(name);
    for (const [file, note] of this.#notes) {
      if (files.includes(file)) continue;
      await this.#progress.delete(note);
      this.#notes.delete(file);
    }
  }

  async #delete(id: string): Promise<void> {
    await this.#progress.once(id, () => this.#progress.delete(app.data.createBean('Notes', { id })));
  }

  async #attach(name: string, file: File): Promise<void> {
    const note = this.#notes.get(file) ?? this.#createNote(file);
    this.#notes.set(file, note);
    await this.#progress.save(note);
    const deleteIfFails = this.#form.isCreate && !app.offlineEnabled;
    const stored = await this.#upload(note, file, { deleteIfFails }).catch((error: unknown) => {
      // The server has rejected the file and deleted the note with it.
      if (deleteIfFails && error instanceof HttpError && error.isFromCrm) {
        this.#notes.delete(file);
        setFileId(file, generateUUID());
      }
      throw error;
    });
    this.#notes.delete(file);
    this.#unlinked.add(note);
    const entry = {
      id: note.id,
      filename: membersOf(stored[FILE_FIELD]).name,
      isImage: isImage(file),
      name: note.get('name'),
    };
    const entries: unknown = this.#record.get(name);
    const others = Array.isArray(entries) ? entries : [];
    this.#record.set(
      name,
      others.map((each) => (each === file ? entry : each)),
    );
  }

  /** If the form or the app is closed before the record is saved, the next save doesn't create a second note. */
  #createNote(file: File): TarvoBean {
    const { team_name } = this.#record.attributes;
    const note = app.data.createBean('Notes', { name: file.name, file_mime_type: file.type, team_name });
    return Object.assign(note, { newId: getFileId(file) });
  }

  /** Tells the device which record the new notes belong to: with data from the server, or as a waiting change. */
  async linkNotes(isOnline: boolean): Promise<void> {
    for (const note of this.#unlinked) {
      const linked = app.data.createRelatedBean(this.#record, note.id ?? null, 'attachments');
      if (isOnline) {
        await linked.fetchAsync({ fields: ['note_parent_id'], params: { skipOfflineRead: true } });
      } else {
        await linked.saveAsync(null, { relate: true });
      }
      this.#unlinked.delete(note);
    }
  }

  // Shared

  async #upload(note: TarvoBean, file: File, options: UploadOptions): Promise<Attributes> {
    this.#form.showFileUploadProgress();
    const upload: FileUpload = { fieldName: FILE_FIELD, fileData: await prepareAttachment(file) };
    const settings = { htmlJsonFormat: false, ...this.#form.uploadOptions, ...options };
    const answer = await awaitAnswer((callbacks) => note.uploadFile(FILE_FIELD, upload, callbacks, settings));
    this.#sentCount += 1;
    return omit(membersOf(answer), 'xhr');
  }
}

function readEntries(value: unknown): Attributes[] {
  return Array.isArray(value) ? value.filter((entry) => !(entry instanceof File)) : [];
}
