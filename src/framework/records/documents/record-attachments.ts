import { isEmpty } from 'lodash-es';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import { MixedBeanCollection } from '../mixed-bean-collection';
import type { TarvoBean } from '../tarvo-bean';
import type { FileEntry, FilesByField } from './document-entries';
import { getMultiAttachmentFields } from './multi-attachments';

/**
 * Finds the attachments of a record, under the field that contains them. `files` may contain some from the device.
 * Undefined if the attachments can't be loaded.
 */
export async function findAttachments(
  record: TarvoBean,
  files: FilesByField,
): Promise<FilesByField | undefined> {
  const [field] = getMultiAttachmentFields(record.module);
  if (!field) return {};
  const value = record.get(field.name);
  const isUnknown = app.tarvo.utils.isOnline() && (field.isCollection || isEmpty(value));
  const known = isUnknown ? await fetchAttachments(record, field.name) : toEntries(value);
  if (!known) return undefined;
  const entries = mergeDeviceFiles(known, toEntries(files[field.name]));
  return entries.length ? { [field.name]: entries } : {};
}

/** The device answers if changes of the record wait there. The server lacks them, or even the record. */
async function fetchAttachments(record: TarvoBean, name: string): Promise<FileEntry[] | undefined> {
  try {
    const request = { fields: [name], view: 'record', isServerFirst: true, forceAlert: true };
    const answer = await record.fetchAsync(request);
    const list = membersOf(answer)[name];
    return list === undefined ? undefined : toEntries(list);
  } catch {
    // The error has already been shown. The record's other documents can still be listed.
    return undefined;
  }
}

function toEntries(value: unknown): FileEntry[] {
  if (value instanceof MixedBeanCollection) {
    return value.map((record) => ({ ...record.attributes })).filter((entry) => entry.name);
  }
  const entries = membersOf(value).records ?? value;
  return Array.isArray(entries) ? entries : [];
}

/** Adds the files stored on the device, to the entry of the same record or as new entries. */
function mergeDeviceFiles(entries: FileEntry[], stored: FileEntry[]): FileEntry[] {
  const merged = new Map(entries.map((entry) => [entry.id, entry]));
  for (const file of stored) {
    if (file.fsEntry) merged.set(file.id, { ...(merged.get(file.id) ?? file), fsEntry: file.fsEntry });
  }
  return [...merged.values()];
}
