import { FILE_REFUSALS } from '../../app/errors/error-alerts';
import { explainFailure } from '../../app/errors/take-failure-text';
import { askToTryAgain } from '../../app/utils/ask-to-try-again';
import { isOnline } from '../../app/utils/connection';
import type { HttpError } from '../../framework/api/http-error';
import type { FileUpload, RequestCallbacks } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { OfflineError } from '../../offline/storage/offline-error';
import type { FileFieldState, RecordView } from '../record/record-view';

const OVERLAY = 'uploading_image';
const UPLOADING = 'upload_mask';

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

function upload(view: RecordView, name: string, file: FileUpload): void {
  const callbacks: RequestCallbacks = {
    success: () => {
      endUpload();
      const label = isOnline() ? 'LBL_MOBILE_UPLOAD_SUCCESS' : 'LBL_FILE_STORED_LOCALLY';
      report('file_upload_success', 'success', app.lang.get(label));
    },
    error: async (error) => {
      endUpload();
      if (await isToBeRepeated(error)) {
        beginUpload();
        upload(view, name, file);
      } else if (!view.disposed) {
        // Reset the field to the record's current file.
        view.getField(name)?.render();
      }
    },
  };
  view.model?.uploadFile(name, file, callbacks, { htmlJsonFormat: false, deleteIfFails: false });
}

/** The phone may have no other copy of a photo. So the user can send it again, unless the server refuses it. */
async function isToBeRepeated(error: HttpError | OfflineError): Promise<boolean> {
  if (error instanceof OfflineError) {
    if (error === OfflineError.OfflineDisabledError) return false;
    // The question says the same as the alert.
    app.alert.dismiss('offline_error');
    return askToTryAgain(error.localizedMessage());
  }
  if (error.isRefusal || FILE_REFUSALS[error.status]) {
    app.error.handleHttpError(error);
    return false;
  }
  // There is no reason to show if the app has ended the session, for example.
  const reason = explainFailure(error);
  return reason !== '' && askToTryAgain(reason);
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
