import { showFileUploadAlert } from '../../app/errors/file-upload-alert';
import { forgetUploads, noteUpload } from '../../app/errors/interrupted-uploads';
import { isOnline } from '../../app/utils/connection';
import { awaitAnswer } from '../../framework/api/await-answer';
import { HttpError } from '../../framework/api/http-error';
import type { FileUpload } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { OfflineError } from '../../offline/storage/offline-error';
import type { RecordFiles } from '../../offline/storage/offline-storage';
import { forgetUnsent } from '../detail/card-files';
import type { FileFieldState } from '../record/record-view';
import type { EditView } from './edit-view';
import type { FileOperation, UnsavedForm } from './unsaved-form';

const OVERLAY = 'preparing_image';
const PREPARING = 'upload_mask';
const FAILED = 'file_upload_error';

/** What the files need from their form. */
type FilesForm = Pick<
  EditView,
  '_enqueueFileHandler' | 'getField' | 'render' | 'showFileUploadProgress' | 'once'
>;

/** The files on the device, if it keeps records of this module. */
function getDeviceFiles(module: string): RecordFiles | undefined {
  const { storage } = app.offline ?? {};
  return storage?.records.isKept(module) ? storage.files : undefined;
}

/** A form or its draft has these files of a new record. The device no longer uploads them, nor tells the user about them. */
export async function releaseFiles(module: string, id: string, fields: Iterable<string>): Promise<void> {
  forgetUploads(id);
  for (const field of fields)
    await getDeviceFiles(module)
      ?.release({ module, id, field })
      .catch(() => {});
}

/** Handles the files that the user chooses or removes on an edit screen, and stores them with the record. */
export class FormFiles {
  readonly #form: FilesForm;
  readonly #unsaved: UnsavedForm;
  readonly #record: TarvoBean;
  #failures: { field: string; fileName: string; error: unknown }[] = [];
  /** The device has no space for a file of a new record, which therefore can't wait there for a connection. */
  isDeviceFull = false;
  /** The device uploads the files as soon as the server has the new record, even if the app was closed meanwhile. */
  isHeld = false;

  constructor(form: FilesForm, unsaved: UnsavedForm) {
    this.#form = form;
    this.#unsaved = unsaved;
    this.#record = unsaved.record;
    form.once('view:dispose', () => this.#endPreparing());
    this.#record.addValidationTask('file_rights', (fields, errors, next) =>
      next(null, fields, { ...errors, ...this.#findForbidden() }),
    );
  }

  /** A file is added to its record after that was created. Some users may create records, but not change them. */
  #findForbidden(): ValidationErrors {
    const { module } = this.#record;
    const chosen = this.#record.isNew() ? [...this.#unsaved.files] : [];
    const forbidden = chosen.filter(
      ([field, { file }]) => file && !app.acl.hasAccess('edit', module, { field }),
    );
    const refused = app.lang.get('ERR_FILE_FORBIDDEN');
    return Object.fromEntries(forbidden.map(([field]) => [field, { refused }]));
  }

  /** Tracks a file from the user's choice until it is ready to upload. */
  take(field: ViewField, data: unknown, state: FileFieldState): void {
    if (state === 'preparing') {
      const label = field.type === 'image' ? 'LBL_MOBILE_PROCESSING_IMAGE' : 'LBL_MOBILE_PROCESSING_FILE';
      app.overlayManager.show(OVERLAY);
      app.alert.dismiss(FAILED);
      app.alert.show(PREPARING, {
        level: 'info',
        messages: app.lang.get(label),
        autoClose: false,
        closeable: false,
      });
      return;
    }
    this.#endPreparing();
    if (state === 'prepared') {
      // In this state, the field passes the chosen file.
      const file = data as FileUpload;
      this.#form._enqueueFileHandler('create', field, file);
      this.#name(field, file.fileData.name ?? '');
      return;
    }
    // Rendering returns the focus to its field, which closes all alerts.
    this.#form.render();
    const messages = [data].flat().map(String);
    app.alert.show(FAILED, { level: 'error', messages, autoClose: true, closeable: true });
  }

  /** Stop preparing a file when the user removes it or leaves the form. */
  #endPreparing(): void {
    app.overlayManager.hide(OVERLAY);
    app.alert.dismiss(PREPARING);
  }

  remove(field: ViewField): void {
    this.#endPreparing();
    this.#form._enqueueFileHandler('delete', field);
    this.#name(field, '');
  }

  /** The field already shows the file, so an earlier error may no longer apply. */
  #name({ name = '', fields = [] }: ViewField, fileName: string): void {
    const members = fields.map((member) => (typeof member === 'string' ? member : (member.name ?? '')));
    this.#record.set(Object.fromEntries([name, ...members].map((each) => [each, fileName])), {
      silent: true,
    });
    this.#record.isValidAsync([name], (isValid) => {
      if (isValid) this.#form.getField(name)?.removeValidationErrors();
    });
  }

  /** Uploads and deletes the files one by one, skipping those that the server already has. */
  async save(deleteIfFails: boolean): Promise<void> {
    this.#failures = [];
    for (const [field, operation] of this.#unsaved.files) {
      if (operation.isDone) continue;
      try {
        await this.#carryOut(field, operation, deleteIfFails);
        operation.isDone = true;
      } catch (error) {
        operation.isUnanswered = error instanceof HttpError && !error.isRefusal;
        // In offline mode, a file that the server refuses doesn't stop the save. If the server fails or the phone is full, the
        // form stays open, because it has the only copy.
        const isServerFault = error instanceof HttpError && error.status >= 500;
        if (!app.offlineEnabled || error instanceof OfflineError || isServerFault) throw error;
        this.#failures.push({ field, fileName: operation.file?.fileData.name ?? '', error });
      }
    }
  }

  /**
   * In offline mode, the device keeps the files of a new record until they are uploaded. If the app is closed after the
   * record was created, it uploads them when it starts again. Without offline mode, it then tells the user about them.
   *
   * Without a connection, this fails on a full phone, before there is a record without its file.
   */
  async hold(): Promise<void> {
    this.isDeviceFull = false;
    for (const [field, { file, isDone }] of this.#unsaved.files) {
      if (!file || isDone) continue;
      const place = { module: this.#record.module, id: this.#unsaved.newId, field };
      // With a connection, the file can do without a copy on the device.
      if (this.#device && isOnline())
        await this.#device.hold(place, file.fileData, { isQuiet: true }).catch(() => {
          this.isDeviceFull = true;
        });
      else if (this.#device) await this.#device.hold(place, file.fileData);
      else noteUpload({ ...place, fileName: file.fileData.name ?? '' });
    }
    this.isHeld = Boolean(this.#device) && !this.isDeviceFull;
  }

  /** Ends `hold`, also that of a form that closed when the session ended. This form has the files that weren't saved. */
  async release(): Promise<void> {
    this.isHeld = false;
    await releaseFiles(this.#record.module, this.#unsaved.newId, this.#unsaved.files.keys());
  }

  get #device(): RecordFiles | undefined {
    return getDeviceFiles(this.#record.module);
  }

  /** Reports the files that couldn't be stored although the record was saved. */
  tellOfFailures(): void {
    const { module } = this.#record;
    for (const failure of this.#failures) showFileUploadAlert({ module, ...failure });
    this.#failures = [];
  }

  async #carryOut(field: string, { kind, file }: FileOperation, deleteIfFails: boolean): Promise<void> {
    this.#form.showFileUploadProgress();
    this.#record.set(field, file?.fileData.name ?? '');
    const options = { htmlJsonFormat: false, deleteIfFails, isSilent: true, keepsVersion: true };
    const answer = await awaitAnswer((callbacks) =>
      kind === 'create' && file
        ? this.#record.uploadFile(field, file, callbacks, options)
        : this.#record.deleteFile(field, undefined, callbacks, { htmlJsonFormat: false, keepsVersion: true }),
    );
    forgetUnsent(this.#record, field);
    // Its listeners ask which field has changed last.
    this.#record.trigger('change:attachment_list');
    this.#meet(membersOf(membersOf(answer).record));
    this.#record.trigger('sync', this.#record, answer, { fileFieldName: field });
  }

  /**
   * The answer has the whole record, which somebody else may have changed since the save began. If the user has to
   * decide about that, the form stays at its version: the server then reports the conflict in the next request.
   */
  #meet(server: Attributes): void {
    if (server.id && !this.#unsaved.findConflicts(server).length) {
      this.#unsaved.adopt(server, this.#unsaved.getOwnValues());
    }
  }
}
