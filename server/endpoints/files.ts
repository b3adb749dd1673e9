import { randomUUID } from 'node:crypto';
import { demand, type FieldAction, may, mayField } from '../crm/access.ts';
import { toFlag } from '../crm/field-kinds.ts';
import { nameOf } from '../crm/field-readers.ts';
import type { StoredFile } from '../crm/file-store.ts';
import { presenterOf } from '../crm/record-answer.ts';
import { ContentAnswer } from '../http/answer.ts';
import { ApiError } from '../http/api-error.ts';
import { zip } from '../http/zip.ts';
import { type Call, scopeOf } from './call.ts';
import { findRecord } from './records.ts';

/** The files in the file fields of a record. */
export function listFiles(call: Call) {
  const { crm, user, names, request } = call;
  const record = findRecord(call);
  const files = [...crm.schema.module(names.module).fields.keys()].flatMap((field) => {
    const file = crm.files.get(record, field);
    if (!file || !mayField(user, 'read', names.module, field, record)) return [];
    return [[field, { ...describe(file), uri: `${request.path}/${field}` }]];
  });
  return Object.fromEntries(files);
}

export function downloadFile(call: Call) {
  if (toFlag(call.request.query.forceDownload)) return downloadAll(call);
  const { record, field } = findFileField(call, 'read');
  return answerFile(call.crm.files.get(record, field), toFlag(call.request.query.force_download));
}

/** Packs the file of a record and the files of its attachments, which are linked records. */
function downloadAll(call: Call): ContentAnswer {
  const { crm, user, request } = call;
  const { record, field } = findFileField(call, 'read');
  const link = crm.schema.link(record._module, String(request.query.link_name ?? 'attachments'));
  const attachments = crm.relations
    .related(record, link)
    .filter((other) => may(user, 'view', other._module, other));
  const files = [record, ...attachments].flatMap((owner) => crm.files.get(owner, field) ?? []);
  const name = `${nameOf(crm, record)}.zip`;
  return answerFile({ name, type: 'application/zip', content: zip(files) }, true);
}

/** Sends a file for display or, as an attachment, for saving. */
export function answerFile(file: StoredFile | undefined, isAttachment = false): ContentAnswer {
  if (!file) throw new ApiError('not_found', 'There is no such file');
  const way = isAttachment ? 'attachment' : 'inline';
  return new ContentAnswer(file.content, {
    'content-type': file.type,
    'content-disposition': `${way}; filename*=UTF-8''${encodeURIComponent(file.name)}`,
    // An uploaded file must not run as a page of this site.
    'content-security-policy': 'sandbox',
  });
}

/**
 * Stores an uploaded file in a record. If the client has just created the record, it can ask to delete it when this
 * fails.
 */
export async function uploadFile(call: Call) {
  const { crm, request } = call;
  const { record, field, type } = findFileField(call, 'write');
  try {
    const file = await readUpload(call);
    crm.files.attach(record, field, type, file);
    crm.records.touch(record);
    return { [field]: describe(file), record: presenterOf(scopeOf(call))(record) };
  } catch (error) {
    if (toFlag(request.query.delete_if_fails)) crm.records.remove(record);
    throw error;
  }
}

/** Stores a file until a record is saved that references it by its `guid`. */
export async function uploadAhead(call: Call) {
  const file = await readUpload(call);
  const guid = randomUUID();
  call.crm.files.keep(guid, file);
  const { name, type, content } = file;
  return {
    [call.names.field]: { ...describe(file), guid },
    record: { id: guid, name, filename: name, file_mime_type: type, file_size: content.length },
  };
}

export function deleteFile(call: Call) {
  const { record, field } = findFileField(call, 'write');
  call.crm.files.detach(record, field);
  call.crm.records.touch(record);
  return { record: presenterOf(scopeOf(call))(record) };
}

/** The record and field from the path. Throws if the user has no right to this action. */
function findFileField(call: Call, action: FieldAction) {
  const { crm, user, names } = call;
  const record = findRecord(call);
  const type = crm.schema.module(names.module).fields.get(names.field)?.type;
  if (type !== 'file' && type !== 'image') {
    throw new ApiError('not_found', `${names.module} keep no files in ${names.field}`);
  }
  if (action !== 'read') demand(user, 'edit', names.module, record);
  if (!mayField(user, action, names.module, names.field, record)) {
    throw new ApiError('not_authorized', `You are not allowed to ${action} ${names.field}`);
  }
  return { record, field: names.field, type };
}

/** The file in the part of a form that is named after the field. */
async function readUpload({ names, request }: Call): Promise<StoredFile> {
  const part = request.body instanceof FormData ? request.body.get(names.field) : null;
  if (!(part instanceof File)) throw new ApiError('missing_parameter', `The form has no file ${names.field}`);
  const content = new Uint8Array(await part.arrayBuffer());
  return { name: part.name, type: part.type || 'application/octet-stream', content };
}

function describe({ name, type, content }: StoredFile) {
  return { name, 'content-type': type, 'content-length': content.length };
}
