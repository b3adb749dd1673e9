import { FILE_REFUSALS } from '../../app/errors/error-alerts';
import {
  describeFailedUpload,
  type FailedUpload,
  showFileUploadAlert,
} from '../../app/errors/file-upload-alert';
import { explainFailure } from '../../app/errors/take-failure-text';
import { askEither } from '../../app/utils/ask-either';
import { isOnline } from '../../app/utils/connection';
import { buildRoute } from '../../app/utils/routes';
import type { HttpError } from '../../framework/api/http-error';
import type { FileUpload, RequestCallbacks } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isForUser } from '../../offline/requests/failures';
import { OfflineError } from '../../offline/storage/offline-error';
import type { KeptData } from '../drafts/kept-data';
import type { FileFieldState, RecordView } from '../record/record-view';

const OVERLAY = 'uploading_image';
const UPLOADING = 'upload_mask';

/** Stores the files that the user chooses on a record's card at once, and offers those again that could not be stored. */
export class CardFiles {
  /** The records whose files are being sent, or about which the user is being asked. They can be on several screens. */
  static readonly #busy = new Set<string>();
  readonly #view: RecordView;
  /** The card's record. Files still need it when the card has closed. */
  #record?: TarvoBean;

  constructor(view: RecordView) {
    this.#view = view;
  }

  /** Tracks a file from the user's choice until it is stored. Blocks the screen meanwhile. */
  take({ name = '' }: ViewField, data: unknown, state: FileFieldState): void {
    this.#record = this.#view.model;
    if (state === 'preparing') {
      beginUpload();
    } else if (state === 'prepared') {
      // In this state, the field passes the chosen file.
      this.#upload({ ...(data as FileUpload), fieldName: name });
    } else {
      endUpload();
      report('file_upload_error', 'error', [data].flat().map(String));
      this.#view.render();
    }
  }

  /**
   * The phone may have no other copy of a photo. So the app keeps it until the server has it or refuses it, or until the user
   * discards it.
   */
  #upload(file: FileUpload): void {
    const place = getPlace(this.#record);
    CardFiles.#busy.add(place);
    const keeping = keep(file, this.#record);
    const forget = async () => (await keeping)?.end();
    const callbacks: RequestCallbacks = {
      success: () => {
        CardFiles.#busy.delete(place);
        forget();
        endUpload();
        const label = isOnline() ? 'LBL_MOBILE_UPLOAD_SUCCESS' : 'LBL_FILE_STORED_LOCALLY';
        report('file_upload_success', 'success', app.lang.get(label));
      },
      error: async (error) => {
        endUpload();
        if (isRefused(error)) forget();
        const reason = explain(error);
        // The user may have gone on to another screen, and be writing there.
        if (reason) await app.interruptions.untilFree();
        const isToBeRepeated = reason && (await this.#ask(file, 'LBL_CANCEL_BUTTON_LABEL', reason));
        CardFiles.#busy.delete(place);
        if (isToBeRepeated) this.#repeat(file);
        // Reset the field to the record's current file.
        else if (!this.#view.disposed) this.#view.getField(file.fieldName)?.render();
      },
    };
    const options = { htmlJsonFormat: false, deleteIfFails: false };
    this.#record?.uploadFile(file.fieldName, file, callbacks, options);
  }

  #repeat(file: FileUpload): void {
    beginUpload();
    this.#upload(file);
  }

  /** Offers to send a file that was not saved before. */
  async offerUnsent(): Promise<void> {
    this.#record = this.#view.model;
    const place = getPlace(this.#record);
    if (!app.drafts?.has(app.user.get('id'), place)) return;
    await app.interruptions.untilFree();
    const unsent = await findUnsent(this.#record);
    const file = unsent?.get();
    // The user may have gone on to another screen. The offer returns with this one.
    if (!file || CardFiles.#busy.has(place) || !this.#view.el.isConnected) return;
    const content: unknown = file.fileData.binary;
    if (!(content instanceof ArrayBuffer || content instanceof Blob)) {
      // The phone was full.
      unsent?.end();
      const failure = this.#describe(file, app.lang.get('ERR_OFFLINE_FILE_GONE'));
      showFileUploadAlert({ ...failure, id: this.#record?.id });
      return;
    }
    CardFiles.#busy.add(place);
    const isWanted = await this.#ask(file, 'LBL_MOBILE_DISCARD');
    CardFiles.#busy.delete(place);
    if (isWanted) this.#repeat(file);
    else if (isWanted === false) unsent?.end();
  }

  /** Asks whether to send the file again. */
  #ask(file: FileUpload, otherAnswer: string, reason?: string): Promise<boolean | undefined> {
    return askEither(describeFailedUpload(this.#describe(file, reason)), {
      title: app.lang.get('ERR_GENERIC_TITLE'),
      buttonLabels: [app.lang.get(otherAnswer), app.lang.get('LBL_TRY_AGAIN')],
      safeButton: 2,
    });
  }

  #describe({ fieldName: field, fileData }: FileUpload, reason = ''): FailedUpload {
    const { module = '' } = this.#view;
    return { module, field, fileName: fileData.name ?? '', error: new Error(reason) };
  }
}

/** The user has saved another file in the record's form, or none. The one that was not saved before must not replace it. */
export async function forgetUnsent(record: TarvoBean, field: string): Promise<void> {
  if (!app.drafts?.has(app.user.get('id'), getPlace(record))) return;
  const unsent = await findUnsent(record);
  if (unsent?.get()?.fieldName === field) await unsent.end();
}

const getPlace = (record?: TarvoBean) => `file ${record?.module} ${record?.id}`;

async function findUnsent(record?: TarvoBean): Promise<KeptData<FileUpload> | undefined> {
  const forms = await app.areas.load('forms').catch(() => undefined);
  return forms && new forms.KeptData<FileUpload>(getPlace(record), record?.module ?? '');
}

async function keep(file: FileUpload, record?: TarvoBean): Promise<KeptData<FileUpload> | undefined> {
  const { module = '', id } = record ?? {};
  const unsent = await findUnsent(record);
  unsent?.keep(file, { address: `#${buildRoute({ module, id })}`, module, isNew: false });
  return unsent;
}

function isRefused(error: HttpError | OfflineError): boolean {
  const isLater: boolean = isForUser(error);
  if (isLater || error instanceof OfflineError) return false;
  return error.isRefusal || Boolean(FILE_REFUSALS[error.status]);
}

/** Returns why the user can send the file again. Empty if the server refuses it, or if a sync or a new sign-in has to come first. */
function explain(error: HttpError | OfflineError): string {
  if (error instanceof OfflineError) {
    if (error === OfflineError.OfflineDisabledError) return '';
    // The question says the same as the alert.
    app.alert.dismiss('offline_error');
    return error.localizedMessage();
  }
  if (!isRefused(error) && !isForUser(error)) return explainFailure(error);
  app.error.handleHttpError(error);
  return '';
}

function beginUpload(): void {
  app.overlayManager.show(OVERLAY);
  const messages = app.lang.get('LBL_MOBILE_UPLOAD_IN_PROGRESS');
  app.alert.show(UPLOADING, { level: 'info', messages, autoClose: false, closeable: false });
}

function endUpload(): void {
  app.overlayManager.hide(OVERLAY);
  app.alert.dismiss(UPLOADING);
}

function report(key: string, level: 'success' | 'error', messages: string | string[]): void {
  app.alert.show(key, { level, messages, autoClose: true, closeable: true });
}
