import { generateUUID } from '../../framework/utils';

/** The ids of files that the user has chosen. */
const ids = new WeakMap<object, string>();

/** The id of a file stays the same when the form closes, and also when the app is closed. */
export function getFileId(file: object): string {
  return ids.get(file) ?? setFileId(file, generateUUID());
}

export function setFileId(file: object, id: string): string {
  ids.set(file, id);
  return id;
}
