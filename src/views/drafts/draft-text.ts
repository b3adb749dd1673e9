import { isArray, isEqual, isObject, isPlainObject, omit, partition } from 'lodash-es';
import { showFileUploadAlert } from '../../app/errors/file-upload-alert';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { getFileId, setFileId } from '../edit/file-ids';
import type { KeptDraft } from './drafts';

/** Stands for a file in the text of a draft. */
interface FileMark {
  /** The file's id, under which the device stores the content. */
  $file: string;
  /** What a chosen file is called. Other content has its name beside it. */
  name?: string;
  type?: string;
  isImage?: boolean;
}

/** Stands for NaN, which a form has for a number that only the server can calculate. JSON would turn it into an empty value. */
const NOT_A_NUMBER = { $number: 'NaN' };

/** Types of fields that the device never stores. */
const SECRET_TYPES = ['password', 'encrypt'];

/** Stands for a file that the device doesn't have. */
const LOST = {};

/** Writes a draft as text. Its files have to be stored apart, under the names in the map. */
export function toText(draft: KeptDraft): { text: string; files: Map<string, Blob> } {
  const files = new Map<string, Blob>();
  const records = [draft.module, ...(draft.otherModules ?? [])].map((module) => app.data.createBean(module));
  const secretFields = records.flatMap((record) => SECRET_TYPES.flatMap((type) => record.fieldsOfType(type)));
  const secrets = secretFields.map(({ name }) => name);
  const text = JSON.stringify(draft, (key, value: unknown) => {
    if (secrets.includes(key)) return undefined;
    if (Number.isNaN(value)) return NOT_A_NUMBER;
    if (!(value instanceof Blob || value instanceof ArrayBuffer))
      // Views and the like end with the app.
      return isObject(value) && !isArray(value) && !isPlainObject(value) ? undefined : value;
    const $file = getFileId(value);
    files.set($file, new Blob([value]));
    const { name, type, isImage } = membersOf(value);
    return value instanceof File ? { $file, name, type, isImage } : { $file };
  });
  return { text, files };
}

/** Reads a draft from its text and its files. Tells the user about files that the device doesn't have. */
export function fromText(text: string, files: Map<string, ArrayBuffer | Blob>): KeptDraft {
  const draft: KeptDraft = JSON.parse(text, (_key, value) => {
    if (isEqual(value, NOT_A_NUMBER)) return Number.NaN;
    if (!isObject(value) || !('$file' in value)) return value;
    const { $file, name, type, isImage }: FileMark = value as FileMark;
    const content = files.get($file);
    if (!content) return LOST;
    const file =
      name === undefined ? content : Object.assign(new File([content], name, { type }), { isImage });
    setFileId(file, $file);
    return file;
  });
  return leaveOutLost(draft);
}

function leaveOutLost(draft: KeptDraft): KeptDraft {
  const tell = (field: string, fileName: unknown) => {
    const error = new Error(app.lang.get('ERR_OFFLINE_FILE_GONE'));
    showFileUploadAlert({ module: draft.module, field, fileName: String(fileName), error });
  };
  const [lost, files] = partition(draft.files, ([, { file }]) => file?.fileData.binary === LOST);
  for (const [field, { file }] of lost) tell(field, file?.fileData.name);
  // The field names its file.
  const values = omit(
    draft.values,
    lost.map(([field]) => field),
  );
  for (const [field, list] of Object.entries(values)) {
    if (!isArray(list)) continue;
    const [missing, present] = partition(list, (entry) => entry === LOST || entry.values?.blob === LOST);
    for (const entry of missing) tell(field, entry.values?.name);
    Object.assign(values, { [field]: present });
  }
  return { ...draft, values, files };
}
