import { HttpError } from '../../api/http-error';
import type {
  FileRequestOptions,
  FileUpload,
  RequestCallbacks,
  RequestHandle,
} from '../../api/record-requests';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import { FROM_SERVER } from '../model';
import type { TarvoBean } from '../tarvo-bean';

export interface UploadOptions extends FileRequestOptions {
  /** The file's record hasn't been saved yet. */
  temp?: boolean;
  /** Sets the field without firing events. */
  isSilent?: boolean;
  /** The caller compares the record in the answer with its own version. */
  keepsVersion?: boolean;
}

/** Uploads a file to one of the record's fields. The field's value is then the file's name. */
export function uploadFile(
  record: TarvoBean,
  field: string,
  files: FileUpload,
  callbacks: RequestCallbacks = {},
  options: UploadOptions = {},
): RequestHandle {
  const path = { module: record.module, id: options.temp ? 'temp' : (record.id ?? ''), field };
  const error = withFileMark(callbacks, files.fileData.name);
  const success: RequestCallbacks['success'] = (answer, request) => {
    const { xhr, ...values } = membersOf(answer);
    if (values[field]) {
      applyFileAnswer(record, field, values, options);
      callbacks.success?.(answer, request);
    } else {
      // The request succeeded, but the server refused the file.
      const message = String(membersOf(xhr).message ?? '');
      error(Object.assign(new HttpError({ xhr: { responseText: message } }), { message }));
    }
  };
  const ends = { ...callbacks, success, error };
  return app.api.file('create', path, files, ends, { ...options, iframe: false });
}

/** Deletes the file in one of the record's fields. */
export function deleteFile(
  record: TarvoBean,
  field: string,
  callbacks: RequestCallbacks = {},
  options: UploadOptions = {},
): RequestHandle {
  const path = { module: record.module, id: record.id ?? '', field };
  const success: RequestCallbacks['success'] = (answer, request) => {
    applyFileAnswer(record, field, membersOf(answer), options);
    callbacks.success?.(answer ?? {}, request);
  };
  return app.api.file(
    'delete',
    path,
    undefined,
    { ...callbacks, success, error: withFileMark(callbacks) },
    options,
  );
}

/** The answer has the whole record, which other users may have changed. Its date alone would hide their changes. */
function applyFileAnswer(
  record: TarvoBean,
  field: string,
  answer: Record<string, unknown>,
  { isSilent, keepsVersion }: UploadOptions,
): void {
  const { [field]: stored, ...values } = membersOf(answer.record);
  // Two images can have the same name. The value in the answer's record is unique.
  const value = stored ?? membersOf(answer[field]).name;
  if (!keepsVersion) record.set(values, FROM_SERVER);
  app.data.runningReads.noteSaved(answer.record);
  // Set the field last: its listeners check whether the date above has changed.
  record.set(field, value, { silent: isSilent });
}

function withFileMark(callbacks: RequestCallbacks, fileName?: string): (error: HttpError) => void {
  return (error) => {
    Object.assign(error, { isFileUploadError: true, fileName });
    callbacks.error?.(error);
  };
}
