import { uniqueId } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { StepTypes } from '../navigation/step';
import { getLabelText } from '../utils/label-text';
import { buildRoute } from '../utils/routes';
import { FILE_REFUSALS } from './error-alerts';
import { showLastingAlert } from './lasting-alert';

export interface FailedUpload {
  module: string;
  /** With the id, the user can open the record and choose the file again. */
  id?: string;
  field: string;
  fileName: string;
  error?: unknown;
}

const LONGEST_NAME = 20;

/** Tells the user that a file wasn't stored although its record was. */
export function showFileUploadAlert({ module, id, field, fileName, error }: FailedUpload): void {
  const text = describeFailedUpload({ module, field, fileName, error });
  // The user can send a file again and again. The same refusal is only told once.
  showLastingAlert(`tx_log_fileupload_${id ?? uniqueId()} ${text}`, {
    messages: text,
    link: id
      ? {
          text: getLabelText('LBL_ERROR_EDIT_FAILED_UPLOAD'),
          href: `#${buildRoute({ module, id }, { hash: { action: 'edit' } })}`,
        }
      : undefined,
  });
}

export function describeFailedUpload({ module, field, fileName, error }: FailedUpload): string {
  const { label, vname = field } = app.metadata.getField({ module, name: field }) ?? {};
  const isLong = fileName.length > LONGEST_NAME;
  return getLabelText('LBL_ERROR_FILE_UPLOAD', {
    fileName: isLong ? `${fileName.slice(0, LONGEST_NAME)}...` : fileName,
    reason: describeReason(error),
    fieldLabel: app.lang.get(String(label ?? vname), module),
  });
}

function describeReason(error: unknown): string {
  if (!(error instanceof HttpError)) return error instanceof Error ? error.message : '';
  // The server doesn't say these in the user's language.
  const label = error.isGone ? 'LBL_RECORD_NOT_FOUND' : FILE_REFUSALS[error.status];
  return label ? app.lang.get(label) : error.message;
}

/** Reports a failed background upload without interrupting a form that the user is filling in. */
export function showFileUploadAlertLater(upload: FailedUpload): void {
  const isFormOpen = app.navigation.history.getCurrentStep()?.stepDef?.stepType === StepTypes.ACTION;
  if (isFormOpen) app.events.once('app:view:change', () => showFileUploadAlertLater(upload));
  else showFileUploadAlert(upload);
}
