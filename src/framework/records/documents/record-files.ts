import { HttpError } from '../../api/http-error';
import type {
  FileRequestOptions,
  FileUpload,
  RequestCallbacks,
  RequestHandle,
} from '../../api/record-requests';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import type { TarvoBean } from '../tarvo-bean';

export interface UploadOptions extends FileRequestOptions {
  /** The record that the file belongs to isn't stored yet. */
  temp?: boolean;
  /** Sets the field without telling anyone. */
  isSilent?: boolean;
}

/** Sends a file for one of the record's fields; the field then holds its name. */
export function uploadFile(
  record: TarvoBean,
  field: string,
  files: FileUpload,
  callbacks: RequestCallbacks = {},
  options: UploadOptions = {},
): RequestHandle {
  const path = { module: record.module, id: options.temp ? 'temp' : (record.id ?? ''), field };
  const success: RequestCallbacks['success'] = (answer, request) => {
    const { xhr, ...values } = membersOf(answer);
    if (values[field]) {
      applyFileAnswer(record, field, values, options);
      callbacks.success?.(answer, request);
    } else {
      // The server takes the request and refuses the file.
      callbacks.error?.(new HttpError({ xhr: { responseText: String(membersOf(xhr).message ?? '') } }));
    }
  };
  const ends = { ...callbacks, success, error: withFileMark(callbacks) };
  return app.api.file('create', path, files, ends, { ...options, iframe: false });
}

/** Deletes the file of one of the record's fields. */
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

/** Storing a file changes the record: the next save must know when. */
function applyFileAnswer(
  record: TarvoBean,
  field: string,
  answer: Record<string, unknown>,
  { isSilent }: UploadOptions,
): void {
  // Two pictures can have the same name. The record's own value tells them apart.
  const value = membersOf(answer.record)[field] ?? membersOf(answer[field]).name;
  if (answer.record) record.set('date_modified', membersOf(answer.record).date_modified);
  app.data.runningReads.noteSaved(answer.record);
  // Comes last: whoever hears of the file asks whether this has changed.
  record.set(field, value, { silent: isSilent });
}

function withFileMark(callbacks: RequestCallbacks): RequestCallbacks['error'] {
  return (error) => {
    error.isFileUploadError = true;
    callbacks.error?.(error);
  };
}
