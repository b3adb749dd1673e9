import { isEmpty, omit, omitBy } from 'lodash-es';
import type { RequestCallbacks } from '../../api/record-requests';
import { app } from '../../app';
import type { FieldDefinition } from '../../metadata/metadata-types';
import { membersOf } from '../../utils/members';
import type { Attributes } from '../model';
import type { TarvoBean } from '../tarvo-bean';
import { type Documents, type FileEntry, type FilesByField, toDocuments } from './document-entries';
import { findAttachments } from './record-attachments';

/**
 * Finds the files of a record, on the server and on the device, and prepares them for opening. Fails if none are known
 * because of a failed request. The user has then been told the reason.
 */
export async function loadDocuments(record: TarvoBean, docFields?: FieldDefinition[]): Promise<Documents> {
  const { docFields: known = {} } = app.contextMetaManager.getContextMeta('all', record.module) ?? {};
  const fields = record.getAccessibleFields(docFields ?? Object.values(known));
  if (record.module === 'Emails') return toDocuments(record, { attachments: listEmailFiles(record) }, []);
  if (record.canHaveAttachments() || canHaveFiles(record, fields)) {
    const addressField = record.getFieldDefinition('doc_url');
    const shown = addressField ? [...fields, ...record.getAccessibleFields([addressField])] : fields;
    const listed = await listFiles(record);
    const files: FilesByField = omitBy(omit(listed, 'record'), isEmpty);
    const attachments = await findAttachments(record, files);
    const documents = toDocuments(record, { ...listAddress(record), ...files, ...attachments }, shown);
    if (!documents.length && !(listed && attachments)) throw new Error('The documents were not loaded');
    return documents;
  }
  return canHavePdf(record) ? toDocuments(record, { pdf: [describePdf(record)] }, []) : [];
}

export function canHaveFiles(record: TarvoBean, fields: FieldDefinition[]): boolean {
  const isFileModule = app.config.modules.modulesWithFiles.includes(record.module);
  return fields.length > 0 || isFileModule || Boolean(record.getFieldDefinition('doc_url'));
}

export function canHavePdf(record: TarvoBean): boolean {
  return app.config.modules.modulesWithPDFs.includes(record.module);
}

/** Undefined if the list can't be loaded. Files that are known from elsewhere are still shown. */
function listFiles(record: TarvoBean): Promise<object | undefined> {
  return new Promise((resolve) => {
    const callbacks: RequestCallbacks = {
      success: (files) => resolve(membersOf(files)),
      error: (error) => app.error.handleHttpError(error, undefined, { forceAlert: true }),
      complete: () => resolve(undefined),
    };
    record.getFiles(callbacks, { iframe: false });
  });
}

/** An external document. The record only contains its URL. */
function listAddress(record: TarvoBean): FilesByField {
  const [uri, name, type] = ['doc_url', 'filename', 'doc_type'].map((field) =>
    String(record.get(field) ?? ''),
  );
  if (!uri || uri.startsWith('upload://')) return {};
  return {
    doc_url: { name: type ? `${name} (${type})` : name, uri, openExternally: true, nonKorvelURL: true },
  };
}

/** The record of a file that was attached to an e-mail. */
interface AttachedFile extends Attributes {
  filename?: string;
  file_size?: number | string;
  file_mime_type?: string;
}

function listEmailFiles(record: TarvoBean): FileEntry[] {
  const attachments = record.getRecords('attachments_collection')?.models ?? [];
  return attachments.map((attachment) => {
    // The server sends attachments in this form.
    const { id, filename, file_size, file_mime_type } = attachment.attributes as AttachedFile;
    return {
      name: filename,
      uri: `${app.api.serverUrl}/Notes/${id}/file/filename`,
      'content-length': file_size,
      'content-type': file_mime_type,
    };
  });
}

function describePdf(record: TarvoBean): FileEntry {
  return {
    name: `${record.module}.pdf`,
    uri: `${app.api.serverUrl}/${record.module}/${record.id}/pdf`,
    file_mime_type: 'application/pdf',
    filename: `${record.get('name')}.pdf`,
    oauth: true,
  };
}
