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
import { getFileVersion, isSameFile } from '../../framework/records/documents/file-version';
import { isKnown } from '../../framework/records/known-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { isForUser } from '../../offline/requests/failures';
import { OfflineError } from '../../offline/storage/offline-error';
import type { KeptData } from '../drafts/kept-data';
import type { FileFieldState, RecordView } from '../record/record-view';

const OVERLAY = 'uploading_image';
const UPLOADING = 'upload_mask';
/** Milliseconds that a question waits for the server. */
const PATIENCE = 5000;
/** Stands for the server's file if the server hasn't told which one it has. */
const UNKNOWN = Symbol('unknown');

/** A file that the user has chosen, with the value of its field that they have seen. */
type ChosenFile = FileUpload & { seen?: unknown };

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
      this.#upload({ ...(data as FileUpload), fieldName: name, seen: this.#readSeen(name) });
    } else {
      endUpload();
      report('file_upload_error', 'error', [data].flat().map(String));
      this.#view.render();
    }
  }

  #readSeen(name: string): unknown {
    const record = this.#record;
    return record && isKnown(record, name) ? (record.get(name) ?? '') : undefined;
  }

  /**
   * The phone may have no other copy of a photo. So the app keeps it until the server has it or refuses it, or until the user
   * discards it.
   */
  #upload(file: ChosenFile): void {
    const place = getPlace(this.#record);
    CardFiles.#busy.add(place);
    const keeping = this.#keep(file);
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
        const isToBeRepeated =
          reason &&
          (await this.#ask(file, await this.#awaitQuestion(file), 'LBL_CANCEL_BUTTON_LABEL', reason));
        CardFiles.#busy.delete(place);
        if (isToBeRepeated) this.#repeat(file);
        // Reset the field to the record's current file.
        else if (!this.#view.disposed) this.#view.getField(file.fieldName)?.render();
      },
    };
    const options = { htmlJsonFormat: false, deleteIfFails: false };
    this.#record?.uploadFile(file.fieldName, file, callbacks, options);
  }

  #repeat(file: ChosenFile): void {
    beginUpload();
    this.#upload(file);
  }

  /** Offers to send a file that was not saved before. */
  async offerKept(): Promise<void> {
    this.#record = this.#view.model;
    const place = getPlace(this.#record);
    if (!app.drafts?.has(app.user.get('id'), place)) return;
    const kept = await findKept(this.#record);
    const newer = await this.#awaitQuestion(kept?.get());
    const file = kept?.get();
    // The user may have gone on to another screen. The offer returns with this one.
    if (!file || CardFiles.#busy.has(place) || !this.#view.el.isConnected) return;
    const binary: unknown = file.fileData.binary;
    if (!(binary instanceof ArrayBuffer || binary instanceof Blob)) {
      // The phone was full.
      kept?.end();
      showFileUploadAlert({
        ...this.#describe(file, app.lang.get('ERR_OFFLINE_FILE_GONE')),
        id: this.#record?.id,
      });
      return;
    }
    CardFiles.#busy.add(place);
    const isWanted = await this.#ask(file, newer, 'LBL_MOBILE_DISCARD');
    CardFiles.#busy.delete(place);
    if (isWanted) this.#repeat(file);
    else if (isWanted === false) kept?.end();
  }

  /**
   * Waits until the user can be asked about the file. Returns another one that its field has got since they have chosen it, or
   * `UNKNOWN`.
   */
  async #awaitQuestion(file?: ChosenFile): Promise<unknown> {
    // The user may have gone on to another screen, and be writing there.
    await app.interruptions.untilFree();
    const newer = file && (await this.#findNewer(file, PATIENCE));
    await app.interruptions.untilFree();
    return newer;
  }

  async #findNewer({ fieldName, seen }: ChosenFile, timeout?: number): Promise<unknown> {
    const { module = '', id } = this.#record ?? {};
    if (seen === undefined) return undefined;
    if (!isOnline()) return UNKNOWN;
    const url = app.api.buildURL(module, 'read', { id }, { fields: fieldName });
    const answer = await app.api.callAsync('read', url, undefined, { timeout }).catch(() => UNKNOWN);
    if (answer === UNKNOWN) return UNKNOWN;
    const server = membersOf(answer);
    const [before, now] = [
      getFileVersion({ [fieldName]: seen }, fieldName),
      getFileVersion(server, fieldName),
    ];
    return now.name && !isSameFile(before, now) ? server[fieldName] : undefined;
  }

  /** Asks whether to send the file again, which would replace the newer one. */
  async #ask(
    file: ChosenFile,
    newer: unknown,
    otherAnswer: string,
    reason?: string,
  ): Promise<boolean | undefined> {
    const texts = [describeFailedUpload(this.#describe(file, reason))];
    const isKnownNewer = Boolean(newer) && newer !== UNKNOWN;
    if (isKnownNewer) texts.push(app.lang.get('WARN_MOBILE_FILE_REPLACED'));
    const isWanted = await askEither(texts.join('\n\n'), {
      title: app.lang.get('ERR_GENERIC_TITLE'),
      buttonLabels: [app.lang.get(otherAnswer), app.lang.get('LBL_TRY_AGAIN')],
      safeButton: isKnownNewer ? 0 : 2,
    });
    if (!isWanted || !newer) return isWanted;
    if (isKnownNewer) {
      file.seen = newer;
      return true;
    }
    // Now the user waits anyway.
    beginUpload();
    const found = await this.#findNewer(file);
    endUpload();
    return found && found !== UNKNOWN ? this.#ask(file, found, otherAnswer, reason) : true;
  }

  /** If the phone closes the app, it opens with the record again. */
  async #keep(file: ChosenFile): Promise<KeptData<ChosenFile> | undefined> {
    const { module = '', id } = this.#record ?? {};
    const address = `#${buildRoute({ module, id })}`;
    const kept = await findKept(this.#record);
    kept?.keep(file, { address, module, isNew: false });
    return kept;
  }

  #describe({ fieldName: field, fileData }: ChosenFile, reason = ''): FailedUpload {
    const { module = '' } = this.#view;
    return { module, field, fileName: fileData.name ?? '', error: new Error(reason) };
  }
}

/** The user has saved another file in the record's form, or none. The one that was not saved before must not replace it. */
export async function forgetKeptFile(record: TarvoBean, field: string): Promise<void> {
  if (!app.drafts?.has(app.user.get('id'), getPlace(record))) return;
  const kept = await findKept(record);
  if (kept?.get()?.fieldName === field) await kept.end();
}

const getPlace = (record?: TarvoBean) => `file ${record?.module} ${record?.id}`;

async function findKept(record?: TarvoBean): Promise<KeptData<ChosenFile> | undefined> {
  const forms = await app.areas.load('forms').catch(() => undefined);
  return forms && new forms.KeptData<ChosenFile>(getPlace(record), record?.module ?? '');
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
