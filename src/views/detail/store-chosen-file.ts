import { FILE_REFUSALS } from '../../app/errors/error-alerts';
import {
  describeFailedUpload,
  type FailedUpload,
  showFileUploadAlert,
} from '../../app/errors/file-upload-alert';
import { explainFailure } from '../../app/errors/take-failure-text';
import { askEither } from '../../app/utils/ask-either';
import { askToTryAgain } from '../../app/utils/ask-to-try-again';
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

/** The records whose files are being sent, or about which the user is being asked. */
const busy = new Set<string>();

/** Saves a file as soon as the user has chosen it. Blocks the screen meanwhile. */
export function storeChosenFile(
  view: RecordView,
  { name = '' }: ViewField,
  data: unknown,
  state: FileFieldState,
): void {
  if (state === 'preparing') {
    beginUpload();
  } else if (state === 'prepared') {
    // In this state, the field passes the chosen file.
    upload(view, name, data as FileUpload);
  } else {
    endUpload();
    report('file_upload_error', 'error', [data].flat().map(String));
    view.render();
  }
}

/**
 * The phone may have no other copy of a photo. So the app keeps it until the server has it or refuses it, or until the user
 * discards it.
 */
function upload(view: RecordView, name: string, file: FileUpload): void {
  const place = getPlace(view.model);
  busy.add(place);
  const keeping = keep(view, file);
  const forget = async () => (await keeping)?.end();
  const callbacks: RequestCallbacks = {
    success: () => {
      busy.delete(place);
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
      const isToBeRepeated =
        reason && (await askToTryAgain(describeFailedUpload(describe(view, file, reason))));
      busy.delete(place);
      if (isToBeRepeated) {
        beginUpload();
        upload(view, name, file);
        return;
      }
      // Reset the field to the record's current file.
      if (!view.disposed) view.getField(name)?.render();
    },
  };
  view.model?.uploadFile(name, file, callbacks, { htmlJsonFormat: false, deleteIfFails: false });
}

/** Offers to send a file that was not saved before. */
export async function offerKeptFile(view: RecordView): Promise<void> {
  const place = getPlace(view.model);
  if (!app.drafts?.has(app.user.get('id'), place)) return;
  const isOnShow = app.controller.layoutManager.watchShown();
  await app.interruptions.untilFree();
  const kept = await findKept(view.model);
  const file = kept?.get();
  if (!file || busy.has(place) || view.disposed || !isOnShow()) return;
  const binary: unknown = file.fileData.binary;
  if (!(binary instanceof ArrayBuffer || binary instanceof Blob)) {
    // The phone was full.
    kept?.end();
    const reason = app.lang.get('ERR_OFFLINE_FILE_GONE');
    showFileUploadAlert({ ...describe(view, file, reason), id: view.model?.id });
    return;
  }
  busy.add(place);
  const isWanted = await askEither(describeFailedUpload(describe(view, file)), {
    title: app.lang.get('ERR_GENERIC_TITLE'),
    buttonLabels: [app.lang.get('LBL_MOBILE_DISCARD'), app.lang.get('LBL_TRY_AGAIN')],
    safeButton: 2,
  });
  busy.delete(place);
  if (isWanted) {
    beginUpload();
    upload(view, file.fieldName, file);
  } else if (isWanted === false) kept?.end();
}

/** The user has saved another file in the record's form, or none. The one that was not saved before must not replace it. */
export async function forgetKeptFile(record: TarvoBean, field: string): Promise<void> {
  if (!app.drafts?.has(app.user.get('id'), getPlace(record))) return;
  const kept = await findKept(record);
  if (kept?.get()?.fieldName === field) await kept.end();
}

const getPlace = (record?: TarvoBean) => `file ${record?.module} ${record?.id}`;

async function findKept(record?: TarvoBean): Promise<KeptData<FileUpload> | undefined> {
  const forms = await app.areas.load('forms').catch(() => undefined);
  return forms && new forms.KeptData<FileUpload>(getPlace(record), record?.module ?? '');
}

/** If the phone closes the app, it opens with the record again. */
async function keep(view: RecordView, file: FileUpload): Promise<KeptData<FileUpload> | undefined> {
  const { module = '', model } = view;
  const address = `#${buildRoute({ module, id: model?.id })}`;
  const kept = await findKept(model);
  kept?.keep(file, { address, module, isNew: false });
  return kept;
}

function describe(
  { module = '' }: RecordView,
  { fieldName: field, fileData }: FileUpload,
  reason = '',
): FailedUpload {
  return { module, field, fileName: fileData.name ?? '', error: new Error(reason) };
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
