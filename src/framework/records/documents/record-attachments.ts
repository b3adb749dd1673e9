import { isEmpty } from 'lodash-es';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import { MixedBeanCollection } from '../mixed-bean-collection';
import type { TarvoBean } from '../tarvo-bean';
import type { FileEntry, FilesByField } from './document-entries';
import { getMultiAttachmentFields } from './multi-attachments';

/** The attachments of a record under the field that holds them; `files` may know some from the device. */
export async function findAttachments(record: TarvoBean, files: FilesByField): Promise<FilesByField> {
  const [field] = getMultiAttachmentFields(record.module);
  if (!field) return {};
  const value = record.get(field.name);
  const isUnknown = app.tarvo.utils.isOnline() && (field.isCollection || isEmpty(value));
  const entries = isUnknown
    ? await fetchAttachments(record, field.name)
    : mergeDeviceFiles(toEntries(value), toEntries(files[field.name]));
  return entries.length ? { [field.name]: entries } : {};
}

async function fetchAttachments(record: TarvoBean, name: string): Promise<FileEntry[]> {
  try {
    const params = { skipOfflineRead: true };
    const answer = await record.fetchAsync({ fields: [name], view: 'record', params });
    return toEntries(membersOf(answer)[name]);
  } catch {
    // The user has been told. The record's other documents can still be shown.
    return [];
  }
}

function toEntries(value: unknown): FileEntry[] {
  if (value instanceof MixedBeanCollection) {
    return value.map((record) => ({ ...record.attributes })).filter((entry) => entry.name);
  }
  const entries = membersOf(value).records ?? value;
  return Array.isArray(entries) ? entries : [];
}

/** Adds what the device has stored: to the entry of the same record, else as an entry of its own. */
function mergeDeviceFiles(entries: FileEntry[], stored: FileEntry[]): FileEntry[] {
  const merged = new Map(entries.map((entry) => [entry.id, entry]));
  for (const file of stored) {
    if (file.fsEntry) merged.set(file.id, { ...(merged.get(file.id) ?? file), fsEntry: file.fsEntry });
  }
  return [...merged.values()];
}
