import { type Drive, type DriveItem, ROOT, SHARED_ROOT } from '../crm/drives.ts';
import { nameOf } from '../crm/field-readers.ts';
import { makeRecord } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import type { Call, OpenCall } from './call.ts';
import { answerFile } from './files.ts';
import { findRecord } from './records.ts';

const PAGE_SIZE = 20;

/**
 * The folder names from the root of a drive to the folder of a record. Dashboards without a record show the whole
 * drive.
 */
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
    files: items.slice(start, end).map((item) => describeItem(call, item)),
    ...(end < items.length && { nextPageToken: String(end) }),
  };
}

/** The folders with a certain name in another folder. */
export function listDriveFolders(call: Call) {
  const { drive, body } = openDrive(call);
  const items = drive
    .list(String(body.parentId || ROOT))
    .filter(({ file, name }) => !file && name === body.folderName);
  return { files: items.map((item) => describeItem(call, item)) };
}

export function readDriveItem(call: Call) {
  const { crm, names, request } = call;
  return { success: true, ...describeItem(call, crm.drives.get(request.query.type).get(names.id)) };
}

export function createDriveFolder(call: Call) {
  const { drive, body } = openDrive(call);
  return describeItem(call, drive.add(String(body.parent || ROOT), String(body.name)));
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

/** Dropbox only has an address for a file after it is shared. */
export function shareDriveFile(call: Call) {
  const { drive, body } = openDrive(call);
  const [root, ...folders] = [body.folderPath].flat().map(bodyMembers);
  let item = drive.get(root?.sharedWithMe ? SHARED_ROOT : ROOT);
  for (const { name } of folders) item = drive.get(drive.findByName(item.id, String(name))?.id);
  return { url: addressOf(call, item) };
}

/** The page of a file at the outside service, or of a folder's content. Anyone who has the address may see it. */
export function showDriveItem({ crm, names }: OpenCall) {
  const drive = crm.drives.get(names.module);
  const { id, name, file } = drive.get(names.id);
  const content = drive.list(id).map((item) => item.name);
  return answerFile(
    file ?? { name, type: 'text/plain; charset=utf-8', content: Buffer.from(content.join('\n')) },
  );
}

/** Copies a file from a drive to the company's documents, and links it to the record if there is one. */
export function createDocument(call: Call) {
  const { crm, user } = call;
  const { file, name } = findFile(call);
  const { recordModule, recordId } = bodyMembers(call.request.body);
  const document = makeRecord({ crm, user, module: 'Documents' }, { name });
  crm.files.attach(document, 'filename', 'file', file);
  const owner = crm.records.find(String(recordModule), recordId);
  const link = owner && findDocuments(call, owner);
  if (link) crm.relations.connect(owner, link, document);
  return { success: true, message: '' };
}

/** The link from a record to its documents. */
function findDocuments({ crm }: Call, { _module }: StoredRecord) {
  return crm.schema.module(_module).links.get('documents');
}

/** Copies the file of a document, or those of all documents of a record, to a folder. */
export function copyDocuments(call: Call) {
  const { crm, names } = call;
  const { drive, body } = openDrive(call);
  const record = findRecord({
    ...call,
    names: { ...names, module: String(body.module), id: String(body.recordId) },
  });
  const link = record._module === 'Documents' ? undefined : findDocuments(call, record);
  const chosen = link ? crm.relations.related(record, link) : [record];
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

function describeItem(call: Call, item: DriveItem) {
  const { id, name, file, modifiedTime } = item;
  return { id, name, isFolder: !file, driveId: '', webViewLink: addressOf(call, item), modifiedTime };
}

function addressOf({ request }: Call, { id }: DriveItem): string {
  const type = bodyMembers(request.body).type ?? request.query.type;
  return `http://${request.headers.host}/rest/v10/drive-files/${type}/${id}`;
}
