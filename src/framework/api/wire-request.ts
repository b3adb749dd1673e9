import type { HttpParameters } from './http-layer';
import type { FileUpload } from './record-requests';

/** A request as it's sent over the network. */
export interface WireRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string | ArrayBuffer | FormData;
  /** Milliseconds without any data, after which the server counts as lost; 0 means no limit. */
  timeout: number;
}

/**
 * An upload may take as long as it needs. But while it runs, the user can't leave the form, so it has to end if the
 * server has gone silent. In milliseconds.
 */
const UPLOAD_SILENCE = 300_000;

export function toWireRequest(parameters: HttpParameters): WireRequest {
  const { type: method = 'GET', url, headers, data: body, files, contentType, timeout = 0 } = parameters;
  if (files) return toUpload(url, headers, files);
  if (body === undefined || !contentType) return { method, url, headers, body, timeout };
  return { method, url, headers: { ...headers, 'Content-Type': contentType }, body, timeout };
}

/** The browser sets the content type with the form's boundary itself. */
function toUpload(url: string, headers: Record<string, string>, files: FileUpload): WireRequest {
  const { fieldName, fileData, formData = {} } = files;
  const { binary, type = 'application/octet-stream', name = 'newfile' } = fileData;
  const body = new FormData();
  body.append(fieldName, binary instanceof Blob ? binary : new Blob([binary], { type }), name);
  for (const [member, value] of Object.entries(formData)) body.append(member, value);
  const token = headers['OAuth-Token'];
  return {
    method: 'POST',
    url,
    headers: token ? { 'OAuth-Token': token } : {},
    body,
    timeout: UPLOAD_SILENCE,
  };
}
