import { FILE_REFUSALS } from '../../app/errors/error-alerts';
import { describeFailedUpload, showFileUploadAlert } from '../../app/errors/file-upload-alert';
import { explainFailure } from '../../app/errors/take-failure-text';
import { askToTryAgain } from '../../app/utils/ask-to-try-again';
import { isOnline } from '../../app/utils/connection';
import type { HttpError } from '../../framework/api/http-error';
import type { FileUpload, RequestCallbacks } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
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

/** The phone may have no other copy of a photo. So the app keeps it until the server has it, or the user gives it up. */
function upload(view: RecordView, name: string, file: FileUpload): void {
  const place = getPlace(view);
  busy.add(place);
  const keeping = findKept(view).then((kept) => {
    kept?.keep(file);
    return kept;
  });
  const giveUp = async () => (await keeping)?.end();
  const callbacks: RequestCallbacks = {
    success: () => {
      busy.delete(place);
      giveUp();
      endUpload();
      const label = isOnline() ? 'LBL_MOBILE_UPLOAD_SUCCESS' : 'LBL_FILE_STORED_LOCALLY';
      report('file_upload_success', 'success', app.lang.get(label));
    },
    error: async (error) => {
      endUpload();
      const isToBeRepeated = await askToRepeat(error);
      busy.delete(place);
      if (isToBeRepeated) {
        beginUpload();
        upload(view, name, file);
        return;
      }
      if (isToBeRepeated === false) giveUp();
      // Reset the field to the record's current file.
      if (!view.disposed) view.getField(name)?.render();
    },
  };
  view.model?.uploadFile(name, file, callbacks, { htmlJsonFormat: false, deleteIfFails: false });
}

/** Offers to send a file that was not saved because the session or the app had ended, or a sync had to come first. */
export async function offerKeptFile(view: RecordView): Promise<void> {
  const place = getPlace(view);
  if (!app.drafts?.has(app.user.get('id'), place)) return;
  const isOnShow = app.controller.layoutManager.watchShown();
  await app.interruptions.untilFree();
  const kept = await findKept(view);
  const file = kept?.get();
  if (!file || busy.has(place) || view.disposed || !isOnShow()) return;
  const { fieldName: field, fileData } = file;
  const failure = { module: view.module ?? '', field, fileName: fileData.name ?? '' };
  const binary: unknown = fileData.binary;
  if (!(binary instanceof ArrayBuffer || binary instanceof Blob)) {
    // The phone was full.
    kept?.end();
    const error = new Error(app.lang.get('ERR_OFFLINE_FILE_GONE'));
    showFileUploadAlert({ ...failure, id: view.model?.id, error });
    return;
  }
  busy.add(place);
  const isWanted = await askToTryAgain(describeFailedUpload(failure));
  busy.delete(place);
  if (isWanted) {
    beginUpload();
    upload(view, field, file);
  } else kept?.end();
}

const getPlace = ({ model }: RecordView) => `file ${model?.module} ${model?.id}`;

async function findKept(view: RecordView): Promise<KeptData<FileUpload> | undefined> {
  const [place, module = ''] = [getPlace(view), view.module];
  const forms = await app.areas.load('forms').catch(() => undefined);
  return forms && new forms.KeptData<FileUpload>(place, module);
}

/** The user can send the file again, unless the server refuses it. Undefined if that has to wait for a sync or a new sign-in. */
async function askToRepeat(error: HttpError | OfflineError): Promise<boolean | undefined> {
  if (error instanceof OfflineError) {
    if (error === OfflineError.OfflineDisabledError) return undefined;
    // The question says the same as the alert.
    app.alert.dismiss('offline_error');
    return askToTryAgain(error.localizedMessage());
  }
  const isRefused = error.isRefusal || Boolean(FILE_REFUSALS[error.status]);
  const isLater: boolean = isForUser(error);
  if (isRefused || isLater) {
    app.error.handleHttpError(error);
    return isLater ? undefined : false;
  }
  const reason = explainFailure(error);
  return reason ? askToTryAgain(reason) : undefined;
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
