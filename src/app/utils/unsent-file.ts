import { app } from '../../framework/app';
import { nameInSentence } from './names-in-sentences';

/**
 * Finds a document whose latest file only the phone has, because the change waits or was refused, and returns its name. The
 * server would use the former file, or doesn't know the document yet.
 */
export async function findUnsentDocument(ids: string[]): Promise<string | undefined> {
  const storage = app.offline?.storage;
  // Without the database, nothing can be sent from it either, and the server's file is the latest.
  const [id] = (await storage?.log.findUnsent(ids, 'filename').catch(() => undefined)) ?? [];
  if (!id) return undefined;
  return nameInSentence(app.data.createBean('Documents', await storage?.records.read('Documents', id)));
}
