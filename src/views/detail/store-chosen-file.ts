import { isOnline } from '../../app/utils/connection';
import type { FileUpload, RequestCallbacks } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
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
    const file = data as FileUpload;
    const options = { htmlJsonFormat: false, deleteIfFails: false };
    view.model?.uploadFile(name, file, getCallbacks(view, name), options);
  } else {
    endUpload();
    report('file_upload_error', 'error', [data].flat().map(String));
    view.render();
  }
}

function getCallbacks(view: RecordView, name: string): RequestCallbacks {
  return {
    success: () => {
      endUpload();
      const label = isOnline() ? 'LBL_MOBILE_UPLOAD_SUCCESS' : 'LBL_FILE_STORED_LOCALLY';
      report('file_upload_success', 'success', app.lang.get(label));
    },
    error: (error) => {
      endUpload();
      app.error.handleHttpError(error);
      // Reset the field to the record's current file.
      if (!view.disposed) view.getField(name)?.render();
    },
  };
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
