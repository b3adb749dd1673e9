import { HttpError } from '../../../../framework/api/http-error';
import { app } from '../../../../framework/app';
import type { BeanCollection } from '../../../../framework/records/bean-collection';
import type { TarvoBean } from '../../../../framework/records/tarvo-bean';
import { findUnsentDocument } from '../../../../offline/check-sent';

/* The server needs the latest version of a document's file to attach it. Looking it up takes a while, and the session may
   expire meanwhile. So a document is attached without its file, and an e-mail is only saved when it has all of them. */

/** The attachments whose files are being looked up. */
const lookUps = new WeakMap<TarvoBean, Promise<void>>();

/** Creates an attachment that has no file yet. */
export function attachDocument({ id, attributes: { name, filename } }: TarvoBean): TarvoBean {
  const values = { korvel_document_id: id, name: filename || name, _link: 'attachments' };
  return app.data.createBean('Notes', values);
}

/** Whether an attachment is a document whose file hasn't been looked up. */
export function isOpen({ id, attributes: { korvel_document_id, upload_id } }: TarvoBean): boolean {
  return Boolean(!id && korvel_document_id && !upload_id);
}

/**
 * Looks up the missing files. Removes documents that the user may no longer see. Rejects if a file is still missing, or a
 * document was removed.
 */
export async function findFiles(attachments: BeanCollection): Promise<void> {
  const open = attachments.filter(isOpen);
  const results = await Promise.allSettled(open.map(findFile));
  const failures = results.map((result) => (result.status === 'rejected' ? result.reason : undefined));
  attachments.remove(open.filter((_attachment, index) => isLost(failures[index])));
  const failure = failures.find(Boolean);
  if (failure) throw failure;
}

function isLost(error: unknown): boolean {
  return error instanceof HttpError && error.isOutOfReach;
}

function findFile(attachment: TarvoBean): Promise<void> {
  const lookUp = lookUps.get(attachment) ?? readFile(attachment).finally(() => lookUps.delete(attachment));
  lookUps.set(attachment, lookUp);
  return lookUp;
}

async function readFile(attachment: TarvoBean): Promise<void> {
  const id = String(attachment.get('korvel_document_id'));
  // The server would name the former file. The document stays without one until the e-mail is saved.
  const isUnsent = app.offlineEnabled && (await findUnsentDocument([id]));
  if (isUnsent) throw new Error('The file of the document has not been sent yet.');
  const record = app.data.createBean('Documents', { id });
  await record.fetchAsync({ params: { skipOfflineRead: true } });
  const { attributes: document } = record;
  attachment.set({
    upload_id: document.document_revision_id,
    name: document.filename,
    filename: document.filename,
    file_mime_type: document.latest_revision_file_mime_type,
    file_size: Number.parseInt(String(document.latest_revision_file_size), 10),
    file_ext: document.latest_revision_file_ext,
    file_source: 'DocumentRevisions',
  });
}
