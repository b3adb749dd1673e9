import { type Drive, type DriveItem, ROOT, SHARED_ROOT } from '../crm/drives.ts';
import { nameOf } from '../crm/field-readers.ts';
import { planSave } from '../crm/record-save.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import type { Call } from './call.ts';
import { findRecord } from './records.ts';

const PAGE_SIZE = 20;

/** The way from the root of a drive to the folder of a record, by names. A dashboard has the whole drive. */
export function readDrivePath(call: Call) {
  const { type, module, recordId } = call.request.query;
  const drive = call.crm.drives.get(type);
  const home = { name: 'My files', folderId: ROOT };
  if (!recordId || module === 'Home') return { success: true, path: [home], root: true, isShared: false };

  const record = findRecord({
    ...call,
    names: { ...call.names, module: String(module), id: String(recordId) },
  });
  const folder = drive.findByName(ROOT, String(module));
  const name = nameOf(call.crm, record);
  const own = folder && drive.findByName(folder.id, name);
  const path = [home, { name: module, folderId: folder?.id ?? '' }, { name, folderId: own?.id ?? '' }];
  return { success: true, path, root: !!own, isShared: false };
}

export function listDriveFiles(call: Call) {
  const { drive, body } = openDrive(call);
  const { folderId, nextPageToken, sharedWithMe, sortOptions } = body;
  const isSharedRoot = sharedWithMe && (!folderId || folderId === ROOT);
  const items = drive.list(drive.get(isSharedRoot ? SHARED_ROOT : folderId || ROOT).id);
  if (bodyMembers(sortOptions).direction === 'desc') items.reverse();
  const start = Number(nextPageToken) || 0;
  const end = start + PAGE_SIZE;
  return {
    success: true,
    files: items.slice(start, end).map(describeItem),
    ...(end < items.length && { nextPageToken: String(end) }),
  };
}

/** Folders of one name in another folder. */
export function listDriveFolders(call: Call) {
  const { drive, body } = openDrive(call);
  const items = drive
    .list(String(body.parentId || ROOT))
    .filter(({ file, name }) => !file && name === body.folderName);
  return { files: items.map(describeItem) };
}

export function readDriveItem({ crm, names, request }: Call) {
  return { success: true, ...describeItem(crm.drives.get(request.query.type).get(names.id)) };
}

export function createDriveFolder(call: Call) {
  const { drive, body } = openDrive(call);
  return describeItem(drive.add(String(body.parent || ROOT), String(body.name)));
}

export async function uploadDriveFile({ crm, request: { body: form } }: Call) {
  const part = form instanceof FormData ? form.get('file') : null;
  if (!(form instanceof FormData) || !(part instanceof File)) {
    throw new ApiError('missing_parameter', 'The form has no file');
  }
  const name = String(form.get('fileName') || part.name);
  const file = { name, type: part.type, content: new Uint8Array(await part.arrayBuffer()) };
  crm.drives.get(form.get('type')).add(String(form.get('parentId') || ROOT), name, file);
  return { message: `${name} is in the drive now.` };
}

export function downloadDriveFile(call: Call) {
  const { file } = findFile(call);
  return {
    success: true,
    content: Buffer.from(file.content).toString('base64'),
    mimeType: file.type,
    usableMimeType: file.type,
  };
}

export function deleteDriveItem(call: Call) {
  const { drive, body } = openDrive(call);
  drive.remove(body.fileId);
  return { success: true };
}

/** Dropbox has an address for each file; here it is one that leads nowhere. */
export function shareDriveFile(call: Call) {
  const path = [bodyMembers(call.request.body).folderPath].flat();
  return { url: `https://drive.example/shared/${encodeURIComponent(String(bodyMembers(path.at(-1)).name))}` };
}

/** Takes a file of a drive over into the documents of the company. */
export function createDocument(call: Call) {
  const { crm, user } = call;
  const { file, name } = findFile(call);
  const document = planSave({ crm, user, module: 'Documents' }, undefined, { name })();
  crm.files.attach(document, 'filename', 'file', file);
  return { success: true, message: '' };
}

/** Copies the file of a document, or those of all documents, into a folder. */
export function copyDocuments(call: Call) {
  const { crm, names } = call;
  const { drive, body } = openDrive(call);
  const chosen =
    body.module === 'Documents'
      ? [findRecord({ ...call, names: { ...names, module: 'Documents', id: String(body.recordId) } })]
      : [...crm.records.all('Documents')];
  const files = chosen.flatMap((record) => crm.files.get(record, 'filename') ?? []);
  for (const file of files) drive.add(String(body.path || ROOT), file.name, file);
  return { message: `${files.length} files are in the drive now.` };
}

function openDrive({ crm, request }: Call): { drive: Drive; body: Record<string, unknown> } {
  const body = bodyMembers(request.body);
  return { drive: crm.drives.get(body.type), body };
}

function findFile(call: Call) {
  const { drive, body } = openDrive(call);
  const { name, file } = drive.get(body.fileId);
  if (!file) throw new ApiError('invalid_parameter', 'This is a folder');
  return { name, file };
}

function describeItem({ id, name, file, modifiedTime }: DriveItem) {
  const webViewLink = `https://drive.example/open/${id}`;
  return { id, name, isFolder: !file, driveId: '', webViewLink, modifiedTime };
}
