import type { FileVersion } from '../../../framework/records/documents/file-version';
import type { FieldChange } from '../../sql/log-row';

/* The files in a change of a file field. If it was made without a file, such as by an extension, it only has names. */

const toFile = (name: unknown): FileVersion => ({ name: String(name ?? '') });

/** The file that the server had before. */
export function getFormerFile({ before, files }: FieldChange): FileVersion {
  return files?.before ?? toFile(before);
}

/** The user's file. Its name is empty if the user has removed the file. */
export function getNewFile({ after, files }: FieldChange): FileVersion {
  return files?.after ?? toFile(after);
}
